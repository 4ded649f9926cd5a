/*
 * Asks Deribit for its time, status, tickers, order books, trades and candles, and turns the
 * answers into unified records. The methods that deal with markets load them first, then build a
 * request from the market's id, with the caller's remaining parameters spread last so that they
 * win. One ticker parser reads two shapes of answer, and the trade parser also serves lists of own
 * trades, whose rows may belong to different markets. Nothing is kept between calls here apart
 * from the loaded markets.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Str, Strings, Trade } from '../../base/records.ts';
import { DeribitMarkets } from './markets.ts';

/**
 * A limit is raised to the next of these depths, and the book is cut afterwards: a limit of 30
 * asks for 50 levels and gives back 30.
 */
const bookDepths = [1, 5, 10, 20, 50, 100, 1000, 10000];
/**
 * The type "swap" is left out on purpose of the lookup in `fetchTickers`: for swaps no `kind` is
 * sent, and the summaries of all kinds come back.
 */
const kinds = new Set<Str>(['spot', 'future', 'option']);

/** Time, status, tickers, books, trades and candles. */
export class DeribitMarketData extends DeribitMarkets {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetGetTime(params), 'result');
  }

  override async fetchStatus(params: Dict = {}) {
    const response: Dict = await this.publicGetStatus(params);
    // `locked` is compared as text, so the boolean false reads "false" too. Any other value, or
    // none, counts as maintenance. `usIn` is in microseconds, hence the factor: 1700000000000000
    // becomes 1700000000000. Without it, the local clock is used.
    return {
      status: this.safeString(response.result, 'locked') === 'false' ? 'ok' : 'maintenance',
      updated: this.safeIntegerProduct(response, 'usIn', 0.001) ?? this.milliseconds(),
      eta: undefined,
      url: undefined,
      info: response,
    };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTicker({ instrument_name: market.id, ...params });
    return this.parseTicker(this.recordOf(this.resultOf(response)), market);
  }

  /** Of one base currency: that of the symbols, or the parameter `code`. */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Without symbols the list is empty, and the currency can come just from the parameters.
    const markets = this.marketsForSymbols(symbols) ?? [];
    const [given, query] = this.handleParamString2(params, 'code', 'currency');
    const code = given ?? markets[0]?.base;
    if (code === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchTickers requires a currency/code (eg: BTC/ETH/USDT) parameter to fetch tickers for`,
      );
    }
    // This also holds for a currency given by the caller: `code` "ETH" with a symbol of base BTC
    // is refused. An empty list passes, since `some` finds nothing in it.
    if (markets.some(({ base }) => base !== code)) {
      throw new BadRequest(
        `${this.id} fetchTickers the base currency must be the same for all symbols, this endpoint only supports one base currency at a time. Read more about it here: ${this.urls.tickersHelp}`,
      );
    }
    // A kind would hide the tickers of the other symbols.
    const isOfOneKind = given === undefined && markets.every(({ type }) => type === markets[0]!.type);
    // Two BTC options ask for the kind "option". An option and a future, or a currency given by
    // the caller, leave the kind undefined, and `parseTickers` gets the symbols to pick from the
    // wider answer.
    const kind = isOfOneKind && kinds.has(markets[0]?.type) ? markets[0]!.type : undefined;
    const request = { currency: this.currency(code).id, kind };
    const response = await this.publicGetGetBookSummaryByCurrency({ ...request, ...query });
    return this.parseTickers(this.recordsOf(this.resultOf(response)), symbols);
  }

  /** Reads a ticker, or the summary of a book. */
  override parseTicker(raw: Dict, market?: Market) {
    // A ticker nests its high, low and volumes in `stats`, while the summary of a book has them at
    // the top level. With the row itself as the default, the lines below read both.
    const stats = this.safeDict(raw, 'stats', raw);
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
      timestamp: this.safeInteger2(raw, 'timestamp', 'creation_timestamp'),
      high: this.safeString2(stats, 'high', 'max_price'),
      low: this.safeString2(stats, 'low', 'min_price'),
      bid: this.safeString2(raw, 'best_bid_price', 'bid_price'),
      bidVolume: this.safeString(raw, 'best_bid_amount'),
      ask: this.safeString2(raw, 'best_ask_price', 'ask_price'),
      askVolume: this.safeString(raw, 'best_ask_amount'),
      last: this.safeString2(raw, 'last_price', 'last'),
      baseVolume: this.safeString(stats, 'volume'),
      quoteVolume: this.safeString(stats, 'volume_usd'),
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice: this.safeString(raw, 'index_price'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetGetOrderBook({
      instrument_name: market.id,
      depth: limit && this.findNearestCeiling(bookDepths, limit),
      ...params,
    });
    const raw = this.resultOf(response);
    const book = this.parseOrderBook(raw, market.symbol, this.safeInteger(raw, 'timestamp'));
    // The exchange may have sent more levels than were wanted, because the depth was rounded up.
    // `change_id` becomes the nonce, by which one state of the book can be told from another.
    return { ...this.cutOrderBook(book, limit), nonce: this.safeInteger(raw, 'change_id') };
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Taken out of the parameters under either name, because its presence also decides which
    // endpoint is called below.
    const [until, query] = this.handleParamInteger2(params, 'until', 'end_timestamp');
    const request = {
      instrument_name: market.id,
      include_old: true,
      start_timestamp: since,
      // By itself, the exchange gives ten.
      count: limit ?? 1000,
      end_timestamp: until,
      ...query,
    };
    // One bound is enough to choose the endpoint with times; the other one then stays undefined in
    // the request.
    const response =
      since === undefined && until === undefined
        ? await this.publicGetGetLastTradesByInstrument(request)
        : await this.publicGetGetLastTradesByInstrumentAndTime(request);
    return this.parseTrades(this.safeList(this.resultOf(response), 'trades'), market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // The row's own instrument name comes first and the given market is the fallback. Lists of own
    // trades by currency are parsed without a market, so there the name is all there is.
    const own = this.safeMarket(this.safeString(raw, 'instrument_name'), market);
    const price = this.safeString(raw, 'price');
    const amount = this.safeString(raw, 'amount');
    // "M" is the maker, and any other text the taker. Without the field nothing is claimed.
    const liquidity = this.safeText(raw, 'liquidity');
    const fee = this.safeText(raw, 'fee');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        symbol: own.symbol,
        type: this.safeString(raw, 'order_type'),
        side: this.safeString(raw, 'direction'),
        takerOrMaker: liquidity && (liquidity === 'M' ? 'maker' : 'taker'),
        price,
        amount,
        cost: this.costOf(amount, price, own),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'fee_currency')) },
        info: raw,
      },
      own,
    );
  }

  /** Amounts are money here, not counts of contracts: the contract size plays no part. */
  protected costOf(amount: Str, price: Str, market: Market): Str {
    if (this.isOfUnknownSize(market)) return this.worthOf(amount, price, market);
    // With an inverse price the amount is in the quote currency, so the cost in coins is a
    // division: 1000 at 50000 is 0.02. Otherwise 0.1 at 50000 costs 5000. A price of zero goes to
    // the multiplication, since it cannot divide.
    const isInverse = this.hasInversePrice(market) && Number(price) !== 0;
    return isInverse ? Precise.stringDiv(amount, price) : Precise.stringMul(amount, price);
  }

  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        5000,
      );
    }
    const market = this.market(symbol);
    // The request starts one millisecond before `since`, and never below zero: 1700000000000 gives
    // 1699999999999, and 0 stays 0. The parser at the end still gets the original `since`.
    const from = since === undefined ? undefined : Math.max(since - 1, 0);
    const terms = { defaultLimit: 1000, endsAtLastOpen: since === undefined, startsAtOpening: true };
    const { start, end, count, until, query } = this.candleWindow(timeframe, from, limit, params, terms);
    // Without a limit the end is `until` or the present, so the computed `end` of the window,
    // which depends on a count, does not cut the answer short.
    const request = {
      instrument_name: market.id,
      resolution: this.translate(this.timeframes, timeframe),
      start_timestamp: start,
      end_timestamp: limit === undefined ? (until ?? this.milliseconds()) : end,
    };
    const columns = this.resultOf(await this.publicGetGetTradingviewChartData({ ...request, ...query }));
    // The answer has one array for each column, such as all the opens; this makes one row for each
    // candle out of them.
    const rows = this.convertTradingViewToOHLCV(
      columns,
      'ticks',
      'open',
      'high',
      'low',
      'close',
      'volume',
      true,
    );
    // Without `since` the count of the window limits the rows; with it, the caller's own limit
    // does, and no limit means that all rows from `since` on may stay.
    return this.parseOHLCVs(rows, market, timeframe, since, since === undefined ? count : limit);
  }
}
