/*
 * Streams tickers, trades, books, candles and the user's account over a single connection, for
 * three market families that differ in channel names and in how numbers are written. Public watch
 * methods derive the channel from the market's family. Private ones go through accountOf, which
 * picks the account to subscribe to and the family under which records are filed, and then log in
 * before subscribing. handleMessage recognises a frame by its keys and passes it to a handler,
 * which accepts the scaled and the plain spelling of the fields. Orders, fills and balances are
 * stored under keys such as `orders/perpetual`, so the watch and handle methods must build these
 * keys alike.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, BadRequest } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Strings, Ticker, Trade } from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { phemex as phemexRest } from '../exchanges/phemex/index.ts';
import { plainSettles } from '../exchanges/phemex/options.ts';

/** Spot markets, swaps settled in USDT or USDC ("perpetual") and the other swaps each have their own channels. */
const families = {
  spot: { tickers: 'spot_market24h', account: 'wo', suffix: '' },
  swap: { tickers: 'market24h', account: 'aop', suffix: '' },
  perpetual: { tickers: 'perp_market24h_pack_p', account: 'aop_p', suffix: '_p' },
};

/**
 * These names also form part of the storage keys, as in `balance/spot`, so renaming one changes
 * where records are filed.
 */
type Family = keyof typeof families;

/**
 * The test for a swap comes first, so every other market counts as spot whatever its settle
 * currency. A swap settled in USDT gives 'perpetual', one settled in BTC gives 'swap'.
 */
function familyOf({ swap, settle }: Market): Family {
  if (!swap) return 'spot';
  return plainSettles.has(settle) ? 'perpetual' : 'swap';
}

/**
 * Added to the present time to get the expiry of a login, unless the option `expires` sets another
 * span.
 */
const LOGIN_VALID_SECONDS = 120;
/**
 * Serves where a currency brings no scale of its own, both for balances and for spot markets that
 * are not in the list.
 */
const USUAL_VALUE_SCALE = 8;

/** All pairs have these scales, but for the values of some coins. */
const scalesOfSpot = { spot: true, priceScale: 8, ratioScale: 8, valueScale: USUAL_VALUE_SCALE };

