/*
 * Turns requests for lending, derivatives and conversion data into calls of OKX endpoints, and the
 * answers into the records of the base library. A fetching method loads the markets first, since
 * codes and symbols are resolved to the ids of the exchange through them, then builds a request
 * and hands the rows to a parsing method that asks for nothing itself. Caller parameters are
 * spread last into a request, so they win over the values worked out here. Where a period can be
 * given, its limits go to the exchange, and several methods apply `since` and `limit` once more to
 * the parsed records. The class adds no fields of its own: what it shares between calls is the
 * inherited tables of markets and the options.
 */
import { BadRequest, ExchangeError, NotSupported } from '../../base/errors.ts';
import type {
  BorrowInterest,
  BorrowRate,
  Conversion,
  Currency,
  Dict,
  Greeks,
  Int,
  LongShortRatio,
  MarginLoan,
  Market,
  Num,
  OpenInterest,
  Option,
  Settlement,
  Str,
  Strings,
} from '../../base/records.ts';
import { OkxPositions } from './positions.ts';

const HOUR = 3_600_000;
/**
 * In milliseconds, like the timestamps: 365 × 24 × 3,600,000 = 31,536,000,000. Leap days are not
 * counted.
 */
const YEAR = 365 * 24 * HOUR;

/** Of conversions. */
const LONGEST_PAGE = 100;

/** Borrowing, open interest, settlements, options, conversions and the ratio of long to short accounts. */
export class OkxDerivatives extends OkxPositions {
  override async fetchCrossBorrowRates(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAccountInterestRate(params);
    return this.indexBy(
      this.dataOf(response).map((raw) => this.parseBorrowRate(raw)),
      'currency',
    );
  }

  override async fetchCrossBorrowRate(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAccountInterestRate({ ccy: this.currency(code).id, ...params });
    return this.parseBorrowRate(this.firstOf(response));
  }

  /** Reads the rate of an hour for which the account borrows, or that of a year at which others have lent. */
  override parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate {
    // The field that is present decides the period. An `interestRate` of 0 still counts as an
    // hourly rate, because only undefined falls through to `rate` and to a period of a year.
    // Replacing the checks by a test for truth would turn a free hour into a yearly rate.
    const hourlyRate = this.safeNumber(raw, 'interestRate');
    return this.withDatetimes({
      currency: this.safeCurrencyCode(this.textOf(raw, 'ccy'), currency),
      rate: hourlyRate ?? this.safeNumber(raw, 'rate'),
      period: hourlyRate === undefined ? YEAR : HOUR,
      timestamp: this.safeInteger(raw, 'ts'),
      info: raw,
    });
  }

