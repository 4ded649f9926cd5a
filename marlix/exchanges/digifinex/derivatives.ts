/*
 * Reads funding rates, their history, funding payments and trading fees of swaps through the
 * exchange's swap API. A fetch method loads the markets before it resolves a symbol, sends the
 * market's id, unwraps the answer and hands the records to a parse method together with the
 * market. The caller's `params` are spread last into a request, so they win over the fields set
 * here.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Str,
  TradingFee,
} from '../../base/records.ts';
import { DigifinexPositions } from './positions.ts';

/** Funding and fees of swaps. */
export class DigifinexDerivatives extends DigifinexPositions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.swapMarket('fetchFundingRate', symbol);
    const response = await this.publicSwapGetPublicFundingRate({ instrument_id: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response.data), market);
  }

  /**
   * The answer with the funding rate also carries the interval, so the same request serves, and
   * the whole funding rate record is returned.
   */
  override async fetchFundingInterval(symbol: string, params: Dict = {}) {
    return this.fetchFundingRate(symbol, params);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The interval is the gap between two funding times in milliseconds: 1700000000000 and
    // 1700028800000 give 28800000, which is eight hours.
    const interval = Precise.stringSub(
      this.safeString(raw, 'next_funding_time'),
      this.safeString(raw, 'funding_time'),
    );
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_id'), market),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      fundingTimestamp: this.safeInteger(raw, 'funding_time'),
      nextFundingRate: this.safeNumber(raw, 'next_funding_rate'),
      nextFundingTimestamp: this.safeInteger(raw, 'next_funding_time'),
      interval: this.parseFundingInterval(interval),
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The signature leaves the symbol optional, but the history is asked for one instrument, so
    // this check comes before anything is loaded or sent.
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.swapMarket('fetchFundingRateHistory', symbol);
    const terms = { ...this.scopeOf('swap', market, since), limit };
    const [request, query] = this.handleUntilOption('end_timestamp', terms, params);
    const { data } = this.recordOf(
      await this.publicSwapGetPublicFundingRateHistory({ ...request, ...query }),
    );
    return this.parseFundingRateHistories(this.safeRecords(data, 'funding_rates'), market, since, limit);
  }

  /**
   * No instrument id is read from the entry: the symbol comes from the market alone, so a caller
   * has to pass it.
   */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'rate'),
      timestamp: this.safeInteger(raw, 'time'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Here the symbol may be left out; parseIncome then finds the symbol of an entry by its own
    // `instrument_id`.
    const market = this.marketOrNull(symbol);
    const terms = { ...this.scopeOf('swap', market, since), limit };
    const [request, query] = this.handleUntilOption('end_timestamp', terms, params);
    const response = await this.privateSwapGetAccountFundingFee({ ...request, ...query });
    return this.parseIncomes(this.listOf(response), market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_id'), market, undefined, 'swap'),
      code: this.safeCurrencyCode(this.safeString(raw, 'currency')),
      timestamp: this.safeInteger(raw, 'timestamp'),
      amount: this.safeNumber(raw, 'amount'),
    });
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The request is made with the `instrument_id` of a swap, so a spot pair is refused before it
    // is sent.
    if (!market.swap) throw new BadRequest(`${this.id} fetchTradingFee() supports swap markets only`);
    const response = await this.privateSwapGetAccountTradingFeeRate({ instrument_id: market.id, ...params });
    return this.parseTradingFee(this.recordOf(response.data), market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_id'), market),
      maker: this.safeNumber(raw, 'maker_fee_rate'),
      taker: this.safeNumber(raw, 'taker_fee_rate'),
    };
  }
}
