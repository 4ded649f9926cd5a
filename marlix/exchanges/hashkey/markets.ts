/*
 * Turns the exchange's information endpoint into currencies and markets. Both fetches call that
 * same endpoint and read different parts of it. Each raw market is first classed as spot or swap
 * by its id, and that type then decides which base asset, fees, order rules and leverage it gets.
 */
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Market, MinMax } from '../../base/records.ts';
import { coinTerms, listedMarkets, orderRulesOf } from '../../protocols/toobit/records.ts';
import { filterOf } from '../../protocols/records/marketFilters.ts';
import { HashkeyCore } from './core.ts';

/** Currencies and markets. */
export class HashkeyMarkets extends HashkeyCore {
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.safeRecords(await this.publicGetApiV1ExchangeInfo(params), 'coins'));
  }

  override parseCurrency(raw: Dict): Currency {
    return this.safeCurrencyStructure({
      ...coinTerms(this, raw, { zeroIsUnlimited: true }),
      type: this.safeString(raw, 'tokenType') === 'REAL_MONEY' ? 'fiat' : 'crypto',
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetApiV1ExchangeInfo(params);
    const listed = listedMarkets(this, response);
    // Asked for one market, the exchange answers with that alone.
    return this.parseMarkets(listed.length > 0 ? listed : [this.recordOf(response)]);
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    // An id such as "BTCUSDT-PERPETUAL" has the marker after its dash; without a dash the second
    // part is undefined and the market is spot.
    const isSwap = id?.split('-')[1] === 'PERPETUAL';
    const type = isSwap ? 'swap' : 'spot';
    // Where the field is missing, both `linear` and `inverse` stay undefined, so such a market is
    // not taken for a linear one.
    const inverse = this.safeBool(raw, 'inverse');
    const multiplier = this.safeString(raw, 'contractMultiplier');
    const { precision, limits } = orderRulesOf(this, raw, isSwap ? multiplier : '1');
    const { taker, maker, percentage, tierBased, feeSide } = this.fees.trading[type];
    return this.buildMarket({
      id,
      type,
      baseId: this.safeString(raw, isSwap ? 'underlying' : 'baseAsset'),
      quoteId: this.safeString(raw, 'quoteAsset'),
      settleId: this.safeText(raw, 'marginToken'),
      active: this.safeString(raw, 'status') === 'TRADING',
      margin: this.safeBool(raw, 'allowMargin'),
      linear: inverse === undefined ? undefined : !inverse,
      inverse,
      contractSize: this.parseNumber(multiplier),
      taker,
      maker,
      percentage,
      tierBased,
      feeSide,
      precision,
      limits: {
        ...limits,
        cost: { min: this.safeNumberOmitZero(filterOf(raw, 'MIN_NOTIONAL'), 'min_notional') },
        leverage: this.leverageRange(isSwap ? this.safeRecords(raw, 'riskLimits') : []),
      },
      info: raw,
    });
  }

  /** The risk limits may run either way. */
  private leverageRange(riskLimits: Dict[]): MinMax {
    // Leverage is one divided by the initial margin, without decimals: "0.05" gives 20 and "0.1"
    // gives 10. Only the two ends are read, which relies on the limits being sorted by margin, in
    // whichever direction.
    const [first, last] = [riskLimits[0], riskLimits.at(-1)].map((limit) =>
      this.parseNumber(Precise.stringDiv('1', this.safeString(limit, 'initialMargin'), 0)),
    );
    // Ends of 20 and 10 are swapped into a minimum of 10 and a maximum of 20. An empty list, as
    // spot markets pass, yields no numbers; the comparison is then false and both bounds stay
    // undefined.
    return Number(first) > Number(last) ? { min: last, max: first } : { min: first, max: last };
  }
}
