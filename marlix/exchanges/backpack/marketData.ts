/*
 * Reads public data and turns it into the common records. Methods that take a symbol load the
 * markets first, since the symbol must be resolved to the exchange's id before the request can be
 * built; the answer then goes to a parse method that handles a single record. Times arrive as
 * dates, as whole numbers or in microseconds, depending on the endpoint, so each reader converts
 * its own. parseOrderSide, parseTrade and the market lookup also serve the order code, which
 * extends this class.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Currency,
  Dict,
  ExchangeStatus,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Network,
  OHLCV,
  OpenInterest,
  Str,
  Strings,
  Trade,
} from '../../base/records.ts';
import { BackpackCore } from './core.ts';

/**
 * A type that is not listed here becomes undefined in parseMarketType.
 */
const marketTypes = { SPOT: 'spot', PERP: 'swap' };
/**
 * The inverse of ownSides in the order code, so the two tables must change together.
 */
const sides = { Bid: 'buy', Ask: 'sell' };

/** Currencies, markets, prices, trades, candles, funding rates and open interest. */
export class BackpackMarketData extends BackpackCore {
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.publicGetApiV1Status(params);
    // Lower case is the common form, so Ok becomes ok; a missing status stays undefined.
    return { status: this.safeText(response, 'status')?.toLowerCase(), info: response };
  }

  /**
   * The answer is wrapped and flattened so that a lone value and a list can both be read at index
   * 0. If no whole number is found there, the local clock is returned and no error is raised.
   */
  override async fetchTime(params: Dict = {}) {
    const response = await this.publicGetApiV1Time(params);
    // A bare number arrives as text.
    return this.safeInteger([response].flat(), 0, this.milliseconds());
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetApiV1Assets(params));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    // A currency without tokens has no chain to move over, so it is marked inactive, with deposits
    // and withdrawals off. If there are tokens, these three fields are not set here, because
    // spreading false adds nothing.
    const networks = this.safeRecords(raw, 'tokens').map((token) => this.parseNetwork(token, code));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'displayName'),
      type: 'crypto',
      ...(networks.length === 0 && { active: false, deposit: false, withdraw: false }),
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  /**
   * The id keeps the exchange's spelling, while the lookup of the common code uses lower case. A
   * maximum withdrawal of 0 is dropped, so that it reads as no known limit and not as a ban on
   * withdrawing.
   */
  private parseNetwork(raw: Dict, code: string): Network {
    const id = this.safeText(raw, 'blockchain');
    return {
      id,
      network: this.networkIdToCode(id?.toLowerCase(), code),
      deposit: this.safeBool(raw, 'depositEnabled'),
      withdraw: this.safeBool(raw, 'withdrawEnabled'),
      fee: this.safeNumber(raw, 'withdrawalFee'),
      limits: {
        withdraw: {
          min: this.safeNumber(raw, 'minimumWithdrawal'),
          max: this.safeNumberOmitZero(raw, 'maximumWithdrawal'),
        },
        deposit: { min: this.safeNumber(raw, 'minimumDeposit') },
      },
      info: raw,
    };
  }

  override async fetchMarkets(params: Dict = {}) {
    const markets = this.parseMarkets(await this.publicGetApiV1Markets(params));
    // The predicate accepts spot and swap, the two types that parseMarketType can produce.
    return this.withoutSpotLookalikes(markets, ({ spot, swap }) => spot || swap);
  }

  parseMarketType(type: Str): Str {
    return this.safeString(marketTypes, type ?? '');
  }

  /**
   * Only a swap gets a settlement currency, which is its quote, and a contract size of 1, so one
   * contract equals one unit of the base. Whatever is not spot is flagged as a contract, even when
   * the type is undefined. Only the state Open makes a market active. Precision holds steps, not
   * numbers of decimals: a stepSize of 0.01 stays 0.01.
   */
  override parseMarket(raw: Dict): Market {
    const type = this.parseMarketType(this.safeString(raw, 'marketType'));
    const quoteId = this.safeString(raw, 'quoteSymbol');
    const amounts = this.safeDict(raw.filters, 'quantity');
    const prices = this.safeDict(raw.filters, 'price');
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseSymbol'),
      quoteId,
      type,
      spot: type === 'spot',
      margin: type === 'spot',
      contract: type !== 'spot',
      ...(type === 'swap' && { settleId: quoteId, contractSize: 1 }),
      active: this.safeString(raw, 'orderBookState') === 'Open',
      created: this.parse8601(raw.createdAt),
      precision: { amount: this.safeNumber(amounts, 'stepSize'), price: this.safeNumber(prices, 'tickSize') },
      limits: {
        amount: {
          min: this.safeNumber(amounts, 'minQuantity'),
          max: this.safeNumber(amounts, 'maxQuantity'),
        },
        price: { min: this.safeNumber(prices, 'minPrice'), max: this.safeNumber(prices, 'maxPrice') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(await this.publicGetApiV1Ticker({ symbol: market.id, ...params }), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTickers(await this.publicGetApiV1Tickers(params), symbols);
  }

  /**
   * The figures are passed on as strings, so no digits are lost before safeTicker works with them.
   * No time is read from the record.
   */
  override parseTicker(raw: Dict, given?: Market) {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const ticker = {
      symbol: market.symbol,
      open: this.safeString(raw, 'firstPrice'),
      last: this.safeString(raw, 'lastPrice'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      change: this.safeString(raw, 'priceChange'),
      percentage: this.safeString(raw, 'priceChangePercent'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'quoteVolume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetApiV1Depth({ symbol: market.id, ...params });
    // The time comes in microseconds, and the factor 0.001 makes milliseconds of it:
    // 1700000000000000 becomes 1700000000000.
    const timestamp = this.safeIntegerProduct(response, 'timestamp', 0.001);
    return {
      ...this.parseOrderBook(response, market.symbol, timestamp),
      nonce: this.safeInteger(response, 'lastUpdateId'),
    };
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A part of a history is chosen by its range alone.
    const most = this.isPartOfHistory(params) ? undefined : limit;
    // Both until and price are separated from the other parameters. The end goes back in under its
    // common name, so that candleWindow can work out the range, while price is sent as priceType
    // and must not also travel under its own name.
    const [wantedEnd, { price, ...others }] = this.handleOptionAndParams(params, 'fetchOHLCV', 'until');
    // Without a limit the window is 100 candles long, and its borders are asked for in seconds.
    const { start, count, until, query } = this.candleWindow(
      timeframe,
      since,
      limit,
      { ...others, until: wantedEnd },
      {
        defaultLimit: 100,
        inSeconds: true,
      },
    );
    const response = await this.publicGetApiV1Klines({
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      startTime: start,
      endTime: until,
      priceType: price && this.capitalize(price),
      ...query,
    });
    // Without since the result is cut to count, the length of the computed window, which also
    // covers a missing limit. With since it is cut to the caller's limit, or not at all when the
    // call fetches one part of a longer history, where a cut could leave a hole.
    return this.parseOHLCVs(response, market, timeframe, since, since === undefined ? count : most);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.parse8601(raw.start),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  /** The parameter `offset` asks for older trades. */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // An offset of 0 also selects the history endpoint, because the test below is for undefined.
    // The offset itself is sent along as part of params.
    const request = { symbol: market.id, limit, ...params };
    const response =
      this.safeInteger(params, 'offset') === undefined
        ? await this.publicGetApiV1Trades(request)
        : await this.publicGetApiV1TradesHistory(request);
    return this.parseTrades(response, market, since, limit);
  }

  parseOrderSide(side: Str): Str {
    return this.translate(sides, side);
  }

  /** Reads public trades and own fills; the latter have their time as a date. */
  override parseTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const fee = this.safeText(raw, 'fee');
    // A date is tried first and a plain number second, which lets one parser serve both kinds of
    // trade. An absent or empty fee produces no fee record, and the fee's currency is read from
    // feeSymbol, not taken from the market.
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'tradeId'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.parse8601(raw.timestamp) ?? this.safeInteger(raw, 'timestamp'),
        symbol: market.symbol,
        ...this.sideAndRole(raw),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'quantity'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeSymbol')) },
        info: raw,
      },
      market,
    );
  }

  /**
   * Own fills carry isMaker and a side of their own. Public trades carry isBuyerMaker, and the
   * side given for them is the taker's: if the buyer was the maker, the taker sold, so true gives
   * sell and false gives buy, with the role taker both times. The flags are compared with
   * undefined because false is a valid answer. With neither flag the role stays unknown.
   */
  private sideAndRole(raw: Dict): Pick<Trade, 'side' | 'takerOrMaker'> {
    const side = this.parseOrderSide(this.safeString(raw, 'side'));
    const isMaker = this.safeBool(raw, 'isMaker');
    if (isMaker !== undefined) return { side, takerOrMaker: isMaker ? 'maker' : 'taker' };
    const isBuyerMaker = this.safeBool(raw, 'isBuyerMaker');
    if (isBuyerMaker === undefined) return { side, takerOrMaker: undefined };
    return { side: isBuyerMaker ? 'sell' : 'buy', takerOrMaker: 'taker' };
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    const market = await this.loadContractMarket('fetchFundingRate', symbol);
    const response = await this.publicGetApiV1MarkPrices({ symbol: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response), market);
  }

  /**
   * The interval is a fixed hour and not read from the record. The next funding time is a whole
   * number here, while the history gives its times as dates.
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      nextFundingTimestamp: this.safeInteger(raw, 'nextFundingTimestamp'),
      interval: '1h',
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    // The limit is sent but the start is not, so since can only narrow down what came back.
    const response = await this.publicGetApiV1FundingRates({ symbol: market.id, limit, ...params });
    return this.parseFundingRateHistories(response, market, since, limit);
  }

  /**
   * The symbol comes from the given market alone and the record's own is not consulted, so callers
   * must pass the market.
   */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    const datetime = this.safeString(raw, 'intervalEndTimestamp');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.parse8601(datetime),
      datetime,
    });
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    const market = await this.loadContractMarket('fetchOpenInterest', symbol);
    const response = await this.publicGetApiV1OpenInterest({ symbol: market.id, ...params });
    return this.parseOpenInterest(this.recordOf(response), market);
  }

  /**
   * Only the amount is read; no value in the quote currency is set here.
   */
  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    return this.safeOpenInterest(
      {
        openInterestAmount: this.safeString(raw, 'openInterest'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        info: raw,
      },
      market,
    );
  }

  /**
   * Shared guard for funding rates and open interest. It refuses spot markets before a request is
   * sent and lets everything else pass. The method name serves only the error message.
   */
  private async loadContractMarket(methodName: string, symbol: string): Promise<Market> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.spot) return market;
    throw new BadRequest(`${this.id} ${methodName}() symbol does not support market ${symbol}`);
  }
}
