/*
 * Fetches open interest, settlements, volatility, greeks, option tickers and long/short ratios,
 * and quotes, carries out and lists currency conversions. A fetch method turns a unified symbol or
 * code into request fields, calls its endpoint and hands the raw records to a parse method, which
 * maps them to the unified shape. Markets are loaded before a symbol or code is looked up, because
 * those lookups read the loaded tables. Caller params are spread after the built fields, so a
 * param of the same name replaces the built value. A conversion runs in order: the id from
 * fetchConvertQuote goes to createConvertTrade, and fetchConvertTrade later looks up the same id.
 */
import { BadRequest, ExchangeError, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Conversion,
  Currency,
  Dict,
  Greeks,
  Int,
  LongShortRatio,
  Market,
  Num,
  OpenInterest,
  Option,
  Settlement,
  Str,
  Strings,
  VolatilityPoint,
} from '../../base/records.ts';
import { BybitPositions } from './positions.ts';

/** Statistics of contracts, options, and the conversion of one currency into another. */
export class BybitDerivatives extends BybitPositions {
  /**
   * Asks the same endpoint as the history methods but keeps one record. The timeframe comes from
   * the interval param, as a unified name such as 1h, which is also the default.
   */
  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract) {
      throw new BadRequest(`${this.id} fetchOpenInterest() supports contract markets only`);
    }
    const timeframe = this.safeString(params, 'interval', '1h');
    const request = this.openInterestRequest('fetchOpenInterest', market, timeframe);
    const response = await this.publicGetV5MarketOpenInterest({ ...request, ...params });
    // An empty answer becomes an empty record here, so the caller gets a structure without figures
    // for this market instead of an exception.
    return this.parseOpenInterest(this.addPaginationCursorToResult(response)[0] ?? {}, market);
  }

  /**
   * Builds the fields that the single reading and the history share. The operation name serves
   * only the error text. The market is expected to be a contract, since whatever is not linear is
   * sent as inverse.
   */
  private openInterestRequest(operation: string, market: Market, timeframe: string) {
    const intervalTime = this.safeString(this.options.intervals, timeframe);
    // The options table holds the timeframes that the endpoint knows; stopping here keeps a
    // request without an interval from being sent.
    if (intervalTime === undefined) {
      throw new BadRequest(`${this.id} ${operation}() cannot use the ${timeframe} timeframe`);
    }
    return { symbol: market.id, intervalTime, category: market.linear ? 'linear' : 'inverse' };
  }

  override async fetchOpenInterestHistory(
    symbol: string,
    timeframe = '1h',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    // Refused before the markets are loaded, so this mistake costs no network call.
    if (timeframe === '1m') {
      throw new BadRequest(`${this.id} fetchOpenInterestHistory cannot use the 1m timeframe`);
    }
    await this.loadMarkets();
    if (params.paginate === true) {
      // The paging helper is called without a timeframe argument, so the timeframe has to travel
      // inside the params to survive into the page requests.
      const query = { ...params, timeframe };
      return this.fetchPagesByCursor('fetchOpenInterestHistory', symbol, since, limit, query);
    }
    const { spot, option } = this.market(symbol);
    if (spot || option) {
      throw new BadRequest(`${this.id} fetchOpenInterestHistory() symbol does not support market ${symbol}`);
    }
    return this.fetchDerivativesOpenInterestHistory(symbol, timeframe, since, limit, params);
  }

  /**
   * Runs the history request for a contract market that has been checked already;
   * fetchOpenInterestHistory turns spot and option markets away before it comes here.
   */
  async fetchDerivativesOpenInterestHistory(
    symbol: string,
    timeframe = '1h',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OpenInterest[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The unified until is taken out of the params and sent as endTime; left in, it would reach
    // the exchange as an extra field next to endTime.
    const { until, ...query } = params;
    const request = {
      ...this.openInterestRequest('fetchOpenInterestHistory', market, timeframe),
      startTime: since,
      endTime: until,
      limit,
    };
    const response = await this.publicGetV5MarketOpenInterest({ ...request, ...query });
    // The cursor of the response is put on the records first, as paging needs it to ask for the
    // following page. since and limit are passed on for the parsed list too.
    return this.parseOpenInterestsHistory(this.addPaginationCursorToResult(response), market, since, limit);
  }

  /** Linear contracts are counted in the base currency, inverse ones in the quote currency. */
  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    // Both spellings of the field are accepted. A reading of 1200 on a linear market becomes
    // openInterestAmount 1200 with the value undefined; on an inverse market it becomes
    // openInterestValue 1200 with the amount undefined. Without a market neither is set, as the
    // unit is then unknown.
    const openInterest = this.safeNumber2(raw, 'open_interest', 'openInterest');
    return this.safeOpenInterest(
      {
        symbol: market?.symbol,
        openInterestAmount: market?.linear ? openInterest : undefined,
        openInterestValue: market?.inverse ? openInterest : undefined,
        timestamp: this.safeInteger(raw, 'timestamp'),
        info: raw,
      },
      market,
    );
  }

  /**
   * Prices at which contracts were settled, from the public endpoint. since is not part of this
   * request; it is used only when the answer is parsed.
   */
  override async fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const endpoint = 'publicGetV5MarketDeliveryPrice';
    return this.fetchSettlements('fetchSettlementHistory', endpoint, symbol, since, limit, params);
  }

  /**
   * Deliveries of the user's own account, from the private endpoint. Unlike the public history,
   * this request carries a time range.
   */
  override async fetchMySettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const endpoint = 'privateGetV5AssetDeliveryRecord';
    // since becomes startTime, and an until in the params becomes endTime. Both are merged into
    // the params handed on, because the shared method builds no time fields itself.
    const [range, query] = this.handleUntilOption('endTime', { startTime: since }, params);
    return this.fetchSettlements('fetchMySettlementHistory', endpoint, symbol, since, limit, {
      ...range,
      ...query,
    });
  }

  /**
   * Does the work for both settlement histories. The endpoint is typed as one of two literal
   * names, so the compiler can check the call made through this[endpoint].
   */
  private async fetchSettlements(
    operation: string,
    endpoint: 'publicGetV5MarketDeliveryPrice' | 'privateGetV5AssetDeliveryRecord',
    symbol: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Settlement[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The category can come from the market or from the params, so the spot check has to wait
    // until it is settled. Without a symbol there is no market to go by, and the request carries
    // no symbol.
    const [category, query] = this.getBybitType(operation, market, params);
    if (category === 'spot') {
      throw new NotSupported(`${this.id} ${operation}() is not supported for spot market`);
    }
    const response = await this[endpoint]({ symbol: market?.id, category, limit, ...query });
    return this.parseSettlements(this.safeList(response.result, 'list', []), market, since, limit);
  }

  /**
   * Serves public and private records alike, since both are read through the same three keys. The
   * timestamp is the moment of delivery.
   */
  override parseSettlement(raw: Dict, market?: Market): Settlement {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      price: this.safeNumber(raw, 'deliveryPrice'),
      timestamp: this.safeInteger(raw, 'deliveryTime'),
    });
  }

  /**
   * Historical volatility belongs to a base coin and not to a single contract, which is why this
   * takes a currency code and fixes the category to option.
   */
  override async fetchVolatilityHistory(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const request = { category: 'option', baseCoin: this.currency(code).id };
    const response = await this.publicGetV5MarketHistoricalVolatility({ ...request, ...params });
    // Here result is itself the list, whereas the ticker and settlement answers keep theirs one
    // level deeper, in result.list.
    return this.parseVolatilityHistory(this.safeList(response, 'result', []));
  }

  parseVolatilityHistory(volatility: Dict[]): VolatilityPoint[] {
    return volatility.map((raw) =>
      this.withDatetimes({
        info: raw,
        timestamp: this.safeInteger(raw, 'time'),
        volatility: this.safeNumber(raw, 'value'),
      }),
    );
  }

  /**
   * Takes the greeks of one option from its ticker and dates them by the response.
   */
  override async fetchGreeks(symbol: string, params: Dict = {}): Promise<Greeks> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.askOptionTickers({ symbol: market.id, ...params });
    // The time stands on the response as a whole and parseGreeks sets none, so it is read here and
    // added to the parsed record.
    const timestamp = this.safeInteger(response, 'time');
    const greeks = this.parseGreeks(this.safeList(response.result, 'list', [])[0] ?? {}, market);
    return { ...greeks, timestamp, datetime: this.iso8601(timestamp) };
  }

  /**
   * Shared by the greeks and option methods. It returns the whole response and not just the list,
   * because fetchGreeks also needs the time beside it.
   */
  private askOptionTickers(request: Dict): Promise<Dict> {
    return this.publicGetV5MarketTickers({ category: 'option', ...request });
  }

  override async fetchAllGreeks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // When no symbols are given, the request below falls back to the base coin BTC.
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    const market = this.getMarketFromSymbols(wanted);
    // The request can name one contract at most. With one symbol wanted its id is sent; with two,
    // symbol stays undefined, the tickers of the base coin are requested, and the wanted list goes
    // to parseAllGreeks to pick from them.
    const symbol = wanted?.length === 1 ? market!.id : undefined;
    const response = await this.askOptionTickers({ baseCoin: market?.base ?? 'BTC', symbol, ...params });
    return this.parseAllGreeks(this.safeList(response.result, 'list', []), wanted);
  }

  /**
   * Reads an option ticker, the same kind of record that parseOption reads. Sizes, prices and
   * volatilities named bid1 and ask1 are those of the best level of the book.
   */
  override parseGreeks(raw: Dict, market?: Market): Greeks {
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      delta: this.safeNumber(raw, 'delta'),
      gamma: this.safeNumber(raw, 'gamma'),
      theta: this.safeNumber(raw, 'theta'),
      vega: this.safeNumber(raw, 'vega'),
      bidSize: this.safeNumber(raw, 'bid1Size'),
      askSize: this.safeNumber(raw, 'ask1Size'),
      bidImpliedVolatility: this.safeNumber(raw, 'bid1Iv'),
      askImpliedVolatility: this.safeNumber(raw, 'ask1Iv'),
      markImpliedVolatility: this.safeNumber(raw, 'markIv'),
      bidPrice: this.safeNumber(raw, 'bid1Price'),
      askPrice: this.safeNumber(raw, 'ask1Price'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      lastPrice: this.safeNumber(raw, 'lastPrice'),
      underlyingPrice: this.safeNumber(raw, 'underlyingPrice'),
      info: raw,
    };
  }

  override async fetchOption(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.askOptionTickers({ symbol: market.id, ...params });
    // The second argument of parseOption is a currency, so undefined holds its place and the
    // market goes third.
    return this.parseOption(this.safeList(response.result, 'list', [])[0] ?? {}, undefined, market);
  }

  /**
   * Names only the base coin, so the answer covers its contracts together and the chain is built
   * from that one response.
   */
  override async fetchOptionChain(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.askOptionTickers({ baseCoin: this.currency(code).id, ...params });
    return this.parseOptionChain(this.safeList(response.result, 'list', []), undefined, 'symbol');
  }

  /**
   * impliedVolatility is the one of the mark price; those of bid and ask are given by parseGreeks.
   */
  override parseOption(raw: Dict, currency?: Currency, market?: Market): Option {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      impliedVolatility: this.safeNumber(raw, 'markIv'),
      openInterest: this.safeNumber(raw, 'openInterest'),
      bidPrice: this.safeNumber(raw, 'bid1Price'),
      askPrice: this.safeNumber(raw, 'ask1Price'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      lastPrice: this.safeNumber(raw, 'lastPrice'),
      underlyingPrice: this.safeNumber(raw, 'underlyingPrice'),
      change: this.safeNumber(raw, 'change24h'),
      baseVolume: this.safeNumber(raw, 'totalVolume'),
    };
  }

  override async fetchLongShortRatioHistory(
    symbol?: Str,
    timeframe = '1d',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const operation = 'fetchLongShortRatioHistory';
    const [market, request] = await this.requestForSymbol(operation, symbol, params);
    // The category is checked on the built request and not on the market, so one set through the
    // params is judged as well.
    if (request.category === 'spot' || request.category === 'option') {
      throw new NotSupported(`${this.id} ${operation}() only support linear and inverse markets`);
    }
    // The exchange writes "5min" for our "5m".
    const { end, until, query } = this.candleWindow(timeframe.replace('min', 'm'), since, limit, request, {
      defaultLimit: 50,
      endsInLastCandle: true,
      cutsLongRange: true,
    });
    // Without since, no start is sent and the end is whatever until says, possibly nothing. With
    // since, the end worked out by candleWindow closes the range.
    const range = { startTime: since, endTime: since === undefined ? until : end };
    const response = await this.publicGetV5MarketAccountRatio({
      period: timeframe,
      limit,
      ...range,
      ...query,
    });
    return this.parseLongShortRatioHistory(this.safeList(response.result, 'list', []), market);
  }

  override parseLongShortRatio(raw: Dict, market?: Market): LongShortRatio {
    // Divides decimal strings, not floats: "0.6" by "0.4" gives 1.5, where floating point yields
    // 1.4999999999999998. A result above 1 means that more accounts are long than short.
    const ratio = Precise.stringDiv(this.safeString(raw, 'buyRatio'), this.safeString(raw, 'sellRatio'));
    // A zero timestamp is treated as missing, or the record would be dated 1970. The 'contract'
    // hint settles ids such as BTCUSDT, which spot and contract markets share.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      timestamp: this.safeIntegerOmitZero(raw, 'timestamp'),
      longShortRatio: this.parseNumber(ratio),
    });
  }

  /** Names the account that converts, in the params unless they do so already. */
  private async withConvertAccount(operation: string, params: Dict): Promise<Dict> {
    // This default counts only when neither the params nor the options name an account type.
    const usual = (await this.isAnyUnified()) ? 'eb_convert_uta' : 'eb_convert_spot';
    const [accountType, query] = this.handleOptionAndParams(params, operation, 'accountType', usual);
    return { accountType, ...query };
  }

  /**
   * Gives the currencies as a dictionary keyed by unified code.
   */
  override async fetchConvertCurrencies(params: Dict = {}) {
    await this.loadMarkets();
    const query = await this.withConvertAccount('fetchConvertCurrencies', params);
    const response = await this.privateGetV5AssetExchangeQueryCoinList(query);
    const coins = this.safeList(response.result, 'coins', []).map((raw) => this.parseConvertCurrency(raw));
    return this.indexBy(coins, 'code');
  }

  /**
   * A coin is active only when it can be converted both from and to. A missing flag does not count
   * as disabled, as only a literal true does. The limits apply to the amount given away, not to
   * the amount received.
   */
  private parseConvertCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    return this.safeCurrencyStructure({
      id,
      code: this.safeCurrencyCode(id),
      type: this.safeString(raw, 'coinType'),
      name: this.safeString(raw, 'fullName'),
      active: raw.disableFrom !== true && raw.disableTo !== true,
      balance: this.safeNumber(raw, 'balance'),
      limits: {
        amount: {
          min: this.safeNumber(raw, 'singleFromMinLimit'),
          max: this.safeNumber(raw, 'singleFromMaxLimit'),
        },
      },
      info: raw,
    });
  }

  /**
   * The amount is counted in the currency given away, so requestCoin repeats fromCode: for 100
   * USDT into BTC, requestAmount is "100" and requestCoin is USDT. The id of the result is what
   * createConvertTrade expects.
   */
  override async fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params: Dict = {}) {
    await this.loadMarkets();
    const query = await this.withConvertAccount('fetchConvertQuote', params);
    const request = {
      fromCoin: fromCode,
      toCoin: toCode,
      requestAmount: this.numberToString(amount),
      requestCoin: fromCode,
    };
    const { result } = await this.privatePostV5AssetExchangeQuoteApply({ ...request, ...query });
    // The coins named in the answer come first; the requested codes step in when it leaves them
    // out.
    const fromCurrency = this.currency(this.safeString(result, 'fromCoin', fromCode));
    const toCurrency = this.currency(this.safeString(result, 'toCoin', toCode));
    return this.parseConversion(result ?? {}, fromCurrency, toCurrency);
  }

  /** Accepts a quote, which knows the currencies and the amount. */
  override async createConvertTrade(
    quoteId: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = { quoteTxId: quoteId, ...params };
    const response = await this.privatePostV5AssetExchangeConvertExecute(request);
    const raw = this.safeDict(response, 'result', {});
    // A response that arrives normally can still report a failed conversion in its body. This is
    // checked before parsing, so a failure is raised and not returned as a trade.
    if (raw.exchangeStatus === 'failure') throw new ExchangeError(`${this.id} ${this.json(response)}`);
    const conversion = this.parseConversion(raw);
    // The id is what ties the answer to a conversion at the exchange, so it is checked before the
    // result is handed back.
    this.requireProof('createConvertTrade', conversion.id);
    return conversion;
  }

  override async fetchConvertTrade(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const query = await this.withConvertAccount('fetchConvertTrade', params);
    const response = await this.privateGetV5AssetExchangeConvertResultQuery({ quoteTxId: id, ...query });
    // The record lies two levels deep, in result.result.
    return this.parseConversion(this.safeDict(response.result, 'result', {}));
  }

  /**
   * Lists past conversions without the failed ones.
   */
  override async fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetV5AssetExchangeQueryConvertHistory({ limit, ...params });
    const listed = this.safeRecords(response.result, 'list');
    // The filter runs after the exchange has applied the limit, so a page can come back shorter:
    // of 20 records with 3 failures, 17 remain.
    const conversions = listed.filter(({ exchangeStatus }) => exchangeStatus !== 'failure');
    return this.parseConversions(conversions, code, 'fromCoin', 'toCoin', since, limit);
  }

  /**
   * Reads quotes, executed conversions and history records, which name their fields differently.
   * The first key found wins: a quote is dated by its expiredTime, a conversion without one by
   * createdAt. quoteTxId goes before exchangeTxId, so the id of a quote can be used to accept it.
   */
  override parseConversion(raw: Dict, fromCurrency?: Currency, toCurrency?: Currency): Conversion {
    return this.withDatetimes({
      info: raw,
      timestamp: this.safeInteger2(raw, 'expiredTime', 'createdAt'),
      id: this.safeString2(raw, 'quoteTxId', 'exchangeTxId'),
      fromCurrency: this.safeCurrencyCode(this.safeString(raw, 'fromCoin'), fromCurrency),
      fromAmount: this.safeNumber(raw, 'fromAmount'),
      toCurrency: this.safeCurrencyCode(this.safeString(raw, 'toCoin'), toCurrency),
      toAmount: this.safeNumber(raw, 'toAmount'),
    });
  }
}
