/*
 * Turns the exchange's instruments into markets, and enters the collateral currencies from the
 * options before the markets are parsed. What a market settles in, and whether it is an index,
 * follows from the type that the exchange gives it.
 */
import type { Dict, Market } from '../../base/records.ts';
import { KrakenfuturesCore } from './core.ts';

/** Markets, and the currencies that serve as collateral without having one. */
export class KrakenfuturesMarkets extends KrakenfuturesCore {
  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetInstruments(params);
    const collateral = this.safeList(this.options.settlementCurrencies, 'flex', []).map((code: string) =>
      this.safeCurrencyStructure({ id: code.toLowerCase(), code }),
    );
    // Currencies that are known already come last and win, so a bare entry does not replace a
    // fuller one.
    this.currencies = { ...this.indexBy(collateral, 'code'), ...this.currencies };
    return this.parseMarkets(this.safeRecords(response, 'instruments'));
  }

  /** Ids are like "PF_XBTUSD" and "FI_XBTUSD_250328". An index has its id as its symbol. */
  override parseMarket(raw: Dict): Market {
    const id = this.safeText(raw, 'symbol');
    const kind = this.safeString(raw, 'type', '');
    // "PF_XBTUSD" gives "XBTUSD" and then "XBT", as the quote is taken to have three letters. An
    // id without an underscore has no base.
    const baseId = id?.split('_')[1]?.slice(0, -3) || undefined;
    // An inverse future settles in its base, and everything else but an index in dollars.
    const terms = kind.includes(' index')
      ? { symbol: id, type: 'index', index: true, spot: false, contract: true }
      : {
          settleId: kind === 'futures_inverse' ? baseId : 'usd',
          expiry: this.timeOf(raw, 'lastTradingTime'),
          index: false,
        };
    return this.buildMarket({
      id,
      baseId,
      quoteId: 'usd',
      ...terms,
      active: this.safeBool(raw, 'tradeable'),
      contractSize: this.safeNumber(raw, 'contractSize'),
      maintenanceMarginRate: undefined,
      precision: {
        amount: this.safeTickSize(raw, 'contractValueTradePrecision'),
        price: this.safeNumber(raw, 'tickSize'),
      },
      created: this.timeOf(raw, 'openingDate'),
      info: raw,
    });
  }
}
