/*
 * Turns the exchange's realtime tables into tickers, books, trades, candles, liquidations and
 * account data. Watch methods map each feed to a topic, a table with or without a market, and
 * private ones log in first. `handleMessage` sorts what comes back into login answers, errors,
 * table rows and confirmations, in that order. Because later rows may hold only changed fields,
 * tickers, orders, positions and the balance are completed from the raw row kept in `info` of the
 * held record. That field must therefore stay the full merged row, or the next change would be
 * parsed from a fragment.
 */
import { supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, RateLimitExceeded } from '../base/errors.ts';
import type { Dict, Int, Liquidation, OHLCV, Order, Position, Str, Strings, Trade } from '../base/records.ts';
import type { BookSnapshot } from '../base/ws/bookUpdates.ts';
import type { Feed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { bitmex as bitmexRest } from '../exchanges/bitmex/index.ts';
import { expiringSignature } from '../protocols/signatures/expiring.ts';

/**
 * Keyed by the `table` of a frame. A table that is subscribed but not listed here has its rows
 * dropped.
 */
const handlers = {
  orderBookL2: 'handleOrderBook',
  orderBookL2_25: 'handleOrderBook',
  orderBook10: 'handleOrderBook',
  instrument: 'handleTicker',
  trade: 'handleTrades',
  tradeBin1m: 'handleOHLCV',
  tradeBin5m: 'handleOHLCV',
  tradeBin1h: 'handleOHLCV',
  tradeBin1d: 'handleOHLCV',
  liquidation: 'handleLiquidation',
  order: 'handleOrders',
  execution: 'handleMyTrades',
  margin: 'handleBalance',
  position: 'handlePositions',
} as const;

/**
 * Read both ways: from a table to its depth, and from a requested limit to its table. The full
 * "orderBookL2" is left out, so its depth is undefined.
 */
const bookDepths: { [table: string]: Int } = { orderBookL2_25: 25, orderBook10: 10 };

/**
 * Sent as the operation of the login, and recognised again in the request that the answer repeats.
 */
const LOGIN = 'authKeyExpires';

/** BitMEX streams tables over one connection: a "partial" frame has all rows, later ones only what has changed. */
export class bitmex extends bitmexRest {
  override describe(): Dict {
    // `handleErrorMessage` matches its texts against `exceptions.ws`, and `watchOrderBookLevel`
    // names the table used for a book without a limit.
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchLiquidations watchLiquidationsForSymbols watchMyTrades watchOHLCV watchOrderBook
          watchOrderBookForSymbols watchOrders watchPositions watchTicker watchTickers watchTrades
          watchTradesForSymbols`),
        watchMyLiquidations: undefined,
        watchMyLiquidationsForSymbols: undefined,
      },
      urls: {
        api: { ws: 'wss://ws.bitmex.com/realtime' },
        test: { ws: 'wss://ws.testnet.bitmex.com/realtime' },
      },
      options: { watchOrderBookLevel: 'orderBookL2', tradesLimit: 1000, OHLCVLimit: 1000 },
      exceptions: { ws: { exact: {}, broad: { 'Rate limit exceeded': RateLimitExceeded } } },
    });
  }

  /** Without symbols those of all markets. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const subscribe = (feeds: Feed[]) => this.watchPublic('instrument', feeds, params);
    // Without symbols the feed has no market, and `watchPublic` then asks for the bare table
    // "instrument".
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      this.watchPublic('trade', feeds, params),
    );
  }

  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    // A limit of 25 finds "orderBookL2_25" and 10 finds "orderBook10"; 50 finds nothing and is
    // refused below. Without a limit the option decides.
    const table =
      limit === undefined
        ? this.safeString(this.options, 'watchOrderBookLevel', 'orderBookL2')
        : Object.keys(bookDepths).find((name) => bookDepths[name] === limit);
    if (table === undefined) {
      throw new ExchangeError(
        `${this.id} watchOrderBookForSymbols limit argument must be undefined (L2), 25 (L2) or 10 (L3)`,
      );
    }
    // The live book is not cut: a level may be inserted before the one that makes room for it is deleted.
    const subscribe = (feeds: Feed[]) => this.watchPublic(table, feeds, params);
    // The depth comes from the table and not from `limit`, so it also holds when the option has
    // chosen a table of limited depth.
    return this.watchBooks(`orderbook/${table}`, symbols, bookDepths[table], subscribe, params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // Each timeframe is a table of its own. `handlers` lists those for 1m, 5m, 1h and 1d, and only
    // their frames become candles.
    const table = `tradeBin${this.translate(this.timeframes, timeframe)}`;
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
      this.watchPublic(table, feeds, params),
    );
  }

  override async watchLiquidations(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchLiquidationsForSymbols([symbol], since, limit, params);
  }

  /** Without symbols those of all markets. They have no time, so `since` leaves none out. */
  override async watchLiquidationsForSymbols(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true);
    return this.watchRecords<Liquidation>('liquidations', wanted, undefined, limit, (feeds) =>
      this.watchPublic('liquidation', feeds, params),
    );
  }

  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // No snapshot is fetched, since the "partial" frame brings every currency.
    return this.watchKeptBalance('balance', (feeds) => this.watchPrivate('margin', feeds, params));
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, (feeds) =>
      this.watchPrivate('position', feeds),
    );
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The table is subscribed whole, whatever the symbol; the symbol only narrows what
    // `watchRecords` returns.
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate('order', feeds),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate('execution', feeds),
    );
  }

  /** The message names all topics of the call as soon as one of them is new. */
  private watchPublic(table: string, feeds: Feed[], params: Dict) {
    // A market with the id XBTUSD makes the topic "trade:XBTUSD". The confirmation repeats this
    // name, so it must match what is sent letter for letter.
    const topics = feeds.map((feed) => ({
      ...feed,
      name: feed.market ? `${table}:${feed.market.id}` : table,
    }));
    // Topics that already run may thus be asked for again, which is why `handleErrorMessage` has
    // to tell new ones from running ones.
    return this.subscribeTopics(this.urls.api.ws, topics, () => ({
      op: 'subscribe',
      args: topics.map(({ name }) => name),
      ...params,
    }));
  }

  private async watchPrivate(table: string, feeds: Feed[], params: Dict = {}) {
    // The login comes first, as the exchange gives private tables only to a connection that is
    // logged in.
    await this.authenticate();
    // The feeds all share the table's bare name, so the message needs it just once.
    const topics = feeds.map((feed) => ({ ...feed, name: table }));
    return this.subscribeTopics(this.urls.api.ws, topics, () => ({
      op: 'subscribe',
      args: [table],
      ...params,
    }));
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws, () => {
      // The signature covers this very number, and the message sends it too. Both must come from
      // one reading of the clock, or the signature will not match.
      const expires = this.milliseconds();
      const signature = expiringSignature(this.secret!, { method: 'GET', address: '/realtime', expires });
      return { op: LOGIN, args: [this.apiKey, expires, signature], ...params };
    });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // This has to come before the check for errors. A refused login has the key and the signature
    // as its arguments, which match no topic, so the waiting login would never be told.
    if (message.request?.op === LOGIN) return this.handleAuthenticationMessage(client, message);
    // Here false means that the frame was an error and is finished with.
    if (!this.handleErrorMessage(client, message)) return;
    const handler = handlers[message.table as keyof typeof handlers];
    // A confirmation has no table and so falls through to the second branch. Rows must be an
    // array, as the handlers go through them one by one.
    if (handler && Array.isArray(message.data)) this[handler](client, message);
    else if (message.success === true) this.handleSubscriptionStatus(client, message);
  }

  handleAuthenticationMessage(client: StreamClient, message: Dict) {
    // "authenticated" is the subject under which the waiting login is answered, whether it
    // succeeds or fails.
    if (message.success === true) this.answerRequest(client, 'authenticated');
    else this.failRequest(client, 'authenticated', new AuthenticationError(this.json(message)));
  }

  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    this.answerRequest(client, this.safeString(message, 'subscribe'));
  }

  /**
   * Tells whether the frame goes on. An error concerns the topic that its text names, else those of its request that
   * do not run yet; without a request everybody.
   */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const text = this.safeText(message, 'error');
    if (text === undefined) return true;
    const asked = this.safeList(message.request, 'args', []);
    // A topic counts as named only if a whole word of the text equals one of the arguments, such
    // as "trade:XBTUSD".
    const named = text.split(' ').find((word) => asked.includes(word));
    const waiting = client.topics.unanswered().map(({ topic }) => topic.name);
    // If a request asks for A, which runs, and B, which waits, an error that names neither fails B
    // alone. Testing only the arguments would break the healthy stream A.
    const isNew = ({ name }: HeldTopic) => asked.includes(name) && waiting.includes(name);
    const subject = asked.length > 0 ? (named ?? isNew) : undefined;
    // The topic is running after all, so this counts as an answer and not as a failure.
    if (text.includes('already subscribed')) this.answerAlreadySubscribed(client, subject);
    else
      this.failRequest(
        client,
        subject,
        this.matchedError(text, { broad: text }, ExchangeError, this.exceptions.ws),
      );
    return false;
  }

  handleOrderBook(client: StreamClient, { table, action, filter, data }: Dict) {
    const stream = `orderbook/${table}` as const;
    const isPartial = action === 'partial';
    // Without the filter there is no telling which market an empty "partial" belongs to.
    if (isPartial && !filter?.symbol) return;
    // The market of a "partial" comes from its filter, so one without rows still replaces the book
    // with an empty one. Grouping would find no market in it and leave old levels standing. Other
    // frames may mix markets and are split by their rows.
    const rowsByMarket = isPartial ? { [filter.symbol]: this.recordsOf(data) } : this.groupBy(data, 'symbol');
    for (const [marketId, rows] of Object.entries(rowsByMarket)) {
      const symbol = this.safeSymbol(marketId);
      const last = rows.at(-1);
      // Each such row is a whole book, so only the last of the frame counts, and it replaces the
      // book whatever the action says.
      if (last?.bids) this.replaceBook(client, stream, symbol, this.parseWholeBook(last, symbol));
      else
        this[isPartial ? 'replaceBook' : 'updateBook'](
          client,
          stream,
          symbol,
          this.parseBookRows(rows, symbol, action),
        );
    }
  }

  /** A level is known by its id; a row without a price leaves it where it is. */
  private parseBookRows(rows: Dict[], symbol: string, action: string): BookSnapshot {
    const bids: unknown[][] = [];
    const asks: unknown[][] = [];
    for (const raw of rows) {
      // A deletion is expressed as a size of 0. Its row need not bring a size, so none is read.
      const size =
        action === 'delete' ? 0 : this.convertFromRawQuantity(symbol, this.safeString(raw, 'size', '0'));
      // The id goes third, where the kind "indexed" expects it. Any side but "Buy" goes to the
      // asks.
      (raw.side === 'Buy' ? bids : asks).push([raw.price, size, this.safeString(raw, 'id')]);
    }
    // The last row's time stands for the whole frame; without rows there is none.
    return { kind: 'indexed', bids, asks, timestamp: this.parse8601(rows.at(-1)?.timestamp) };
  }

  /** A row that has sides of its own is no level, but all of the book. */
  private parseWholeBook(raw: Dict, symbol: string): BookSnapshot {
    // Levels come as pairs of price and raw size. They carry no ids, so the book is not marked
    // "indexed".
    const levelsOf = (side: string) =>
      this.safeList(raw, side, []).map((level) => [
        level[0],
        this.convertFromRawQuantity(symbol, this.safeString(level, 1)),
      ]);
    return { bids: levelsOf('bids'), asks: levelsOf('asks'), timestamp: this.parse8601(raw.timestamp) };
  }

  handleTicker(client: StreamClient, { data }: Dict) {
    // A row that brings only a new price is laid over the last full row of that market, so the
    // other fields of the ticker survive.
    const rows = this.completedRows(data, 'symbol', (id) => this.tickers[this.safeSymbol(id)]?.info);
    this.keepLatest(
      client,
      'ticker',
      rows.map((raw) => this.parseTicker(raw)),
    );
  }

  handleTrades(client: StreamClient, { data }: Dict) {
    // Each row is a trade of its own and is not completed from an earlier one.
    this.keepRecords(client, 'trades', this.parseTrades(data));
  }

  /** The exchange stamps a candle with its close. */
  handleOHLCV(client: StreamClient, { table, data }: Dict) {
    const timeframe = this.findTimeframe(table.replace('tradeBin', ''))!;
    // `parseTimeframe` counts in seconds, candles in milliseconds.
    const durationMs = this.parseTimeframe(timeframe) * 1000;
    for (const [marketId, rows] of Object.entries(this.groupBy(data, 'symbol'))) {
      // For 5m the duration is 300,000 ms, so a candle stamped 600,000 is kept as opening at
      // 300,000. A missing time is passed on as it is.
      const candles = rows
        .map((raw) => this.parseOHLCV(raw))
        .map(([time, ...values]): OHLCV => [time && time - durationMs, ...values]);
      this.keepCandles(client, 'ohlcv', this.safeSymbol(marketId), timeframe, candles);
    }
  }

  handleLiquidation(client: StreamClient, { data }: Dict) {
    // Rows are parsed as they come, with nothing added from those held.
    this.keepRecords(
      client,
      'liquidations',
      this.recordsOf(data).map((raw) => this.parseLiquidation(raw)),
    );
  }

  /** The balance keeps the rows of all its currencies in `info`. */
  handleBalance(client: StreamClient, { action, data }: Dict) {
    // A "partial" starts afresh, so currencies that are gone do not linger. Otherwise the held
    // rows go first and the new ones after them, since in `completedRows` the later row wins.
    const held = action === 'partial' ? [] : this.safeRecords(this.balance, 'info');
    const rows = this.completedRows([...held, ...data], 'currency');
    // Complete even after a small change, because the held rows were merged in and all currencies
    // are there.
    this.keepBalance(client, 'balance', this.parseBalance(rows), { isComplete: true });
  }

  /** A market has one position, long or short. */
  handlePositions(client: StreamClient, { action, data }: Dict) {
    const isComplete = action === 'partial';
    // Compares the exchange's own market id in the raw row, not the unified symbol of the
    // position.
    const heldOf = (id: string): Position | undefined =>
      this.positions?.findLast(({ info }: Position) => info?.symbol === id);
    // A "partial" ignores what is held, or fields of an outdated position would leak into the new
    // one.
    const positions = this.completedRows(data, 'symbol', (id) => (isComplete ? undefined : heldOf(id)?.info))
      .map((raw) => this.parsePosition(raw))
      .filter(({ side }) => side !== undefined)
      .map((position) => {
        const { currentQty, symbol } = position.info;
        // The sign of the quantity gives the side: -100 is short. If a held short goes to 0, there
        // is no sign and `contracts` is 0, so the side is taken from the held position and the
        // closing is reported as "short". The parsed side is the last resort.
        const [side] = this.positionSideAndSize(this.numberToString(currentQty));
        // A closed position has no sign, and would pass for a long one.
        return {
          ...position,
          side: side ?? (position.contracts === 0 ? heldOf(symbol)?.side : undefined) ?? position.side,
        };
      });
    this.keepPositions(client, 'positions', positions, { isComplete, isOneWay: true });
  }

  handleOrders(client: StreamClient, { data }: Dict) {
    // A change may bring just the id and a new status; price, amount and the rest then come from
    // the held order. An order not held is parsed from its row alone.
    const rows = this.completedRows(data, 'orderID', (id) => this.heldOrder(id)?.info);
    this.keepRecords(
      client,
      'orders',
      rows.map((raw) => this.parseOrder(raw)),
    );
  }

  /** Each step in the life of an order is an execution, and so is a payment of funding. */
  handleMyTrades(client: StreamClient, { data }: Dict) {
    // Only actual fills pass. Without this test a new or canceled order would show up as a trade.
    const fills = this.recordsOf(data).filter(({ execType }) => execType === 'Trade');
    this.keepRecords(client, 'myTrades', this.parseTrades(fills));
  }

  /** One row for each value of the key: what the rows bring, laid over what was known. */
  private completedRows(data: unknown[], key: string, heldOf?: (id: string) => Dict | undefined): Dict[] {
    const rows = new Map<unknown, Dict>();
    for (const raw of this.recordsOf(data)) {
      const id = this.safeText(raw, key);
      // An earlier row of the same frame goes before the held one, as it has already been merged
      // with it. Two changes of one order in a frame thus add up.
      const known = id === undefined ? undefined : (rows.get(id) ?? heldOf?.(id));
      // The merged row is a new object, so held rows are not altered. A field sent as null still
      // replaces the known value. A row without an id is stored under itself and merges with no
      // other.
      rows.set(id ?? raw, { ...known, ...raw });
    }
    // In the order in which the ids first appeared, even if a later row changed one of them.
    return [...rows.values()];
  }
}
