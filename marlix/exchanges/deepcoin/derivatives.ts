/*
 * Reads current and past funding rates of swaps. Both current-rate methods work out a product
 * group, share one private request and pass its records to the same parser; the history has its
 * own endpoint and field names.
 */
import { BadRequest, ExchangeError } from '../../base/errors.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Str,
  Strings,
} from '../../base/records.ts';
import { DeepcoinPositions } from './positions.ts';

/**
 * The same words that getProductGroupFromMarket() gives for swaps, here looked up by subtype. Any
 * other subtype finds nothing, which leads to the BadRequest below.
 */
const productGroups = { linear: 'SwapU', inverse: 'Swap' };

/** Funding rates. */
export class DeepcoinDerivatives extends DeepcoinPositions {
  /** Of the linear swaps or the inverse ones: those of the symbols, or of the parameter `subType`. */
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, 'swap', true, true, true);
    const market = this.getMarketFromSymbols(wanted);
    // One request carries one `instType`, so linear and inverse swaps cannot be fetched together.
    // Without symbols or a `subType`, the linear ones are read.
    const [subType, query] = this.handleSubTypeAndParams('fetchFundingRates', market, params, 'linear');
    const instType = this.safeString(productGroups, subType!);
    if (instType === undefined) {
      throw new BadRequest(
        `${this.id} fetchFundingRates() subType parameter must be either linear or inverse`,
      );
    }
    return this.parseFundingRates(await this.fetchCurrentRates({ instType, ...query }), wanted);
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Needed before the request is built, because the product group of another market would be
    // `Spot`.
    if (!market.swap) throw new ExchangeError(`${this.id} fetchFundingRate() is only valid for swap markets`);
    const request = { instId: market.id, instType: this.getProductGroupFromMarket(market) };
    return this.parseFundingRate(
      this.recordOf(await this.fetchCurrentRates({ ...request, ...params })),
      market,
    );
  }

  private async fetchCurrentRates(request: Dict): Promise<Dict[]> {
    const response = await this.publicGetDeepcoinTradeFundRateCurrentFundingRate(request);
    return this.safeRecords(response.data, 'current_fund_rates');
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The id is spelt in two ways, so both are tried.
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString2(raw, 'instrumentId', 'instrumentID'), market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
    };
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    // `since` is not sent; parseFundingRateHistories() receives it together with the limit.
    const response = await this.publicGetDeepcoinTradeFundRateHistory({
      instId: market.id,
      size: limit,
      ...params,
    });
    // The records may stand under `list` or `rows`.
    const rates = this.recordsOf(this.safeList2(response.data, 'list', 'rows'));
    return this.parseFundingRateHistories(rates, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    // History records keep the rate under `rate`, not `fundingRate`, and have a time of their own,
    // which the current rates are returned without.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(
        this.safeString2(raw, 'instrumentID', 'instrumentId'),
        market,
        undefined,
        'swap',
      ),
      fundingRate: this.safeNumber(raw, 'rate'),
      timestamp: this.safeTimestamp(raw, 'CreateTime'),
    });
  }
}
