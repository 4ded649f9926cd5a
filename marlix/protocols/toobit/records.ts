// Records of exchanges that list `coins`, `symbols` and `contracts` in one answer: toobit and hashkey.
import type { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import type { Bool, Currency, Dict, Market, Str } from '../../base/records.ts';
import { filterOf } from '../records/marketFilters.ts';

// Quotes are written with single letters. Each function reads what the records have in common; the adapter adds its own
// and finishes the record.

export const timeframes = Object.fromEntries(
  '1m 3m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 1w 1M'.split(' ').map((timeframe) => [timeframe, timeframe]),
);

/**
 * The symbols come before the contracts and the raw entries pass through unmarked, so a caller
 * that must know which list one came from has to tell it from the entry itself.
 */
export const listedMarkets = (exchange: Exchange, response: Dict): Dict[] => [
  ...exchange.safeRecords(response, 'symbols'),
  ...exchange.safeRecords(response, 'contracts'),
];

/** With `zeroIsUnlimited`, a chain whose largest withdrawal is 0 has no such limit. */
export function coinTerms(
  exchange: Exchange,
  raw: Dict,
  { zeroIsUnlimited = false } = {},
): Partial<Currency> {
  const id = exchange.safeString(raw, 'coinId');
  // This has to come before the chains are read, since each chain's network code is looked up
  // together with the currency code.
  const code = exchange.safeCurrencyCode(id);
  // Chosen by name and called below for the maximum only. For a `maxWithdrawQuantity` of "0", the
  // first reader leaves the maximum undefined, while the second keeps 0, which reads as a ban on
  // withdrawals. A minimum of 0 stays 0 either way.
  const readMaximum = zeroIsUnlimited ? 'safeNumberOmitZero' : 'safeNumber';
  // `chainType` is read twice: `id` keeps the exchange's own word, which requests need, and
  // `network` is the unified code under which the chain is filed below.
  const networks = exchange.safeRecords(raw, 'chainTypes').map((chain) => ({
    id: exchange.safeText(chain, 'chainType'),
    network: exchange.networkIdToCode(exchange.safeString(chain, 'chainType'), code),
    active: undefined,
    deposit: exchange.safeBool(chain, 'allowDeposit'),
    withdraw: exchange.safeBool(chain, 'allowWithdraw'),
    fee: exchange.safeNumber(chain, 'withdrawFee'),
    precision: undefined,
    limits: {
      deposit: { min: exchange.safeNumber(chain, 'minDepositQuantity'), max: undefined },
      withdraw: {
        min: exchange.safeNumber(chain, 'minWithdrawQuantity'),
        max: exchange[readMaximum](chain, 'maxWithdrawQuantity'),
      },
    },
    info: chain,
  }));
  // The deposit and withdraw flags here are the coin's own, not derived from its chains, so the
  // two levels can differ.
  return {
    id,
    code,
    name: exchange.safeString(raw, 'coinFullName'),
    deposit: exchange.safeBool(raw, 'allowDeposit'),
    withdraw: exchange.safeBool(raw, 'allowWithdraw'),
    limits: { amount: { min: undefined, max: undefined } },
    networks: exchange.indexBy(networks, 'network'),
    info: raw,
  };
}

/** Steps and bounds of orders. Where the filters count coins and orders count contracts, give the size of one. */
export function orderRulesOf(exchange: Exchange, raw: Dict, coinsPerUnit: string | undefined) {
  const prices = filterOf(raw, 'PRICE_FILTER');
  const lots = filterOf(raw, 'LOT_SIZE');
  // Step, minimum and maximum all go through the same division, so they stay in one unit. With
  // 0.001 coins per contract, a `minQty` of "0.005" becomes 5 contracts. The division works on
  // decimal text, and only its result becomes a number, which keeps binary rounding out of the
  // step.
  const amountOf = (key: string) =>
    exchange.parseNumber(Precise.stringDiv(exchange.safeString(lots, key), coinsPerUnit));
  // Both precisions are step sizes, not counts of decimals. Prices are not divided, as the size of
  // a contract does not change them.
  return {
    precision: { amount: amountOf('stepSize'), price: exchange.safeNumber(prices, 'tickSize') },
    limits: {
      amount: { min: amountOf('minQty'), max: amountOf('maxQty') },
      price: { min: exchange.safeNumber(prices, 'minPrice'), max: exchange.safeNumber(prices, 'maxPrice') },
    },
  };
}

/**
 * Prices and volumes stay text here, and the symbol comes from the given market, not from the
 * record.
 */
export const tickerTerms = (exchange: Exchange, raw: Dict, market: Market): Dict => ({
  symbol: market.symbol,
  timestamp: exchange.safeInteger(raw, 't'),
  open: exchange.safeString(raw, 'o'),
  high: exchange.safeString(raw, 'h'),
  low: exchange.safeString(raw, 'l'),
  last: exchange.safeString(raw, 'c'),
  baseVolume: exchange.safeString(raw, 'v'),
  quoteVolume: exchange.safeString(raw, 'qv'),
  info: raw,
});

/**
 * The "swap" hint settles which kind of market is meant where an id alone could fit several.
 */
export const settledRateTerms = (exchange: Exchange, raw: Dict, market?: Market) => ({
  symbol: exchange.safeSymbol(exchange.safeString(raw, 'symbol'), market, undefined, 'swap'),
  fundingRate: exchange.safeNumber(raw, 'settleRate'),
  timestamp: exchange.safeInteger(raw, 'settleTime'),
  info: raw,
});

/** Of contracts, "BUY_OPEN" and the like. */
export const sideOf = (ownSide: Str): Str => ownSide?.split('_')[0]!.toLowerCase();

/** Of contracts, whether such an order closes a position. A bare "BUY" does not tell. */
export const reduceOnlyOf = (ownSide: Str): Bool =>
  ownSide?.includes('_') ? ownSide.endsWith('_CLOSE') : undefined;

/**
 * A `stopPrice` of "0" means no trigger and is dropped, while an `avgPrice` of "0" passes through
 * as it is. Side and reduce-only are left to the adapter, which can get them from the two
 * functions above.
 */
export const orderTerms = (exchange: Exchange, raw: Dict, market: Market): Dict => ({
  id: exchange.safeString(raw, 'orderId'),
  clientOrderId: exchange.safeString(raw, 'clientOrderId'),
  timestamp: exchange.safeInteger2(raw, 'transactTime', 'time'),
  lastUpdateTimestamp: exchange.safeInteger(raw, 'updateTime'),
  symbol: market.symbol,
  price: exchange.safeString(raw, 'price'),
  triggerPrice: exchange.omitZero(exchange.safeString(raw, 'stopPrice')),
  average: exchange.safeString(raw, 'avgPrice'),
  amount: exchange.safeString(raw, 'origQty'),
  filled: exchange.safeString(raw, 'executedQty'),
  info: raw,
});

export function ledgerTerms(exchange: Exchange, raw: Dict): Dict {
  // The sign carries the direction: "-2.5" gives an amount of "2.5" going out, "3" gives "3"
  // coming in. A change of "0" counts as in, and without a change the direction is undefined too.
  const change = exchange.safeText(raw, 'change');
  return {
    id: exchange.safeString(raw, 'id'),
    timestamp: exchange.safeInteger(raw, 'created'),
    amount: Precise.stringAbs(change),
    direction: change && (change.startsWith('-') ? 'out' : 'in'),
    after: exchange.safeString(raw, 'total'),
    info: raw,
  };
}

/**
 * Unlike the order terms, amounts and prices are numbers already, and the side is put in lower
 * case. No time is set.
 */
export const positionTerms = (exchange: Exchange, raw: Dict, market?: Market): Dict => ({
  symbol: exchange.safeSymbol(exchange.safeString(raw, 'symbol'), market),
  side: exchange.safeStringLower(raw, 'side'),
  contracts: exchange.safeNumber(raw, 'position'),
  entryPrice: exchange.safeNumber(raw, 'avgPrice'),
  lastPrice: exchange.safeNumber(raw, 'lastPrice'),
  notional: exchange.safeNumber(raw, 'positionValue'),
  leverage: exchange.safeInteger(raw, 'leverage'),
  initialMargin: exchange.safeNumber(raw, 'margin'),
  unrealizedPnl: exchange.safeNumber(raw, 'unrealizedPnL'),
  realizedPnl: exchange.safeNumber(raw, 'realizedPnL'),
  info: raw,
});
