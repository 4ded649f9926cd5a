import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, BadRequest, ExchangeError, NotSupported } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Strings, Trade } from '../base/records.ts';
import type { Deferred } from '../base/ws/deferred.ts';
import type { MarketFeed } from '../base/ws/feeds.ts';
import { urlApart } from '../base/ws/readableUrl.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { whitebit as whitebitRest } from '../exchanges/whitebit/index.ts';
import {
  joinMarketSet,
  keepCandleRows,
  keepPushedTrades,
  subscribeApart,
  subscribeByMethod,
  watchTickersOfSet,
} from '../protocols/streams/methodCalls.ts';

const handlers = {
  market_update: 'handleTicker',
  trades_update: 'handleTrades',
  depth_update: 'handleOrderBook',
  candles_update: 'handleOHLCV',
  ordersPending_update: 'handleOrder',
  ordersExecuted_update: 'handleOrder',
  balanceSpot_update: 'handleBalance',
  balanceMargin_update: 'handleBalance',
  deals_update: 'handleMyTrades',
} as const;

/** In seconds. */
const timeframes = {
  '1m': '60',
  '5m': '300',
  '15m': '900',
  '30m': '1800',
  '1h': '3600',
  '4h': '14400',
  '8h': '28800',
  '1d': '86400',
  '1w': '604800',
};

const orderTypes = {
  '1': 'limit',
  '2': 'market',
  '202': 'market',
  '3': 'limit',
  '4': 'market',
  '5': 'limit',
  '6': 'market',
  '7': 'limit',
  '8': 'market',
  '9': 'limit',
  '10': 'market',
};

const sides = { '1': 'sell', '2': 'buy' };
const tradeRoles = { '1': 'maker', '2': 'taker' };

/** An order was placed or has changed; any other event is its end. */
const eventsOfOpenOrders = new Set<Int>([1, 2]);

/** By the message that subscribes it, how each balance may be asked for. */
const accountNames = {
  balanceSpot_subscribe: /^(spot|trade)$/i,
  balanceMargin_subscribe: /margin|collateral|swap|future|contract|linear|inverse|option/i,
};

const TICKERS = 'market_subscribe';
const CANDLES = 'candles_subscribe';
/** With the trades of more markets in one message, the exchange drops the connection. */
const MOST_TRADED_MARKETS = 100;
const USUAL_DEPTH = 10;
const depths = [1, 5, 10, 20, 30, 50, 100];

/**
 * WhiteBit streams everything over one connection, except candles and the trades of many markets: there, each
 * subscription ends the one before it. The private streams log in with a token from the REST side.
 */
