/*
 * Turns the exchange's public data into unified structures: currencies, markets, tickers, order
 * books, trades, candles, funding rates and open interest. Every request here belongs to the
 * public group, so none needs a token. Methods that take a symbol load the markets first, swap the
 * symbol for the exchange's id, send the request and hand the market on to a parser, which falls
 * back on it when a record lacks a symbol. Trades, candles and funding rates may instead be
 * fetched in pages, which is decided before the single request is built.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Currency,
  Dict,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  OpenInterest,
  Str,
  Trade,
} from '../../base/records.ts';
import { BullishCore } from './core.ts';

/**
 * The keys have a second use: `fetchMarkets` checks against them whether a market's type is known.
 */
const marketTypes = { SPOT: 'spot', PERPETUAL: 'swap', DATED_FUTURE: 'future', OPTION: 'option' };

/** Currencies, markets, prices, trades, candles, funding rates and open interest. */
export class BullishMarketData extends BullishCore {
  /**
   * Needs no markets, so it can run before they are loaded.
   */
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetV1Time(params), 'timestamp');
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetV1Assets(params));
  }

  /**
   * The unified code is derived from the same symbol that serves as the id.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    return this.safeCurrencyStructure({
      id,
      code: this.safeCurrencyCode(id),
      name: this.safeString(raw, 'name'),
      precision: this.safeTickSize(raw, 'precision'),
      fee: this.safeNumber(raw, 'minFee'),
      type: 'crypto',
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const markets = this.parseMarkets(await this.publicGetV1Markets(params));
    // `parseMarketType` turns an unknown type into spot, so after parsing such a market can't be
    // told from a real spot market. The test therefore looks at the raw type in `info`.
    // `Object.hasOwn` keeps inherited names such as `toString` from passing as types.
    return this.withoutSpotLookalikes(markets, ({ info }) => Object.hasOwn(marketTypes, info.marketType));
  }

  /**
   * A missing or unknown type gives 'spot'. `fetchMarkets` relies on its own check of the raw type
   * to tell these apart.
   */
  parseMarketType(type: Str): string {
    return this.safeString(marketTypes, type ?? '', 'spot');
  }

  override parseMarket(raw: Dict): Market {
    const type = this.parseMarketType(this.safeString(raw, 'marketType'));
    // Only these two have an expiry; a perpetual is a contract without one.
    const isDated = type === 'future' || type === 'option';
    // Builds the field names from the middle part: `range('Quantity')` reads `minQuantityLimit`
    // and `maxQuantityLimit`.
    const range = (name: string) => ({
      min: this.safeNumber(raw, `min${name}Limit`),
      max: this.safeNumber(raw, `max${name}Limit`),
    });
    // The conditional spreads add a field only where it applies: spot markets get the margin flag,
    // contracts their size, dated ones an expiry, and options a type and strike. Fees are the
    // general ones from `describe`, not read from the market.
    const market = this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseSymbol'),
      quoteId: this.safeString(raw, 'quoteSymbol'),
      settleId: this.safeString(raw, 'settlementAssetSymbol'),
      type,
      ...(type === 'spot'
        ? { margin: this.safeBool(raw, 'marginTradingEnabled') }
        : { contractSize: this.safeNumber(raw, 'contractMultiplier') }),
      ...(isDated && { expiry: this.parse8601(raw.expiryDatetime) }),
      ...(type === 'option' && {
        optionType: this.safeStringLower(raw, 'optionType'),
        strike: this.safeNumber(raw, 'optionStrikePrice'),
      }),
      active: this.safeBool(raw, 'marketEnabled'),
      taker: this.fees.trading.taker,
      maker: this.fees.trading.maker,
      precision: {
        amount: this.safeTickSize(raw, 'quantityPrecision'),
        price: this.safeTickSize(raw, 'pricePrecision'),
        cost: this.safeTickSize(raw, 'costPrecision'),
        base: this.safeTickSize(raw, 'basePrecision'),
        quote: this.safeTickSize(raw, 'quotePrecision'),
      },
      limits: { amount: range('Quantity'), price: range('Price'), cost: range('Cost') },
      info: raw,
    });
    // A contract that isn't linear counts as inverse. Spot markets are left as they were built.
    if (market.contract) market.inverse = !market.linear;
    // Has to follow `buildMarket`, because the symbol is put together from the base, quote, settle
    // and strike of the finished market.
    if (isDated && market.symbol) market.symbol = this.datedSymbol(market)!;
    return market;
  }

  /** Date and letter are those of the id, as in BTC-USDC-20250328-60000-C. An id without them has no symbol. */
  private datedSymbol({ id, base, quote, settle, option, strike }: Market): Str {
    // The example splits into BTC, USDC, 20250328, 60000 and C; the second and fourth parts are
    // skipped because quote and strike come from the market.
    const [, , date, , letter] = id?.split('-') ?? [];
    // A future needs only the date, an option the letter too. A market without an id fails here as
    // well, since its list of parts is empty.
    if (!date || (option && !letter)) return undefined;
    // Cutting the first two digits turns 20250328 into 250328. Settled in USDC, the example gives
    // BTC/USDC:USDC-250328 for a future and BTC/USDC:USDC-250328-60000-C for the option.
    const future = `${base}/${quote}:${settle}-${date.slice(2)}`;
    return option ? `${future}-${this.numberToString(strike)}-${letter}` : future;
  }

  /**
   * `params` is spread after the id, so a `symbol` in it would replace the market's own.
   */
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(
      await this.publicGetV1MarketsSymbolTick({ symbol: market.id, ...params }),
      market,
    );
  }

  /**
   * Best prices are accepted under either of two names, with `bid` and `ask` tried before
   * `bestBid` and `bestAsk`. Numbers stay strings until `safeTicker` has them.
   */
  override parseTicker(raw: Dict, given?: Market) {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const ticker = {
      symbol: market.symbol,
      timestamp: this.safeInteger(raw, 'createdAtTimestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString2(raw, 'bid', 'bestBid'),
      bidVolume: this.safeString(raw, 'bidVolume'),
      ask: this.safeString2(raw, 'ask', 'bestAsk'),
      askVolume: this.safeString(raw, 'askVolume'),
      vwap: this.safeString(raw, 'vwap'),
      open: this.safeString(raw, 'open'),
      close: this.safeString(raw, 'close'),
      last: this.safeString(raw, 'last'),
      change: this.safeString(raw, 'change'),
      percentage: this.safeString(raw, 'percentage'),
      average: this.safeString(raw, 'average'),
      baseVolume: this.safeString(raw, 'baseVolume'),
      quoteVolume: this.safeString(raw, 'quoteVolume'),
      markPrice: this.safeString(raw, 'markPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetV1MarketsSymbolOrderbookHybrid({ symbol: market.id, ...params });
    const timestamp = this.safeInteger(response, 'timestamp');
    // Levels are objects rather than pairs, so the names of their price and quantity fields are
    // passed along.
    return this.parseOrderBook(
      response,
      market.symbol,
      timestamp,
      'bids',
      'asks',
      'price',
      'priceLevelQuantity',
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `fetchBackward` removes `paginate` from the parameters, so the calls made for single pages
    // go past this branch instead of paging again.
    if (this.wantsPages('fetchTrades', params))
      return this.fetchBackward('fetchTrades', symbol, since, limit, params);
    // The page size is rounded up to one the exchange has: a limit of 30 asks for 50. Without
    // `since` and `until` no time range is sent; with one of them, the other end lies at most a
    // week away.
    const request = { symbol: market.id, ...this.historyQuery(since, limit, params) };
    const response = await this.publicGetV1HistoryMarketsSymbolTrades(request);
    // The original limit is applied here, as the page may hold more records than were asked for.
    return this.parseTrades(this.pageOf(response), market, since, limit);
  }

  /**
   * The side is lowercased, and a trade whose `isTaker` is false or missing counts as a maker's.
   */
  override parseTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    // Without a fee in the record, `fee` below stays undefined instead of becoming an object with
    // no cost. The fee is counted in the quote currency.
    const fee = this.safeText(raw, 'quoteFee');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tradeId'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger(raw, 'createdAtTimestamp'),
        symbol: market.symbol,
        side: this.safeStringLower(raw, 'side'),
        takerOrMaker: this.safeBool(raw, 'isTaker') ? 'taker' : 'maker',
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'quantity'),
        fee: fee && { cost: fee, currency: market.quote },
        info: raw,
      },
      market,
    );
  }

  /** Asks for 100 candles, whatever the limit. */
  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchOHLCV', params)) {
      // Candles lie at even steps, so the pages can be computed from the timeframe, unlike the
      // other histories, which walk backward.
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params, 100);
    }
    // `undefined` stands where the limit would go, so the default of 100 applies. The caller's
    // limit is used only by `parseOHLCVs` at the end.
    const { start, end, count, query } = this.candleWindow(timeframe, since, undefined, params, {
      defaultLimit: 100,
      cutsLongRange: true,
    });
    // The timeframe is translated through the table in `describe`, and the remaining parameters
    // come last, so they can override the window.
    const response = await this.publicGetV1MarketsSymbolCandle({
      symbol: market.id,
      timeBucket: this.translate(this.timeframes, timeframe),
      _pageSize: count,
      'createdAtDatetime[gte]': this.iso8601(start),
      'createdAtDatetime[lte]': this.iso8601(end),
      ...query,
    });
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  /**
   * The order is fixed: time, open, high, low, close, volume. Consumers read candles by position.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 'createdAtTimestamp'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    // The signature leaves the symbol optional, but the endpoint works on one market, so a missing
    // symbol is refused before any request.
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    // Checked before paging starts, so an unsuitable market costs no history requests.
    if (!market.swap) throw new BadRequest(`${this.id} fetchFundingRateHistory() supports swap markets only`);
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchBackward('fetchFundingRateHistory', symbol, since, limit, params);
    }
    // The window filters by time of update rather than of creation, in line with
    // `parseFundingRateHistory`, which takes its timestamp from `updatedAtDatetime`.
    const response = await this.publicGetV1HistoryMarketsSymbolFundingRate({
      symbol: market.id,
      _pageSize: this.getClosestLimit(limit),
      ...this.handleSinceAndUntil(since, params, 'updatedAtDatetime[gte]', 'updatedAtDatetime[lte]'),
    });
    return this.parseFundingRateHistories(this.pageOf(response), market, since, limit);
  }

  /**
   * The symbol comes from the market alone; nothing in the record is consulted for it.
   */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.parse8601(raw.updatedAtDatetime),
    });
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Open interest is part of the same tick that `fetchTicker` reads; there is no request of its
    // own for it.
    const response = await this.publicGetV1MarketsSymbolTick({ symbol: market.id, ...params });
    return this.parseOpenInterest(response, market);
  }

  /**
   * One figure serves as both the amount and the base volume, and it stays a string until
   * `safeOpenInterest` has it.
   */
  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    const amount = this.safeString(raw, 'openInterest');
    return this.safeOpenInterest(
      {
        openInterestAmount: amount,
        baseVolume: amount,
        timestamp: this.safeInteger(raw, 'createdAtTimestamp'),
        datetime: this.safeString(raw, 'createdAtDatetime'),
        info: raw,
      },
      market,
    );
  }
}
