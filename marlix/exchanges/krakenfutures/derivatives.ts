/*
 * Reads current and past funding rates. Current ones come out of the tickers, where an amount per
 * contract has to be turned into a rate with the mark price; past ones arrive as relative rates
 * and are taken over as they are.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Str,
  Strings,
} from '../../base/records.ts';
import { KrakenfuturesPositions } from './positions.ts';

/** Funding rates. */
export class KrakenfuturesDerivatives extends KrakenfuturesPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    return this.parseFundingRates(this.safeRecords(await this.publicGetTickers(params), 'tickers'), wanted);
  }

  /** Reads a ticker, which tells the funding as an amount per contract: in dollars, of an inverse one in coins. */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The ticker's own market is needed before any rate, since it decides between multiplying and
    // dividing.
    const own = this.marketOf(this.safeString(raw, 'symbol'), market);
    const markPrice = this.safeString(raw, 'markPrice');
    const rateOf = (key: string) => {
      const funding = this.safeString(raw, key);
      // A funding of 5 dollars at a mark price of 50000 is 5 / 50000 = 0.0001. For an inverse
      // contract, 0.000000002 coins times 50000 gives the same 0.0001.
      const rate = own.inverse
        ? Precise.stringMul(funding, markPrice)
        : Precise.stringDiv(funding, markPrice);
      // Keeps the rate between -0.25 and 0.25, so 0.3 is reported as 0.25. A rate that could not
      // be computed skips the limits.
      return this.parseNumber(rate && Precise.stringMax('-0.25', Precise.stringMin('0.25', rate)));
    };
    return this.withDatetimes({
      symbol: own.symbol,
      timestamp: this.timeOf(raw, 'lastTime'),
      markPrice: this.parseNumber(markPrice),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      fundingRate: rateOf('fundingRate'),
      nextFundingRate: rateOf('fundingRatePrediction'),
      interval: '1h',
      info: raw,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    if (!market.swap)
      throw new BadRequest(`${this.id} fetchFundingRateHistory() supports swap contracts only`);
    const response = await this.publicGetHistoricalfundingrates({
      symbol: market.id.toUpperCase(),
      ...params,
    });
    // `since` and `limit` are not part of the request; they are handed on here to be applied to
    // the answer.
    return this.parseFundingRateHistories(this.safeRecords(response, 'rates'), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'relativeFundingRate'),
      timestamp: this.timeOf(raw, 'timestamp'),
      datetime: this.safeString(raw, 'timestamp'),
      info: raw,
    });
  }
}
