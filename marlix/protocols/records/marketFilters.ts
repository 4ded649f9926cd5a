// Markets that list the rules for orders as `filters`: aster, binance, bitrue, coinsph, hashkey, tokocrypto, toobit.
import type { Exchange } from '../../base/exchange.ts';
import type { Dict, MinMax } from '../../base/records.ts';
import { safeList } from '../../base/support/index.ts';

export const filterOf = (raw: Dict, name: string): Dict | undefined =>
  safeList(raw, 'filters')?.find((filter) => filter?.filterType === name);

export const costFilterOf = (raw: Dict) => filterOf(raw, 'MIN_NOTIONAL') ?? filterOf(raw, 'NOTIONAL');

/** Precision and limits. A filter says more than the counts of decimals beside it, unless its step is 0. */
export function parseMarketRules(exchange: Exchange, raw: Dict) {
  const prices = filterOf(raw, 'PRICE_FILTER');
  const lots = filterOf(raw, 'LOT_SIZE');
  const marketLots = filterOf(raw, 'MARKET_LOT_SIZE');
  const range = (rule: Dict | undefined, min: string, max: string): MinMax => ({
    min: exchange.safeNumber(rule, min),
    max: exchange.safeNumber(rule, max),
  });
  const cost: MinMax = { min: exchange.safeNumber2(costFilterOf(raw), 'minNotional', 'notional') };
  return {
    precision: {
      amount:
        exchange.safeNumberOmitZero(lots, 'stepSize') ?? exchange.safeTickSize(raw, 'quantityPrecision'),
      price: exchange.safeNumberOmitZero(prices, 'tickSize') ?? exchange.safeTickSize(raw, 'pricePrecision'),
      base: exchange.safeTickSize(raw, 'baseAssetPrecision'),
      quote: exchange.safeTickSize(raw, 'quotePrecision'),
    },
    limits: {
      leverage: { min: undefined, max: undefined },
      amount: range(lots ?? raw, 'minQty', 'maxQty'),
      price: range(prices, 'minPrice', 'maxPrice'),
      cost,
      ...(marketLots && { market: range(marketLots, 'minQty', 'maxQty') }),
    },
  };
}