  override async fetchBorrowRateHistories(
    codes?: Strings,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<{ [code: string]: BorrowRate[] }> {
    await this.loadMarkets();
    // The exchange names its limits by the direction of paging: `before` asks for records newer
    // than a moment and `after` for older ones. So `since` goes into `before`, and the end of the
    // period into `after`, which looks reversed but is not.
    const terms = { before: this.justBefore(since), limit };
    const [request, query] = this.handleUntilOption('after', terms, params);
    const response = await this.publicGetFinanceSavingsLendingRateHistory({ ...request, ...query });
    return this.parseBorrowRateHistories(this.dataOf(response), codes, since, limit);
  }

  /**
   * Splits one mixed list into a history for each currency. With codes of BTC and ETH, rows for
   * BTC, USDT and BTC give a single entry, BTC with two rates: USDT is dropped, and ETH gets no
   * key because it has no rows. Leaving out `codes` keeps every currency, whereas an empty list
   * keeps none.
   */
  parseBorrowRateHistories(
    response: Dict[],
    codes?: Strings,
    since?: Int,
    limit?: Int,
  ): { [code: string]: BorrowRate[] } {
    const rates = response.map((raw) => this.parseBorrowRate(raw));
    // The limit is applied after grouping, so it holds for each currency separately and not for
    // the answer as a whole.
    const histories = Object.entries(this.groupBy(rates, 'currency'))
      .filter(([code]) => codes === undefined || codes.includes(code))
      .map(([code, history]) => [code, this.filterByCurrencySinceLimit(history, code, since, limit)]);
    return Object.fromEntries(histories);
  }

  override async fetchBorrowRateHistory(code: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Unlike the request for several histories, this one names the currency, so the limit sent to
    // the exchange is not used up by rows of other currencies.
    const terms = { ccy: currency.id, before: this.justBefore(since), limit };
    const [request, query] = this.handleUntilOption('after', terms, params);
    const response = await this.publicGetFinanceSavingsLendingRateHistory({ ...request, ...query });
    return this.parseBorrowRateHistory(this.dataOf(response), currency.code, since, limit);
  }

  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Cross margin is assumed unless the caller chooses a mode. The mode is taken out of the
    // parameters here, and only the remaining ones go on to the next step.
    const [mgnMode, others] = this.handleMarginModeAndParams('fetchBorrowInterest', params, 'cross');
    const terms = {
      mgnMode,
      ccy: currency?.id,
      before: this.justBefore(since),
      limit,
      instId: symbol && this.marketId(symbol),
    };
    const [request, query] = this.handleUntilOption('after', terms, others);
    const response = await this.privateGetAccountInterestAccrued({ ...request, ...query });
    const interests = this.parseBorrowInterests(this.dataOf(response));
    // Only currency, time and number are applied again here. Narrowing by symbol is left to the
    // `instId` of the request.
    return this.filterByCurrencySinceLimit(interests, currency?.code, since, limit);
  }

  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    // An entry without an instrument takes the symbol of the given market, and without such a
    // market its symbol stays undefined. A present `instId` goes before the market.
    const instId = this.textOf(raw, 'instId');
    return this.withDatetimes({
      info: raw,
      symbol: instId === undefined ? market?.symbol : this.safeSymbol(instId, market),
      currency: this.safeCurrencyCode(this.textOf(raw, 'ccy')),
      interest: this.safeNumber(raw, 'interest'),
      interestRate: this.safeNumber(raw, 'interestRate'),
      amountBorrowed: this.safeNumber(raw, 'liab'),
      marginMode: this.textOf(raw, 'mgnMode'),
      timestamp: this.safeInteger(raw, 'ts'),
    });
  }

  override async borrowCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.changeLoan(code, amount, 'borrow', params);
  }

  override async repayCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.changeLoan(code, amount, 'repay', params);
  }

  /**
   * Borrowing and repaying share one endpoint and differ only in `side`. The amount is a positive
   * size in units of the currency for both, rounded to the precision of that currency before it is
   * sent.
   */
  private async changeLoan(code: string, amount: number, side: string, params: Dict): Promise<MarginLoan> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { ccy: currency.id, side, amt: this.currencyToPrecision(code, amount) };
    const response = await this.privatePostAccountSpotManualBorrowRepay({ ...request, ...params });
    // The answer must carry the code "0" before a loan is read from it, so an unconfirmed change
    // is not passed off as a loan. The label is built from `side`: "borrow" gives
    // "borrowCrossMargin", the name of the public method, so a new side must fit that pattern.
    this.requireProof(`${side}CrossMargin`, this.safeString(response, 'code') === '0');
    return this.parseMarginLoan(this.firstOf(response), currency);
  }

  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    return {
      currency: this.safeCurrencyCode(this.textOf(raw, 'ccy'), currency),
      amount: this.safeNumber(raw, 'amt'),
      info: raw,
    };
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Spot markets are refused before a request is made, as open interest exists for contracts
    // only.
    if (!market.contract) {
      throw new BadRequest(`${this.id} fetchOpenInterest() supports contract markets only`);
    }
    // The family or underlying is looked up in the caller's parameters and in the raw market data,
    // and `instId` then narrows the answer to one instrument, so that the first row is the wanted
    // one.
    const request = {
      instType: this.convertToInstrumentType(market.type),
      ...this.underlyingOf(params, market.info),
      instId: market.id,
    };
    const response = await this.publicGetPublicOpenInterest({ ...request, ...params });
    return this.parseOpenInterest(this.firstOf(response), market);
  }

  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true);
    const market = this.getMarketFromSymbols(wanted);
    const [subType, others] = this.handleSubTypeAndParams('fetchOpenInterests', undefined, params);
    const [type, query] = this.handleMarketTypeAndParams('fetchOpenInterests', market, others, 'swap');
    // A sub-type may also be "linear" or "inverse", which leaves the kind of contract open.
    const usualChoice = this.convertToInstrumentType(type);
    // A sub-type that the options know decides the kind of contract; otherwise the market type
    // does. With "linear" and the default type "swap", the lookup finds no kind and the choice
    // falls back to that of "swap".
    const choice = this.safeString(this.options.exchangeType, subType ?? '', usualChoice);
    // Whatever is neither FUTURES nor OPTION becomes SWAP, including a default type that is not a
    // contract at all, so the endpoint gets a kind it has open interest for.
    const instType = choice === 'FUTURES' || choice === 'OPTION' ? choice : 'SWAP';
    const isOption = instType === 'OPTION';
    // The market found from the symbols supplies a family for options only. Using it for swaps or
    // futures would narrow the request to that one family and lose the other symbols asked for.
    const underlying = this.underlyingOf(query, isOption ? market?.info : undefined);
    if (isOption && underlying.instFamily === undefined) {
      throw new BadRequest(
        `${this.id} fetchOpenInterests() requires either uly or instFamily parameter for OPTION markets`,
      );
    }
    const response = await this.publicGetPublicOpenInterest({ instType, ...underlying, ...query });
    return this.parseOpenInterests(this.dataOf(response), wanted);
  }

  /** The statistics are those of all contracts of a currency, which may also be given by its code. */
  override async fetchOpenInterestHistory(
    symbol: string,
    timeframe = '1d',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const { timeframes } = this.options.fetchOpenInterestHistory;
    const period = this.translate(timeframes, timeframe);
    // The comparison is made after translation and so uses the spelling of the exchange: a
    // caller's "1h" has to arrive here as "1H". Adding a timeframe means changing both this list
    // and the table in the options.
    if (!['5m', '1H', '1D'].includes(period)) {
      throw new BadRequest(
        `${this.id} fetchOpenInterestHistory cannot only use the 5m, 1h, and 1d timeframe`,
      );
    }
    await this.loadMarkets();
    // The argument may be a symbol, an id of the exchange or a currency code. Both market tables
    // are searched first; only if neither has it is it read as a currency, which is why the
    // markets must be loaded before this line.
    const isMarket = this.safeDict(this.markets, symbol) ?? this.safeList(this.markets_by_id, symbol);
    const market = isMarket && this.market(symbol);
    const [type, others] = this.handleMarketTypeAndParams('fetchOpenInterestHistory', market, params);
    const isOption = this.convertToInstrumentType(type) === 'OPTION';
    // A market is reduced to its base currency: BTC/USDT:USDT and plain BTC both ask for the
    // statistics of BTC.
    const request = { ccy: market ? market.baseId : this.currency(symbol).id, period };
    const [range, query] = this.handleUntilOption('end', { begin: since }, others);
    // The request for options carries no `begin` or `end`; for them `since` and `limit` come into
    // play only when the parsed rows are cut below.
    const response = isOption
      ? await this.publicGetRubikStatOptionOpenInterestVolume({ ...request, ...query })
      : await this.publicGetRubikStatContractsOpenInterestVolume({ ...request, ...range, ...query });
    // The kind is passed on explicitly, because `parseOpenInterest` would take it from the default
    // type in the options, which may differ from the type of this call.
    const interests = this.dataOf(response).map((row) => this.parseStatistic(row, isOption));
    return this.cutToMarket(interests, undefined, since, limit);
  }

  /** Reads the open interest of a market, or a row of the statistics. */
  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    // Statistics come as arrays and the open interest of a market as an object, so the shape tells
    // them apart. An array does not say what it counts, hence the look at the default type.
    if (Array.isArray(raw)) return this.parseStatistic(raw, this.options.defaultType === 'option');
    const own = this.safeMarket(this.textOf(raw, 'instId'), market);
    return this.safeOpenInterest(
      {
        symbol: own.symbol,
        baseVolume: this.safeNumber(raw, 'oiCcy'),
        openInterestAmount: this.safeNumber(raw, 'oi'),
        openInterestValue: this.safeNumber(raw, 'oiUsd'),
        timestamp: this.safeInteger(raw, 'ts'),
        info: raw,
      },
      own,
    );
  }

  /** Options are counted in the underlying, other contracts in dollars. */
  private parseStatistic(row: any[], isOption: boolean): OpenInterest {
    // A row holds time, open interest and volume, in this order. For options, a row of [t, 5, 7]
    // gives an `openInterestAmount` of 5 and a `baseVolume` of 7; for other contracts the same row
    // gives an `openInterestValue` of 5 and a `quoteVolume` of 7. Mixing up the two would report
    // dollars as coins.
    const [interestKey, volumeKey] = isOption
      ? ['openInterestAmount', 'baseVolume']
      : ['openInterestValue', 'quoteVolume'];
    return this.safeOpenInterest({
      [interestKey]: this.safeNumber(row, 1),
      [volumeKey]: this.safeNumber(row, 2),
      timestamp: this.safeInteger(row, 0),
      info: row,
    });
  }

  override async fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchSettlementHistory', symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchSettlementHistory', market, params);
    const instType = this.convertToInstrumentType(type);
    // Only contracts that expire are settled by delivery or exercise, so swaps are refused here
    // along with spot.
    if (instType !== 'FUTURES' && instType !== 'OPTION') {
      throw new NotSupported(`${this.id} fetchSettlementHistory() supports futures and options markets only`);
    }
    // The pair built from the market's own ids, such as BTC-USD, is given as a further source
    // beside the parameters and the raw market data.
    const underlying = this.underlyingOf(query, market.info, { uly: `${market.baseId}-${market.quoteId}` });
    const request = { instType, ...underlying, before: this.justBefore(since), limit };
    const response = await this.publicGetPublicDeliveryExerciseHistory({ ...request, ...query });
    const settlements = this.parseSettlements(this.dataOf(response), market);
    // A future that is still listed has no settlement yet: the history is that of its predecessors.
    return this.cutToMarket(settlements, market.future ? undefined : market, since, limit);
  }

  /**
   * Each entry stands for one moment of settlement and lists the contracts settled then, so two
   * entries with three and one details give four records. The time is found on the entry only and
   * is copied to each of its records; `parseSettlement` alone gives a record without time. An
   * entry without details adds nothing.
   */
  override parseSettlements(settlements: Dict[], market?: Market): Settlement[] {
    return settlements.flatMap((entry) => {
      const timestamp = this.safeInteger(entry, 'ts');
      const datetime = this.iso8601(timestamp);
      return this.safeList(entry, 'details', []).map((detail) => ({
        ...this.parseSettlement(detail, market),
        timestamp,
        datetime,
      }));
    });
  }

  /** Settled futures are no longer listed; they differ from the given one by their date. */
  override parseSettlement(raw: Dict, market?: Market): Settlement {
    // These rows spell the key `insId`, unlike the `instId` of the other answers in this class.
    const id = this.textOf(raw, 'insId');
    // Only an id that ends in a dash and six digits yields a date. BTC-USD-240329 gives 240329,
    // which turns the given symbol BTC/USD:BTC-240628 into BTC/USD:BTC-240329. The id of an option
    // goes on with strike and type after its date, so it does not match and is looked up as usual.
    const date = /-(\d{6})$/.exec(id ?? '')?.[1];
    return {
      info: raw,
      symbol: date && market?.future ? market.symbol.replace(/\d{6}$/, date) : this.safeSymbol(id, market),
      price: this.safeNumber(raw, 'px'),
    };
  }

  override async fetchUnderlyingAssets(params: Dict = {}): Promise<string[]> {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchUnderlyingAssets', undefined, params);
    // Spot markets have no underlying, so a type of spot, which may be just the default, is read
    // as a question about options instead of failing. Margin and other kinds are still refused
    // below.
    const instType = this.convertToInstrumentType(type === 'spot' ? 'option' : type);
    if (!['OPTION', 'SWAP', 'FUTURES'].includes(instType)) {
      throw new NotSupported(`${this.id} fetchUnderlyingAssets() supports contract markets only`);
    }
    const response = await this.publicGetPublicUnderlying({ instType, ...query });
    // The names sit in a list within the data list, so the first element is the whole result; an
    // empty answer gives an empty list.
    return this.safeList(this.dataOf(response), 0, []);
  }

  /** The exchange sums up all options of an underlying that expire on one day. */
  private summaryRequest(market: Market): Dict {
    // The expiry is the third part of the id: BTC-USD-240329-50000-C gives 240329. This holds for
    // the ids of options, so the market passed in must be one.
    return { ...this.underlyingOf(market.info), expTime: market.id.split('-')[2] };
  }

  /** Gives nothing for an option that the exchange does not list. */
  override async fetchGreeks(symbol: string, params: Dict = {}): Promise<Greeks> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetPublicOptSummary({ ...this.summaryRequest(market), ...params });
    // The answer covers all strikes of that expiry, calls and puts alike, so the wanted option is
    // picked out by its id.
    const raw = this.dataOf(response).find(({ instId }) => instId === market.id);
    return raw && this.parseGreeks(raw, market);
  }

  override async fetchAllGreeks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    // Both names are taken out of the parameters so that they cannot override the family of a
    // single given option. For several symbols or none they are put back through `underlyingOf`.
    const { uly, instFamily, ...query } = params;
    // A single symbol is enough to derive both family and expiry. Several might belong to
    // different families, so then the caller has to name one, and the symbols only select from its
    // answer.
    const isOne = wanted?.length === 1;
    if (!isOne && !uly && !instFamily) {
      throw new BadRequest(`${this.id} fetchAllGreeks() requires either a uly or instFamily parameter`);
    }
    const request = isOne
      ? this.summaryRequest(this.market(wanted[0]))
      : this.underlyingOf({ uly, instFamily });
    const response = await this.publicGetPublicOptSummary({ ...request, ...query });
    return this.parseAllGreeks(this.dataOf(response), wanted);
  }

  override parseGreeks(raw: Dict, market?: Market): Greeks {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.textOf(raw, 'instId'), market),
      timestamp: this.safeInteger(raw, 'ts'),
      delta: this.safeNumber(raw, 'delta'),
      gamma: this.safeNumber(raw, 'gamma'),
      theta: this.safeNumber(raw, 'theta'),
      vega: this.safeNumber(raw, 'vega'),
      bidImpliedVolatility: this.safeNumber(raw, 'bidVol'),
      askImpliedVolatility: this.safeNumber(raw, 'askVol'),
      markImpliedVolatility: this.safeNumber(raw, 'markVol'),
      info: raw,
    });
  }

  override async fetchOption(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Price and volume of an option come from the ordinary ticker endpoint, so no greeks are in
    // the result.
    const response = await this.publicGetMarketTicker({ instId: market.id, ...params });
    return this.parseOption(this.firstOf(response), undefined, market);
  }

  override async fetchOptionChain(code: string, params: Dict = {}) {
    await this.loadMarkets();
    // Without a family or underlying in the parameters, the chain is that of the currency against
    // the dollar: BTC asks for BTC-USD. The caller can name another one through the parameters.
    const underlying = this.underlyingOf(params, { uly: `${this.currency(code).code}-USD` });
    const request = { ...underlying, instType: 'OPTION', ...params };
    return this.parseOptionChain(
      this.dataOf(await this.publicGetMarketTickers(request)),
      undefined,
      'instId',
    );
  }

  override parseOption(raw: Dict, currency?: Currency, market?: Market): Option {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.textOf(raw, 'instId'), market),
      timestamp: this.safeInteger(raw, 'ts'),
      bidPrice: this.safeNumber(raw, 'bidPx'),
      askPrice: this.safeNumber(raw, 'askPx'),
      lastPrice: this.safeNumber(raw, 'last'),
      baseVolume: this.safeNumber(raw, 'volCcy24h'),
    });
  }

  /** The currency that is given away, and the pair that the exchange lists: one buys its base, or sells it. */
  private async conversionOf(fromCode: string, toCode: string): Promise<{ ccy: string; pair: Dict }> {
    await this.loadMarkets();
    // Codes are accepted in any case, so "usdt" is looked up as "USDT". From here on the ids of
    // the exchange are used, since the answer is compared with them.
    const [fromCcy, toCcy] = [fromCode, toCode].map((code) => this.currencyId(code.toUpperCase()));
    const response = await this.privateGetAssetConvertCurrencyPair({ fromCcy, toCcy });
    const { baseCcy, quoteCcy } = this.firstOf(response);
    // The side is seen from the base currency. If the exchange lists BTC against USDT, converting
    // USDT into BTC is a "buy" with `ccy` USDT, and converting BTC into USDT is a "sell" with
    // `ccy` BTC. Amounts are thus counted in what is given away, whichever side it is on.
    return { ccy: fromCcy!, pair: { baseCcy, quoteCcy, side: baseCcy === toCcy ? 'buy' : 'sell' } };
  }

  override async fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params: Dict = {}) {
    const { ccy, pair } = await this.conversionOf(fromCode, toCode);
    const request = { ...pair, rfqSzCcy: ccy, rfqSz: this.numberToString(amount), ...params };
    const response = await this.privatePostAssetConvertEstimateQuote(request);
    // The pair is laid beneath the answer, so that `parseConversion` finds currencies and side
    // even if the answer leaves them out; where it has them, its own values win.
    return this.parseConversion({ ...pair, ...this.firstOf(response) });
  }

  override async createConvertTrade(
    id: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params: Dict = {},
  ) {
    // Pair and side are worked out anew from the codes, so these should be the same, in the same
    // order, as those with which the quote was requested.
    const { ccy, pair } = await this.conversionOf(fromCode, toCode);
    const request = { quoteId: id, ...pair, szCcy: ccy, sz: this.numberToString(amount), ...params };
    const raw = this.firstOf(await this.privatePostAssetConvertTrade(request));
    // This comes before the demand for a trade id, so that a refusal is reported as one, with the
    // raw answer in the message.
    if (raw.state === 'rejected') {
      throw new ExchangeError(`${this.id} createConvertTrade() was rejected: ${this.json(raw)}`);
    }
    // An answer also repeats the id of the quote, which confirms nothing.
    this.requireProof('createConvertTrade', this.textOf(raw, 'tradeId'));
    return this.parseConversion({ ...pair, ...raw });
  }

  /** Finds a conversion by the id that the client has given it, or by the one that `createConvertTrade` gives. */
  override async fetchConvertTrade(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAssetConvertHistory({ clTReqId: id, ...params });
    const [named] = this.dataOf(response);
    // The search runs only when the client id finds nothing. `clTReqId` is removed because it
    // would narrow the pages to the id that has just failed, and `limit` because a page shorter
    // than the longest one is taken for the last: with a limit of 20 the search would stop after
    // the first page.
    return this.parseConversion(
      named ?? (await this.findConversion(id, this.omit(params, 'clTReqId', 'limit'))),
    );
  }

  /** The exchange cannot be asked for its own ids: they are looked for in its history, page after page. */
  private async findConversion(id: string, { after, ...params }: Dict): Promise<Dict> {
    const page = this.dataOf(await this.privateGetAssetConvertHistory({ ...params, after }));
    const found = page.find(({ tradeId }) => tradeId === id);
    if (found) return found;
    // The last row is taken for the oldest, which relies on pages that run from new to old. An
    // empty page gives undefined here and ends the search through its length.
    const oldest = this.textOf(page.at(-1), 'ts');
    // Pages of 100, 100 and 37 rows end the search at the third. The second condition stops it
    // when a full page does not move the time back, as the same page would otherwise be requested
    // forever.
    if (page.length < LONGEST_PAGE || oldest === after) {
      throw new ExchangeError(`${this.id} fetchConvertTrade() found no conversion ${id}`);
    }
    return this.findConversion(id, { ...params, after: oldest });
  }

  override async fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const terms = { before: this.justBefore(since), limit };
    const [request, query] = this.handleUntilOption('after', terms, params);
    const response = await this.privateGetAssetConvertHistory({ ...request, ...query });
    // The history also holds refused conversions, which moved no money. They are removed after the
    // exchange has applied the limit, so fewer records than `limit` may come back.
    const done = this.dataOf(response).filter(({ state }) => state !== 'rejected');
    return this.parseConversions(done, code, 'baseCcy', 'quoteCcy', since, limit);
  }

  /** Takes the currencies before and behind the dash of the pair. */
  override parseConversion(raw: Dict, base?: Currency, quote?: Currency): Conversion {
    // Quotes name the size `baseSz` and completed trades `fillBaseSz`; reading both lets one
    // parser serve quotes, trades and history alike. The same goes for the quote currency and the
    // price.
    const ofBase = {
      code: this.safeCurrencyCode(this.textOf(raw, 'baseCcy'), base),
      amount: this.safeNumber2(raw, 'baseSz', 'fillBaseSz'),
    };
    const ofQuote = {
      code: this.safeCurrencyCode(this.textOf(raw, 'quoteCcy'), quote),
      amount: this.safeNumber2(raw, 'quoteSz', 'fillQuoteSz'),
    };
    // Buying the base means giving the quote: a "buy" with 0.01 BTC as base and 600 USDT as quote
    // becomes 600 USDT into 0.01 BTC. Any other side, even a missing one, is read as a sale of the
    // base.
    const [from, to] = this.safeString(raw, 'side') === 'buy' ? [ofQuote, ofBase] : [ofBase, ofQuote];
    // In the id, `tradeId` goes before `quoteId` because the answer to a trade holds both, and
    // `fetchConvertTrade` searches the history by trade id.
    return this.withDatetimes({
      info: raw,
      timestamp: this.safeInteger2(raw, 'quoteTime', 'ts'),
      id: this.textOf(raw, 'clQReqId', 'tradeId', 'quoteId'),
      fromCurrency: from.code,
      fromAmount: from.amount,
      toCurrency: to.code,
      toAmount: to.amount,
      price: this.safeNumber2(raw, 'cnvtPx', 'fillPx'),
    });
  }

  override async fetchConvertCurrencies(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAssetConvertCurrencies(params);
    const currencies = this.dataOf(response).map((raw) => {
      const id = this.safeString(raw, 'ccy', '');
      return this.safeCurrencyStructure({
        info: raw,
        id,
        code: this.safeCurrencyCode(id),
        limits: { amount: { min: this.safeNumber(raw, 'min'), max: this.safeNumber(raw, 'max') } },
      });
    });
    return this.indexBy(currencies, 'code');
  }

  override async fetchLongShortRatioHistory(
    symbol?: Str,
    timeframe?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const period = this.translate(this.timeframes, timeframe);
    // The period is limited by `begin` and `end` here, not by the paging names `before` and
    // `after` used for borrowing and conversions.
    const terms = { instId: market.id, period, begin: since, limit };
    const [request, query] = this.handleUntilOption('end', terms, params);
    const response = await this.publicGetRubikStatContractsLongShortAccountRatioContract({
      ...request,
      ...query,
    });
    // Rows come as pairs of time and ratio, while `parseLongShortRatio` reads fields by name. The
    // `info` of each record is therefore this small object and not the row itself.
    const ratios = this.dataOf(response).map((row) => ({ timestamp: row[0], longShortRatio: row[1] }));
    return this.parseLongShortRatioHistory(ratios, market);
  }

  override parseLongShortRatio(raw: Dict, market?: Market): LongShortRatio {
    // A row names no instrument, so the symbol can only come from the given market and is
    // undefined without one.
    return this.withDatetimes({
      info: raw,
      symbol: market?.symbol,
      timestamp: this.safeInteger(raw, 'timestamp'),
      longShortRatio: this.safeNumber(raw, 'longShortRatio'),
    });
  }
}
