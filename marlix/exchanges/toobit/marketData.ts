/*
 * Reads public market data: server state and time, order books, trades, candles, tickers, last
 * prices and best quotes. Apart from the two server calls, a fetch loads the markets, turns
 * symbols into the exchange's ids, calls a public endpoint and hands the answer to a parser. The
 * trade parser also reads the user's own trades, and several parsers accept pushed records, so
 * their field names come in alternatives. Candles can be fetched in pages, where the paging helper
 * calls `fetchOHLCV` again with a marker.
 */
import type {
  Dict,
  ExchangeStatus,
  Int,
  LastPrice,
  Market,
  OHLCV,
  Str,
  Strings,
  Ticker,
  Tickers,
  Trade,
} from '../../base/records.ts';
import { sideOf, tickerTerms } from '../../protocols/toobit/records.ts';
import { ToobitMarkets } from './markets.ts';

/** Time, books, trades, candles and tickers. */
export class ToobitMarketData extends ToobitMarkets {
  /**
   * The status is "ok" whenever the ping returns; a failing ping leaves as an exception, so no
   * other status is reported.
   */
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.commonGetApiV1Ping(params);
    return { status: 'ok', updated: undefined, eta: undefined, url: undefined, info: response };
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.commonGetApiV1Time(params), 'serverTime');
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.commonGetQuoteV1Depth({ symbol: market.id, limit, ...params });
    // The book's time is in `t`, and the last two arguments name the fields that hold bids and
    // asks.
    return this.parseOrderBook(response, market.symbol, this.safeInteger(response, 't'), 'b', 'a');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` isn't part of the request and goes to the parser, which works on the trades that
    // came back.
    const response = await this.commonGetQuoteV1Trades({ symbol: market.id, limit, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  /** Reads public, pushed and own trades. Those of swaps name their side, the others tell it by a flag each. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const isBuyerMaker = this.safeBool(raw, 'ibm');
    // `ibm` says that the buyer was the maker, so the taker sold: true gives "sell" and false
    // gives "buy". The other two flags name the buyer directly and aren't turned round. A side
    // given by name goes before them all.
    const isBuy = isBuyerMaker === undefined ? this.safeBool2(raw, 'm', 'isBuyer') : !isBuyerMaker;
    // Kept undefined where the flag is missing, so that a public trade claims neither maker nor
    // taker.
    const isMaker = this.safeBool(raw, 'isMaker');
    const fee = this.safeText(raw, 'feeAmount') ?? this.safeText(raw, 'commission');
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'v'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger2(raw, 't', 'time'),
        symbol: market?.symbol,
        side: sideOf(this.safeText(raw, 'side')) ?? (isBuy ? 'buy' : 'sell'),
        takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
        price: this.safeString2(raw, 'p', 'price'),
        amount: this.safeString2(raw, 'q', 'qty'),
        fee: fee && {
          cost: fee,
          currency: this.safeCurrencyCode(this.safeString2(raw, 'feeCoinId', 'commissionAsset')),
        },
        info: raw,
      },
      market,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchOHLCV', params)) {
      // `isPage` marks the calls that the paging helper makes, because they need an end time that
      // a plain call leaves open. It is taken out again below and isn't sent.
      const query = { ...params, isPage: true };
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, query, 1000);
    }
    const [price, { isPage, ...rest }] = this.handleOptionAndParams(params, 'fetchOHLCV', 'price');
    // Which candles come since a start alone is not documented.
    const endOfPage = since! + limit! * this.parseTimeframe(timeframe) * 1000 - 1;
    // A page from `since` 0 with `limit` 1000 and "1m" ends at 59999999, one millisecond before
    // the next page starts, or now if that is earlier. A plain call has no `isPage`, so `until`
    // stays undefined and the sum above goes unused, even where `since` or `limit` is missing. A
    // caller's `until` replaces the computed end.
    const { until = isPage && Math.min(endOfPage, this.milliseconds()), ...query } = rest;
    const interval = this.translate(this.timeframes, timeframe);
    const request = { symbol: market.id, interval, startTime: since, endTime: until, limit, ...query };
    return this.parseOHLCVs(await this.requestCandles(price, request), market, timeframe, since, limit);
  }

  /**
   * A missing or other price means candles of trades.
   */
  private requestCandles(price: Str, request: Dict) {
    if (price === 'index') return this.commonGetQuoteV1IndexKlines(request);
    return price === 'mark'
      ? this.commonGetQuoteV1MarkPriceKlines(request)
      : this.commonGetQuoteV1Klines(request);
  }

  /** Reads a row, a record of the index or mark price, or a pushed candle. */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // Numbers address a row by position, names address a record. A record without a volume leaves
    // the last place undefined.
    return [
      this.safeIntegerN(raw, [0, 'time', 't']),
      this.safeNumberN(raw, [1, 'open', 'o']),
      this.safeNumberN(raw, [2, 'high', 'h']),
      this.safeNumberN(raw, [3, 'low', 'l']),
      this.safeNumberN(raw, [4, 'close', 'c']),
      this.safeNumberN(raw, [5, 'volume', 'v']),
    ];
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The type follows from the wanted markets where there are some; otherwise the parameters or
    // defaults decide. It picks between the spot and the contract endpoint.
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const request = { symbol: this.soleMarketId(wanted), ...query };
    const response =
      type === 'spot'
        ? await this.commonGetQuoteV1Ticker24hr(request)
        : await this.commonGetQuoteV1ContractTicker24hr(request);
    return this.parseTickers(response, wanted, query);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const movement = { change: this.safeString(raw, 'pc'), percentage: this.safeString(raw, 'pcp') };
    // `movement` is spread last, so the exchange's own change figures replace those of the shared
    // terms.
    return this.safeTicker({ ...tickerTerms(this, raw, own), ...movement }, own);
  }

  override async fetchLastPrices(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.commonGetQuoteV1TickerPrice({
      symbol: this.soleMarketId(symbols),
      ...params,
    });
    return this.parseLastPrices(response, symbols);
  }

  override parseLastPrice(raw: Dict, market?: Market): LastPrice {
    // A price of 0 means that there is none and becomes undefined.
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 's'), market),
      timestamp: undefined,
      price: this.parseNumber(this.omitZero(this.safeString2(raw, 'p', 'price'))),
      side: undefined,
      info: raw,
    });
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.commonGetQuoteV1TickerBookTicker({
      symbol: this.soleMarketId(symbols),
      ...params,
    });
    return this.parseBidsAsksCustom(response, symbols);
  }

  parseBidsAsksCustom(quotes: Dict[], symbols?: Strings, extra: Dict = {}): Tickers {
    const records = this.parseEach(quotes, (raw) => this.parseBidAskCustom(raw), extra);
    // The filter works on unified symbols, so the records are parsed first. The caller's symbols
    // are normalized to the same form.
    return this.filterByArray(records, 'symbol', this.marketSymbols(symbols));
  }

  /**
   * No market is passed in, so the symbol rests on `s` alone.
   */
  parseBidAskCustom(raw: Dict): Ticker {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 's')),
      timestamp: this.safeInteger(raw, 't'),
      bid: this.safeNumber(raw, 'b'),
      bidVolume: this.safeNumber(raw, 'bq'),
      ask: this.safeNumber(raw, 'a'),
      askVolume: this.safeNumber(raw, 'aq'),
      info: raw,
    });
  }
}