/** Phemex streams everything over one connection. A frame is known by the keys that it has. */
export class phemex extends phemexRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchMyTrades watchOHLCV watchOrderBook watchOrders watchTicker watchTickers
          watchTrades`),
        ...lacks('watchOHLCVForSymbols watchOrderBookForSymbols watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://ws.phemex.com' }, test: { ws: 'wss://testnet-api.phemex.com/ws' } },
      options: { tradesLimit: 1000, OHLCVLimit: 1000 },
      streaming: { keepAlive: 9000 },
    });
  }

  /** A channel brings the tickers of its whole family. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('ticker', symbols, (feeds) => {
      // Feeds of the same family get the same name here, so symbols of one family share a channel
      // while mixed symbols need several.
      const topics = feeds.map((feed) => ({ ...feed, name: families[familyOf(feed.market)].tickers }));
      return this.subscribeTopics(
        this.urls.api.ws,
        topics,
        ([topic], id) => this.subscribeMessage(id, topic!.name, [], params),
        { perMessage: 1 },
      );
    });
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchMarket(feed!, 'trade', params),
    );
  }

  /** The exchange decides the depth; `limit` cuts what the caller gets. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => this.watchMarket(feed!, 'orderbook', params);
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // The channel wants the length of a candle in seconds, so `1m` is sent as 60. An unknown
    // timeframe is refused here, before anything is sent.
    const seconds = this.safeInteger(this.timeframes, timeframe);
    if (seconds === undefined) {
      throw new BadRequest(`${this.id} watchOHLCV() does not support the timeframe ${timeframe}`);
    }
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.watchMarket(feed!, 'kline', params, seconds),
    );
  }

  private watchMarket(feed: MarketFeed, stem: string, params: Dict, ...details: number[]) {
    const channel = stem + families[familyOf(feed.market)].suffix;
    // A perpetual with the id X and one-minute candles gives the topic name `kline_p X 60`, which
    // keeps timeframes of one market apart. The message itself carries the parts separately: the
    // method `kline_p.subscribe` with the parameters X and 60.
    const values = [feed.market.id, ...details];
    const topic = { ...feed, name: [channel, ...values].join(' ') };
    return this.subscribeTopics(this.urls.api.ws, [topic], (_added, id) =>
      this.subscribeMessage(id, channel, values, params),
    );
  }

  private subscribeMessage(id: string | number, channel: string, values: unknown[], params: Dict) {
    // The caller's parameters are merged last, so they can add to the message or override its
    // fields, even `params` and `id`.
    return this.deepExtend({ method: `${channel}.subscribe`, id, params: values }, params);
  }

  /** Without a symbol, the parameters `type` and `settle` ("USDT" or "USDC") choose the account. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // `kind` tells where the records are filed and `subscribe` which account is asked. The two can
    // differ for a swap, so the storage key must be built from `kind`.
    const { kind, subscribe } = await this.accountOf('watchOrders', symbol, params);
    return this.watchRecords<Order>(`orders/${kind}`, symbol, since, limit, subscribe);
  }

  /** Without a symbol, the parameters `type` and `settle` ("USDT" or "USDC") choose the account. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { kind, subscribe } = await this.accountOf('watchMyTrades', symbol, params);
    return this.watchRecords<Trade>(`myTrades/${kind}`, symbol, since, limit, subscribe);
  }

  /** The parameters `type` and `settle` ("USDT" or "USDC") choose the account. */
  override async watchBalance(params: Dict = {}) {
    // No market is involved here, so `kind` is the very account that is subscribed to, and
    // handleBalance files under the same name.
    const { kind, subscribe } = await this.accountOf('watchBalance', undefined, params);
    return this.watchKeptBalance(`balance/${kind}`, subscribe);
  }

  /** The parameters may choose the other channel for a swap; its records are filed under its own family anyway. */
  private async accountOf(methodName: string, symbol: Str, params: Dict) {
    // The markets must be loaded before the symbol is looked up, as the market decides both the
    // account and the family.
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // `settle` is taken out because it only serves the choice of the account; whatever stays in
    // `rest` is merged into the message that is sent.
    const [type, { settle, ...rest }] = this.handleMarketTypeAndParams(methodName, market, params);
    // Any one of the three signs is enough, and they outrank the type: `settle` of USDT selects
    // the perpetual account even when the type says swap.
    const isPerpetual = plainSettles.has(settle) || plainSettles.has(market?.settle) || type === 'perpetual';
    // Any type other than spot that has no sign of a perpetual falls to the account of the other
    // swaps.
    const asked = isPerpetual ? 'perpetual' : type === 'spot' ? 'spot' : 'swap';
    // The spot account never tells of a swap, nor the others of a spot market.
    if (market && market.spot !== (asked === 'spot'))
      this.marketSymbols([market.symbol], market.spot ? 'swap' : 'spot');
    return {
      kind: market ? familyOf(market) : asked,
      subscribe: (feeds: Feed[]) => this.subscribePrivate(asked, feeds, rest),
    };
  }

  /** One subscription brings an account's orders, trades and balances. Its id is the time in seconds. */
  async subscribePrivate(kind: Family, feeds: Feed[], params: Dict) {
    await this.authenticate();
    const name = families[kind].account;
    // The time is read once, after the login, and used both as the message's id and as `sentAt` on
    // the topics. handleErrorMessage finds the refused topics by comparing the two, so a second
    // reading of the clock could break the match.
    const sentAt = this.seconds();
    const topics = feeds.map((feed) => ({ ...feed, name, sentAt }));
    return this.subscribeTopics(this.urls.api.ws, topics, () =>
      this.subscribeMessage(sentAt, name, [], params),
    );
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws, (id) => {
      // At second 1000 with the usual span the login expires at 1120. The same number is signed
      // and sent, since the signature covers the key followed by the expiry and would not fit any
      // other value.
      const expiry = this.seconds() + this.safeInteger(this.options, 'expires', LOGIN_VALID_SECONDS);
      const signature = this.hmac(`${this.apiKey}${expiry}`, this.secret!, this.sha256);
      return { method: 'user.auth', params: ['API', this.apiKey, signature, expiry], id, ...params };
    });
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // This has to precede the test for errors: a refused login also carries `error`, but must fail
    // the pending login rather than a subscription.
    if (client.requests.has(String(message.id))) return this.handleAuthenticate(client, message);
    if (message.error) return this.handleErrorMessage(client, message);
    // The first two kinds of ticker are known by a key of the frame, the perpetual pack by its
    // method, as its rows stand under the general key `data`.
    if (message.market24h || message.spot_market24h || message.method?.includes(families.perpetual.tickers)) {
      return this.handleTicker(client, message);
    }
    if (message.trades || message.trades_p) return this.handleTrades(client, message);
    if (message.kline || message.kline_p) return this.handleOHLCV(client, message);
    if (message.book || message.orderbook_p) return this.handleOrderBook(client, message);
    // From here on nothing returns early, because one account frame may hold orders and balances
    // together. Orders found only under `orders_p` are passed on as plain.
    const orders = message.orders ?? message.orders_p;
    if (orders) this.handleOrders(client, orders, !message.orders);
    if (message.accounts_p) this.handleBalance('perpetual', client, message.accounts_p);
    if (message.accounts) this.handleBalance('swap', client, message.accounts);
    if (message.wallets) this.handleBalance('spot', client, message.wallets);
  }

  handleAuthenticate(client: StreamClient, reply: Dict) {
    // The login counts as done only if there is no error and the status is 'success'. Any other
    // reply fails it, so that whoever awaits it gets an AuthenticationError.
    if (!reply.error && this.safeString(reply.result, 'status') === 'success') {
      this.answerRequest(client, 'authenticated', reply);
    } else {
      this.failRequest(client, 'authenticated', new AuthenticationError(`${this.id} ${this.json(reply)}`));
    }
  }

  /** An error goes to the subscription that it names; without one, to everybody. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    const error = this.matchedError(`${this.id} ${this.json(message)}`, {
      exact: this.safeString(message.error, 'code'),
      broad: this.safeString2(message.error, 'message', 'msg'),
    });
    const id = this.safeInteger(message, 'id');
    // Account subscriptions are looked for first, by the time that served as their id. Only if
    // none matches is the id tried as that of an ordinary request, and if that finds nothing
    // either, the error is thrown.
    const isOfAccount = id !== undefined && this.failRequest(client, ({ sentAt }) => sentAt === id, error);
    if (!isOfAccount && !this.failRequest(client, id, error)) throw error;
  }

  handleTicker(client: StreamClient, message: Dict) {
    const timestamp = this.timeOf(message, 'timestamp');
    const time = { timestamp, datetime: this.iso8601(timestamp) };
    // Rows of the perpetual pack hold no time, so the frame's time is put on every ticker. It also
    // replaces a time that the parser took from the ticker itself.
    const tickers = this.tickersIn(message).map((ticker) => Object.assign(ticker, time));
    this.keepLatest(client, 'ticker', tickers);
  }

  private tickersIn({ market24h, spot_market24h, data }: Dict): Ticker[] {
    if (market24h) return [this.parseSwapTicker(market24h)];
    if (spot_market24h) return [this.parseTicker(spot_market24h)];
    return this.parseEach(data, (row) => this.parsePerpetualTicker(row));
  }

  parseSwapTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Prices and values have different scales that depend on the market, so the market must be
    // settled before any field is read. The volume is taken as it stands, the turnover as a scaled
    // value.
    const scaled = this.scaledFields(raw, own);
    const ticker = {
      ...this.movement(scaled.price('open'), scaled.price('close')),
      timestamp: this.timeOf(raw, 'timestamp'),
      high: scaled.price('high'),
      low: scaled.price('low'),
      markPrice: scaled.price('markPrice'),
      indexPrice: scaled.price('indexPrice'),
      ...this.volumesOf(this.safeString(raw, 'volume'), scaled.value('turnover'), own),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /** All figures of such a row are plain. */
  parsePerpetualTicker(row: unknown[], market?: Market): Ticker {
    // A row is a bare array: the position alone tells what a figure means, beginning with the
    // symbol at 0 and the open at 1.
    const at = (index: number) => this.safeString(row, index);
    const ticker = {
      ...this.movement(at(1), at(4)),
      high: at(2),
      low: at(3),
      baseVolume: at(5),
      quoteVolume: at(6),
      info: row,
    };
    return this.safeTicker(ticker, this.safeMarket(at(0), market));
  }

  private movement(givenOpen: Str, close: Str) {
    // An open of zero is dropped, so that it never becomes a divisor. With an open of 100 and a
    // close of 110, the change is 10, the average 105 and the percentage 10.
    const open = this.omitZero(givenOpen);
    return {
      open,
      close,
      change: Precise.stringSub(close, open),
      average: Precise.stringDiv(Precise.stringAdd(close, open), '2'),
      percentage: Precise.stringMul(Precise.stringSub(Precise.stringDiv(close, open), '1'), '100'),
    };
  }

  handleTrades(client: StreamClient, message: Dict) {
    const market = this.safeMarket(message.symbol);
    this.keepRecords(client, 'trades', this.parseTrades(message.trades ?? message.trades_p, market));
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    const market = this.safeMarket(message.symbol);
    const rows = message.kline ?? message.kline_p;
    // The second element of a row is the candle's length, which is turned back into the timeframe
    // that watchOHLCV files under. The first row speaks for the whole frame.
    const timeframe = this.findTimeframe(this.safeString(rows[0], 1));
    this.keepCandles(client, 'ohlcv', market.symbol, timeframe, this.parseOHLCVs(rows, market));
  }

  /** Updates apply as they come. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const market = this.safeMarket(message.symbol);
    const sides = message.book ?? message.orderbook_p;
    // A side that is missing from the frame gives undefined, not an empty list, so it stays
    // distinct from a side that was sent empty.
    const levelsOf = (side: string) =>
      this.safeList(sides, side)?.map((level) => this.customParseBidAsk(level, 0, 1, market));
    const update = {
      bids: levelsOf('bids'),
      asks: levelsOf('asks'),
      nonce: this.safeInteger(message, 'sequence'),
      timestamp: this.timeOf(message, 'timestamp'),
    };
    // A snapshot replaces the whole book; a frame of any other type is applied to the book that is
    // kept. A depth of 0 is passed on as undefined, that is, as no depth at all.
    if (message.type === 'snapshot') {
      const depth = this.safeInteger(message, 'depth') || undefined;
      this.replaceBook(client, 'orderbook', market.symbol, { ...update, depth });
    } else {
      this.updateBook(client, 'orderbook', market.symbol, update);
    }
  }

  /** The spot account lists its orders and fills apart. An entry of a swap account is an order, and may be a fill too. */
  handleOrders(client: StreamClient, orders: Dict | Dict[], isPlain = false) {
    // The form decides how entries are read: an array comes from a swap account, an object with
    // the lists `open`, `closed` and `fills` from the spot account.
    if (Array.isArray(orders)) {
      const entries = this.recordsOf(orders);
      this.handleMyTrades(
        client,
        entries.filter((raw) => this.isFill(raw)),
        isPlain,
      );
      return this.keepByFamily(client, 'orders', entries, isPlain, (raw, market) =>
        this.parseWSSwapOrder(raw, market),
      );
    }
    this.handleMyTrades(client, this.safeRecords(orders, 'fills'), isPlain);
    const entries = ['open', 'closed'].flatMap((list) => this.safeRecords(orders, list));
    this.keepByFamily(client, 'orders', entries, isPlain, (raw, market) => this.parseOrder(raw, market));
  }

  private isFill(raw: Dict): boolean {
    // An entry with an action other than Cancel and an executed quantity of 3 is a fill. With a
    // quantity of 0, or none, it is just an order.
    const executed = this.safeNumber2(raw, 'execQtyRq', 'execQty') ?? 0;
    return this.valueIsDefined(raw.action) && raw.action !== 'Cancel' && executed > 0;
  }

  /** In the stream, a swap with plain numbers may name its amount as the other swaps do. */
  handleMyTrades(client: StreamClient, fills: Dict[], isPlain = false) {
    // `execQtyRq` is set before the spread, so a value in the entry itself wins over the one
    // borrowed from `execQty`. The symbol is blanked so that the market found by marketOfEntry
    // decides, and `info` restores the untouched entry.
    this.keepByFamily(client, 'myTrades', fills, isPlain, (raw, market) => ({
      ...this.parseTrade({ execQtyRq: raw.execQty, ...raw, symbol: undefined }, market),
      info: raw,
    }));
  }

  private keepByFamily(
    client: StreamClient,
    kind: 'orders' | 'myTrades',
    entries: Dict[],
    isPlain: boolean,
    parse: (raw: Dict, market: Market) => Order | Trade,
  ) {
    // One account can report on markets of different families, so the entries are sorted by the
    // family of their own market, not by the account. Entries without a symbol yield no market and
    // are left out.
    for (const family of Object.keys(families)) {
      const own = entries.flatMap((raw) => {
        const market = this.marketOfEntry(raw, isPlain);
        return market && familyOf(market) === family ? parse(raw, market) : [];
      });
      this.keepRecords(client, `${kind}/${family}`, own);
    }
  }

  /** Of a market that is newer than the list, we know what its whole family has in common. */
  private marketOfEntry(raw: Dict, isPlain: boolean): Market | undefined {
    const id = this.safeText(raw, 'symbol');
    if (id === undefined) return undefined;
    // If several markets share the id, the first one is taken.
    const known = this.safeList(this.markets_by_id, id)?.[0];
    if (known) return known;
    const named = { id, symbol: id };
    // With scaled numbers, an unlisted id such as sABCUSDT is taken for a spot market. Its value
    // scale is that of the base currency if known, else 8.
    if (!isPlain && id.startsWith('s')) {
      const { valueScale } = this.safeCurrency(this.safeString(raw, 'baseCurrency'));
      return this.safeMarketStructure({ ...named, ...scalesOfSpot, ...(valueScale && { valueScale }) });
    }
    const settle = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    // The settle currency matters because familyOf reads it: a plain entry without a currency is
    // given USDT and so lands in the perpetual family.
    const terms = isPlain ? { settle: settle ?? 'USDT', contractSize: 1 } : { settle };
    return this.safeMarketStructure({ ...named, swap: true, contract: true, ...terms });
  }

  parseWSSwapOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Each price and cost is read from its plain field first and from the scaled one only if that
    // is missing, so one parser serves both swap families.
    const scaled = this.scaledFields(raw, own);
    const timeInForce = this.parseTimeInForce(this.safeString(raw, 'timeInForce'));
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderID'),
        clientOrderId: this.safeText(raw, 'clOrdID'),
        timestamp: this.timeOf(raw, 'actionTimeNs'),
        lastTradeTimestamp: this.timeOf(raw, 'transactTimeNs') || undefined,
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString(raw, 'ordType')),
        side: this.safeStringLower(raw, 'side'),
        status: this.parseOrderStatus(this.safeString(raw, 'ordStatus')),
        timeInForce,
        price: this.safeText(raw, 'priceRp') ?? scaled.price('priceEp'),
        triggerPrice: this.swapTriggerPrice(raw, own),
        amount: this.safeString(raw, 'orderQty'),
        filled: this.safeString(raw, 'cumQty'),
        remaining: this.safeString(raw, 'leavesQty'),
        cost: this.safeText(raw, 'cumValueRv') ?? scaled.value('cumValueEv'),
        info: raw,
      },
      own,
    );
  }

  handleBalance(kind: Family, client: StreamClient, entries: Dict[]) {
    const balance = { info: entries };
    for (const raw of this.recordsOf(entries)) {
      const currency = this.safeCurrency(this.safeString(raw, 'currency'));
      // The scale belongs to the currency, so it is looked up anew for each entry before any
      // scaled amount is read.
      const scale = this.safeInteger(currency, 'valueScale', USUAL_VALUE_SCALE);
      const plain = (key: string) => this.safeText(raw, key);
      const scaled = (key: string) => this.fromEn(this.safeText(raw, key), scale);
      const withdrawing = scaled('lockedWithdrawEv') ?? plain('lockedWithdrawRv');
      // A reported total of used funds wins, plain before scaled. Failing both, the used amount is
      // the sum of what trading and withdrawals lock: 2 and 1 give 3.
      this.addBalanceEntry(balance, currency.code, {
        used:
          plain('totalUsedBalanceRv') ??
          scaled('totalUsedBalanceEv') ??
          Precise.stringAdd(scaled('lockedTradingBalanceEv'), withdrawing),
        total: plain('accountBalanceRv') ?? scaled('accountBalanceEv') ?? scaled('balanceEv'),
      });
    }
    this.keepBalance(client, `balance/${kind}`, balance);
  }
}
