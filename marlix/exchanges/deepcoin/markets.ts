/*
 * Loads the tradable instruments and describes each as a unified market. One request goes out per
 * instrument type, and the answers are joined into one list. When the markets are stored, swaps
 * gain a second id, so that records which name them without separators can still be resolved.
 */
import { Precise } from '../../base/precise.ts';
import type { Currencies, Dict, Market, Markets } from '../../base/records.ts';
import { DeepcoinCore } from './core.ts';

/** Spot pairs, and swaps: those quoted in USD are inverse. */
export class DeepcoinMarkets extends DeepcoinCore {
  override async fetchMarkets(params: Dict = {}) {
    // The types may stand under `fetchMarkets.types` or directly as a list under `fetchMarkets`;
    // spot and swap are the default.
    const types: string[] =
      this.safeList(this.options.fetchMarkets, 'types') ??
      this.safeList(this.options, 'fetchMarkets', ['spot', 'swap']);
    // The requests run side by side, and the result keeps the order of `types`. If one fails, the
    // whole call fails, so a partial list of markets is never returned.
    return (await Promise.all(types.map((type) => this.fetchMarketsByType(type, params)))).flat();
  }

  async fetchMarketsByType(type: string, params: Dict = {}): Promise<Market[]> {
    const request = { instType: this.convertToInstrumentType(type) };
    const response = await this.publicGetDeepcoinMarketInstruments({ ...request, ...params });
    return this.parseMarkets(this.safeRecords(response, 'data'));
  }

  override parseMarket(raw: Dict): Market {
    const type = this.safeStringLower(raw, 'instType');
    const baseId = this.safeString(raw, 'baseCcy');
    const quoteId = this.safeString(raw, 'quoteCcy');
    // Leverage is at least 1: a missing value or "0" gives "1", while "125" stays. The result
    // feeds both the upper limit and the test for margin below.
    const leverage = Precise.stringMax(this.safeString(raw, 'lever'), '1') ?? '1';
    // One maximum has to cover both kinds of order, so the larger is taken: "100" for market and
    // "500" for limit orders gives 500.
    const largest = Precise.stringMax(this.safeString(raw, 'maxMktSz'), this.safeString(raw, 'maxLmtSz'));
    // A swap quoted in USD settles in its base currency, so BTC against USD settles in BTC and BTC
    // against USDT in USDT. Spot markets get no settle currency or contract size.
    return this.buildMarket({
      ...this.safeDict(this.fees, type ?? 'trading', this.fees.trading),
      id: this.safeString(raw, 'instId'),
      baseId,
      quoteId,
      ...(type === 'swap' && {
        settleId: quoteId === 'USD' ? baseId : quoteId,
        contractSize: this.safeNumber(raw, 'ctVal'),
      }),
      margin: type === 'spot' && Precise.stringGt(leverage, '1'),
      active: raw.state === 'live',
      precision: { amount: this.safeNumber(raw, 'lotSz'), price: this.safeNumber(raw, 'tickSz') },
      limits: {
        leverage: { min: 1, max: this.parseNumber(leverage) },
        amount: { min: this.safeNumber(raw, 'minSz'), max: this.parseNumber(largest) },
      },
      info: raw,
    });
  }

  /** Funding rates and streams call a swap by its two currencies alone: BTCUSDT. */
  override setMarkets(markets: Market[] | Markets, currencies?: Currencies): Markets {
    // Must run first, since it fills `markets_by_id`, to which the loop adds.
    const bySymbol = super.setMarkets(markets, currencies);
    for (const market of Object.values(bySymbol)) {
      // The value is a list, as one id may stand for several markets. This assignment replaces
      // what was stored under the short id.
      if (market.swap) this.markets_by_id![market.baseId + market.quoteId] = [market];
    }
    return bySymbol;
  }
}
