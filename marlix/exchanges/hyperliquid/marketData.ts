/*
 * Turns public info queries into status, order books, tickers, candles and fills. Tickers have no
 * query of their own: the lists of markets are fetched anew and the prices read from each market's
 * `info`. Fills belong to a user, not to a market, so their requests are built from an address and
 * a range of time by `historyRequest`, which the funding and ledger queries use as well. Most
 * parsers find the market from the coin named in the record.
 */
import type {
  Dict,
  ExchangeStatus,
  Int,
  Market,
  OHLCV,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../../base/records.ts';
import { HyperliquidMarkets } from './markets.ts';

/** Status, books, tickers, candles and fills. */
export class HyperliquidMarketData extends HyperliquidMarkets {
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.publicPostInfo({ type: 'exchangeStatus', ...this.withoutMarketType(params) });
    // The mere presence of `specialStatuses` counts as maintenance; what it says can be read in
    // `info`.
    return {
      status: this.safeValue(response, 'specialStatuses') === undefined ? 'ok' : 'maintenance',
      updated: this.safeInteger(response, 'time'),
      eta: undefined,
      url: undefined,
      info: response,
    };
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(
      await this.publicPostInfo({ type: 'exchangeStatus', ...this.withoutMarketType(params) }),
      'time',
    );
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicPostInfo({
      type: 'l2Book',
      coin: this.coinOf(market),
      ...this.withoutMarketType(params),
    });
    const timestamp = this.safeInteger(response, 'time');
    // `levels` is a pair of lists: bids at index 0, asks at index 1, with price and size under
    // `px` and `sz`.
    return this.parseOrderBook(response.levels, market.symbol, timestamp, 0, 1, 'px', 'sz');
  }

  /** The parameter `hip3: true` asks for the markets of the further DEXes alone. */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // `type` is taken out of `query` because it chooses the list of markets here and would
    // otherwise be sent along.
    const [isHip3, { type, ...query }] = this.handleOptionAndParams(params, 'fetchTickers', 'hip3', false);
    const asked = this.marketsForSymbols(wanted) ?? [];
    // Symbols that all belong to HIP-3 choose that list by themselves; a mixture does not. The
    // length is tested because `every` is true for an empty list, which would send a call without
    // symbols there too.
    const areAllHip3 = asked.length > 0 && asked.every((market) => this.safeBool(market.info, 'hip3'));
    const markets = await this.fetchMarketsOfKind(isHip3 || areAllHip3 ? 'hip3' : type, query);
    const tickers = markets.map((market) => this.parseTicker(market.info, market));
    return this.filterByArrayTickers(tickers, 'symbol', wanted);
  }

  /** The lists of markets hold the prices too. */
  private fetchMarketsOfKind(kind: Str, params: Dict): Promise<Market[]> {
    if (kind === 'hip3') return this.fetchHip3Markets(params);
    if (kind === 'spot') return this.fetchSpotMarkets(params);
    // Without a kind, or with one not named here, the whole set of markets is fetched.
    return kind === 'swap' ? this.fetchSwapMarkets(params) : this.fetchMarkets(params);
  }

  /**
   * `bid` and `ask` are the two impact prices, not the top of the order book. The market comes
   * from the coin's name, with the one passed in as a fallback.
   */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.coinToMarketId(this.safeString(raw, 'name')), market);
    const ticker = {
      symbol: own.symbol,
      previousClose: this.safeString(raw, 'prevDayPx'),
      close: this.safeString(raw, 'midPx'),
      last: this.safeString(raw, 'price'),
      bid: this.safeString(raw.impactPxs, 0),
      ask: this.safeString(raw.impactPxs, 1),
      quoteVolume: this.safeString(raw, 'dayNtlVlm'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [until, query] = this.handleParamInteger(params, 'until');
    const now = this.milliseconds();
    // The newest candles before an end that is still to come are the newest of all.
    const endTime = since === undefined ? Math.min(until ?? now, now) : (until ?? now);
    // A limit of 100 candles of "5m" reaches back 100 * 300 * 1000 = 30,000,000 ms from the end.
    // Without a limit the span equals the end itself, so the start becomes 0.
    const span = limit === undefined ? endTime : limit * this.parseTimeframe(timeframe) * 1000;
    const req = {
      coin: this.coinOf(market),
      interval: this.translate(this.timeframes, timeframe),
      startTime: since ?? Math.max(0, endTime - span),
      endTime,
    };
    const response = await this.publicPostInfo({
      type: 'candleSnapshot',
      req,
      ...this.withoutMarketType(query),
    });
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 't'),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber(raw, 'v'),
    ];
  }

  /** The fills of one user (the parameter `user`, else the own wallet), not the market's public trades. */
  override async fetchTrades(symbol: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchFills('fetchTrades', symbol, since, limit, params);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchFills('fetchMyTrades', symbol, since, limit, params);
  }

  private async fetchFills(methodName: string, symbol: Str, since: Int, limit: Int, params: Dict) {
    // The query by time needs a start, so without `since` the plain one is used.
    const type = since === undefined ? 'userFills' : 'userFillsByTime';
    // Built before the markets are loaded, so a missing wallet address is reported before this
    // method sends anything.
    const request = this.historyRequest(methodName, type, since, params);
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    return this.parseTrades(await this.publicPostInfo(request), market, since, limit);
  }

  /**
   * `startTime` stays undefined without `since`, and callers test for that to choose how they
   * read. The remaining parameters are spread last, so a `startTime` among them takes the place of
   * `since`.
   */
  protected historyRequest(methodName: string, type: string, since: Int, params: Dict): Dict {
    const [user, rest] = this.handlePublicAddress(methodName, params);
    const [request, query] = this.handleUntilOption('endTime', { type, user, startTime: since }, rest);
    return { ...request, ...query };
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // The request names no coin, so fills of various markets come back. Each is therefore matched
    // by its own coin, and the market asked for is not used as a fallback.
    const own = this.marketOfCoin(this.safeString(raw, 'coin'));
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tid'),
        order: this.safeString(raw, 'oid'),
        timestamp: this.safeInteger(raw, 'time'),
        symbol: own.symbol,
        side: this.parseSide(this.safeText(raw, 'side')),
        takerOrMaker: this.roleIn(raw),
        price: this.safeString(raw, 'px'),
        amount: this.safeString(raw, 'sz'),
        fee: { cost: this.safeText(raw, 'fee'), currency: this.safeText(raw, 'feeToken') },
        info: raw,
      },
      own,
    );
  }

  /** Only own trades tell it. */
  protected roleIn(fill: Dict): Str {
    // An order that crossed the book took liquidity. Without the flag the role stays unknown
    // instead of defaulting to maker.
    const isTaker = this.safeBool(fill, 'crossed');
    return isTaker === undefined ? undefined : isTaker ? 'taker' : 'maker';
  }

  /** "A" is the ask. */
  parseSide(side: Str): Str {
    // A missing side is passed through as it is; any other than "A" counts as a buy.
    return side && (side === 'A' ? 'sell' : 'buy');
  }
}