export class whitebit extends whitebitRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws watchBalance watchMyTrades watchOHLCV watchOrderBook watchOrders watchTicker watchTickers
          watchTrades`),
        ...lacks('watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://wss.whitebit.com/ws' } },
      // The exchange takes 12,000 messages in ten seconds on a connection, pings among them.
      streaming: { window: { maxWeight: 11_000, windowSize: 10_000 } },
      options: { timeframes, watchOrderBook: { priceInterval: 0 } },
      exceptions: { ws: { exact: errorTable({ BadRequest: '1 2 4', AuthenticationError: '6' }) } },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, (feeds) =>
      this.watchMultipleSubscription(feeds, TICKERS, params),
    );
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    return watchTickersOfSet(this, 'ticker', symbols, { method: TICKERS }, params);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.watchMultipleSubscription(feeds, 'trades_subscribe', params, false, this.urlOfTrades(feeds[0]!)),
    );
  }

  /** The connection that has the market, or else the first with room for it: a subscription ends the one before it. */
  private urlOfTrades({ hash }: MarketFeed): string {
    const running = Object.values(this.clients).find(({ topics }) => topics.feeds.has(hash));
    if (running) return running.url;
    const usual: string = this.urls.api.ws;
    const countOn = (url: string) =>
      this.clients[url]?.topics.all.filter(({ stream }) => stream === 'trades').length ?? 0;
    let url = usual;
    for (let place = 2; countOn(url) >= MOST_TRADED_MARKETS; place++)
      url = urlApart(usual, `trades/${place}`);
    return url;
  }

  /** `limit` tells the exchange how deep to send, the parameter `priceInterval` by what step to group the prices. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const { priceInterval, ...rest } = params;
    const interval = this.numberToString(priceInterval ?? this.options.watchOrderBook?.priceInterval ?? '0');
    return this.watchBooks('orderbook', symbol, limit, ([feed]) => {
      // Levels that fall below the ordered depth are not removed by any update.
      const depth = this.findNearestCeiling(depths, limit ?? USUAL_DEPTH);
      // The last value keeps the books of the other markets running.
      const values = [feed!.market.id, depth, interval, true];
      return subscribeByMethod(this, [{ ...feed!, depth }], 'depth_subscribe', values, rest);
    });
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const seconds = this.safeInteger(this.options.timeframes, timeframe);
    if (seconds === undefined) {
      throw new BadRequest(`${this.id} watchOHLCV() does not support the timeframe ${timeframe}`);
    }
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      subscribeApart(this, feed!, CANDLES, [feed!.market.id, seconds], params),
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('watchMyTrades', symbol, 'symbol');
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, async (feeds) => {
      await this.authenticate();
      return this.watchMultipleSubscription(feeds as MarketFeed[], 'deals_subscribe', params, true);
    });
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('watchOrders', symbol, 'symbol');
    return this.watchRecords<Order>('orders', symbol, since, limit, async (feeds) => {
      await this.authenticate();
      return this.watchMultipleSubscription(feeds as MarketFeed[], 'ordersPending_subscribe', params);
    });
  }

  /** Of the trade account or, where `type` names contracts or margin, of the collateral account. */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, rest] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    const method = type === 'spot' ? 'balanceSpot_subscribe' : 'balanceMargin_subscribe';
    const other = [type, rest.account].find((name) => name && !accountNames[method].test(name));
    if (other) throw new NotSupported(`${this.id} watchBalance() does not support the account ${other}`);
    await this.authenticate();
    return this.watchKeptBalance(balanceStreamOf(method), (feeds) =>
      subscribeByMethod(this, feeds, method, Object.keys(this.currencies), rest),
    );
  }

  /** The parameters travel only with the message that opens the connection. */
  watchMultipleSubscription(
    feeds: MarketFeed[],
    method: string,
    params: Dict,
    isNested = false,
    url: string = this.urls.api.ws,
  ): Deferred {
    return joinMarketSet(this, feeds, { method, isNested, url }, url in this.clients ? {} : params);
  }

  authenticate() {
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws, async (id) => {
      const token = this.safeText(await this.v4PrivatePostProfileWebsocketToken(), 'websocket_token');
      if (!token) throw new AuthenticationError(`${this.id} got no token for its private streams`);
      return { id, method: 'authorize', params: [this.keepSecret(token), 'public'] };
    });
  }

  override streamRequestId() {
    return this.nextNonce();
  }

  override ping() {
    return { id: 0, method: 'ping', params: [] };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (message.error) return this.handleErrorMessage(client, message);
    if (this.valueIsDefined(message.id)) return this.handleSubscriptionStatus(client, message);
    const handler = handlers[message.method as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** An error goes to the request that it names; without one, or where it ends the login, to everybody. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    const id = this.safeString(message, 'id');
    const text = `${this.id} ${this.json(message)}`;
    const code = this.safeString(message.error, 'code') ?? this.safeString(message, 'code');
    const error =
      client.requests.get(id!) === 'authenticated'
        ? new AuthenticationError(text)
        : this.matchedError(text, { exact: code }, ExchangeError, this.exceptions.ws);
    if (!this.failRequest(client, id, error) && error instanceof AuthenticationError) throw error;
  }

  /** The yes to the login or to a subscription. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    this.answerRequest(client, message.id);
  }

  handleTicker(client: StreamClient, message: Dict) {
    const [marketId, raw] = message.params;
    this.keepLatest(client, 'ticker', [this.parseTicker(raw ?? {}, this.safeMarket(marketId))]);
  }

  /** Each subscription brings the latest trades of all its markets again. */
  handleTrades(client: StreamClient, message: Dict) {
    const [marketId, trades] = message.params;
    const kept: Trade[] = this.trades[this.safeSymbol(marketId)] ?? [];
    const keptIds = new Set(kept.map(({ id }) => id));
    const isNew = (raw: Dict) => {
      const id = this.safeText(raw, 'id');
      if (id === undefined || kept.length === 0) return true;
      // What is older than all that is kept has been dropped there.
      return !keptIds.has(id) && kept.some((trade) => !Precise.stringLt(id, trade.id));
    };
    keepPushedTrades(this, client, [marketId, this.itemsOf(trades).filter(isNew)]);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    keepCandleRows(this, client, CANDLES, message.params);
  }

  /** A whole book may be newer than where the next change begins. One that begins later shows that another was lost. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const [isWhole, raw, marketId] = message.params;
    const previous = this.safeInteger(raw, 'past_update_id');
    this[isWhole === true ? 'replaceBook' : 'updateBook'](client, 'orderbook', this.safeSymbol(marketId), {
      bids: raw.bids,
      asks: raw.asks,
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      last: this.safeInteger(raw, 'update_id'),
      follows: (nonce) => (previous !== undefined && previous > nonce ? 'gap' : 'next'),
    });
  }

  handleMyTrades(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'myTrades', [this.parseWsTrade(message.params)]);
  }

  override parseWsTrade(row: unknown[], market?: Market): Trade {
    const own = this.safeMarket(this.safeString(row, 2), market);
    const fee = this.safeText(row, 6);
    return this.safeTrade(
      {
        id: this.safeString(row, 0),
        timestamp: this.safeTimestamp(row, 1),
        symbol: own.symbol,
        order: this.safeString(row, 3),
        side: this.safeString(sides, this.safeString(row, 8, '')),
        takerOrMaker: this.safeString(tradeRoles, this.safeString(row, 9, '')),
        price: this.safeString(row, 4),
        amount: this.safeString(row, 5),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeText(row, 10)) ?? own.quote },
        info: row,
      },
      own,
    );
  }

  handleOrder(client: StreamClient, message: Dict) {
    const [status, raw] = message.params;
    const order = this.parseWsOrder({ ...raw, status });
    // What is left of a market order does not show that it was cut off.
    if (this.parseOrderStatus(this.safeString(raw, 'status')) === 'canceled') order.status = 'canceled';
    this.keepRecords(client, 'orders', [order]);
  }

  /** `status` is the code of the event that has brought the order. */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'market'), market);
    const type = this.parseWsOrderType(this.safeString(raw, 'type'));
    const filled = this.safeString(raw, 'deal_stock');
    // The amount of a market order on spot may be a sum to spend.
    const mayBeSum = type === 'market' && !own.swap;
    const remaining = mayBeSum ? '0' : this.safeString(raw, 'left');
    // A stop-market order may end without having traded at all.
    const isFilled = Precise.stringEq(remaining, '0') && !Precise.stringEq(filled, '0');
    const ending = isFilled ? 'closed' : 'canceled';
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.omitZero(this.safeText(raw, 'client_order_id')),
        timestamp: this.safeTimestamp(raw, 'ctime'),
        lastTradeTimestamp: this.safeTimestamp(raw, 'mtime'),
        symbol: own.symbol,
        type,
        side: this.safeString(sides, this.safeString(raw, 'side', '')),
        status: eventsOfOpenOrders.has(this.safeInteger(raw, 'status')) ? 'open' : ending,
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'activation_price'),
        amount: mayBeSum ? filled : this.safeString(raw, 'amount'),
        filled,
        remaining,
        cost: this.safeString(raw, 'deal_money'),
        fee: this.parseOrderFee(raw, 'deal_fee', own),
        info: raw,
      },
      own,
    );
  }

  parseWsOrderType(code: Str): Str {
    return this.translate(orderTypes, code);
  }

  /** A record of the trade account is keyed by currency, one of the collateral account names its own in `a`. */
  handleBalance(client: StreamClient, message: Dict) {
    const records = this.safeRecords(message, 'params').map((raw) => {
      const id = this.safeText(raw, 'a');
      return id === undefined ? raw : { [id]: raw };
    });
    const byCurrency = Object.assign({}, ...records);
    const balance = { info: byCurrency };
    for (const [id, raw] of this.entriesOf(byCurrency)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'freeze'),
        total: this.safeString(raw, 'B'),
      });
    }
    this.keepBalance(client, balanceStreamOf(message.method), balance);
  }
}

const balanceStreamOf = (method: string) => (method.includes('Spot') ? 'balance/spot' : 'balance/margin');
