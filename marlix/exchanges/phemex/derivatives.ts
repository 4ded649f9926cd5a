/*
 * Reads funding rates, their history, the funding payments of the account, and open interest. Each
 * method resolves its market first, since the market decides on the endpoint, the symbol to send
 * or the scale of the numbers. Replies are then mapped by the matching parse method. Paging
 * through funding payments also keeps state: what is learned about the meaning of `offset` is
 * stored in `this.options` and reused by later calls.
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
} from '../../base/records.ts';
import { PhemexPositions } from './positions.ts';

/** Funding and open interest. */
export class PhemexDerivatives extends PhemexPositions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.swapMarket('fetchFundingRate', symbol);
    const method = market.linear ? 'v2GetMdV2Ticker24hr' : 'v1GetMdTicker24hr';
    const response = await this[method]({ symbol: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response.result), market);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const scaled = this.scaledFields(raw, own);
    // The plain field is preferred and the scaled one is the fallback, so one parser serves both
    // endpoints. At a `ratioScale` of 8, a `fundingRateEr` of 10000 reads as 0.0001.
    const plainOr = (key: string, other: Str) => this.parseNumber(this.safeText(raw, key) ?? other);
    return this.withDatetimes({
      info: raw,
      symbol: own.symbol,
      timestamp: this.timeOf(raw, 'timestamp'),
      markPrice: plainOr('markPriceRp', scaled.price('markEp')),
      indexPrice: plainOr('indexPriceRp', scaled.price('indexEp')),
      fundingRate: plainOr('fundingRateRr', scaled.ratio('fundingRateEr')),
      nextFundingRate: plainOr('predFundingRateRr', scaled.ratio('predFundingRateEr')),
    });
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    if (!market.swap)
      throw new BadRequest(`${this.id} fetchFundingRateHistory() supports swap contracts only`);
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      // Rates are eight hours apart and a page holds 100 of them, so one page spans 800 hours, a
      // little over 33 days.
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
        100,
      );
    }
    // A plain market with the id BTCUSDT is asked as `.BTCUSDTFR8H`; any other uses only its base,
    // as in `.BTCFR8H`.
    const isPlain = this.hasPlainNumbers(market);
    // The rates are an index with a symbol of its own.
    const terms = { symbol: `.${isPlain ? market.id : market.baseId}FR8H`, start: since, limit };
    const [request, query] = this.handleUntilOption('end', terms, params);
    const response = isPlain
      ? await this.v2GetApiDataPublicDataFundingRateHistory({ ...request, ...query })
      : await this.v1GetApiDataPublicDataFundingRateHistory({ ...request, ...query });
    return this.parseFundingRateHistories(this.rowsOf(response), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    // The symbol comes from the market, because the request was made for the index's symbol and
    // not for the market's.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'fundingTime'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingHistory', symbol);
    const method = this.hasPlainNumbers(market)
      ? 'privateGetApiDataGFuturesFundingFees'
      : 'privateGetApiDataFuturesFundingFees';
    const request: Dict = { symbol: market.id, limit, ...params };
    // `offset` is spread last so that each call can set its own over the one in `request`.
    const ask = async (offset: Int) => this.rowsOf(await this[method]({ ...request, offset }));
    // An undefined offset is not above zero, so a first page is asked for directly.
    const isLaterPage = request.offset > 0 && this.isPartOfHistory(params);
    const payments = await (isLaterPage ? this.askForLaterPage(ask, request) : ask(request.offset));
    return this.parseEach(payments, (raw) => this.parseIncome(raw, market));
  }

  /**
   * The records after so many others. The exchange does not say whether an `offset` counts records or pages, so the
   * first second page is asked for both ways.
   */
  private async askForLaterPage(ask: (offset: number) => Promise<any[]>, { offset, limit }: Dict) {
    const { recordsPerOffset } = this.options;
    // With 1 stored, offset 400 is sent as 400. With Infinity stored and a limit of 200 it becomes
    // page 2, and with pages of 50 records offset 100 becomes page 2 as well.
    if (recordsPerOffset) return ask(Math.ceil(offset / Math.min(recordsPerOffset, limit)));
    const afterOne = await ask(1);
    // Take offset 200. If it counts records, offset 1 returns records 2 to 201, and record 201 is
    // also the first one behind offset 200. If it counts pages, offset 1 is already the wanted
    // second page, and 200 lies far beyond it.
    const afterAll = await ask(offset);
    // Behind a single record, most of the first page comes again, and the first record of the next one.
    const next = this.json(afterAll[0]);
    const countsRecords = afterAll.length > 0 && afterOne.some((raw) => this.json(raw) === next);
    // Pages may be shorter than was asked for.
    const pageLength = offset < limit ? offset : Infinity;
    // The finding is kept only if the answer to offset 1 was at least `offset` records long. After
    // a shorter one, the next call asks both ways again.
    if (afterOne.length >= offset) this.options.recordsPerOffset = countsRecords ? 1 : pageLength;
    return countsRecords ? afterAll : afterOne;
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    // This is undefined if the record has no `execFeeEv`, and the plain `execFeeRv` is used below.
    // At a `valueScale` of 8, an `execFeeEv` of 1000000 is a fee of 0.01 and gives an amount of
    // -0.01.
    const scaledFee = this.parseFundingFeeToPrecision(
      this.safeText(raw, 'execFeeEv'),
      own,
      code ?? own.settle,
    );
    return this.withDatetimes({
      info: raw,
      symbol: own.symbol,
      code,
      timestamp: this.safeInteger(raw, 'createTime'),
      // A fee above zero was paid.
      amount: this.parseNumber(Precise.stringNeg(scaledFee ?? this.safeString(raw, 'execFeeRv'))),
    });
  }

  /**
   * The fee comes back untouched if the market has plain numbers, or if market or currency is
   * unknown and no scale can be chosen.
   */
  parseFundingFeeToPrecision(fee: Str, market?: Market, code?: Str): Str {
    if (market === undefined || code === undefined || this.hasPlainNumbers(market)) return fee;
    return this.fromEn(fee, this.safeInteger(this.currencies[code], 'valueScale'));
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract) {
      throw new BadRequest(`${this.id} fetchOpenInterest is only supported for contract markets.`);
    }
    const response = await this.v2GetMdV2Ticker24hr({ symbol: market.id, ...params });
    return this.parseOpenInterest(this.recordOf(response.result), market);
  }

  override parseOpenInterest(raw: Dict, market?: Market) {
    // Both figures come from plain fields, so no scale of the market is applied.
    const interest = {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.timeOf(raw, 'timestamp'),
      baseVolume: this.safeString(raw, 'volumeRq'),
      openInterestAmount: this.safeString(raw, 'openInterestRv'),
    };
    return this.safeOpenInterest(interest, market);
  }
}
