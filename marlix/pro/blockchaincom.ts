/*
 * Streams Blockchain.com's public market data and, after a login, the account's balances and
 * orders. Every subscription passes through watchChannel, whose topic names come from nameOf, and
 * the handlers use the same names to find a topic again. handleMessage takes login answers first,
 * then confirmations and refusals, and sends the rest to a handler by channel. Most data channels
 * tell a snapshot from an update by the event, and tickers and books treat the two differently.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, NotSupported } from '../base/errors.ts';
import type { Dict, Int, Market, OHLCV, Order, Str, Ticker, Trade } from '../base/records.ts';
import type { Feed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { blockchaincom as blockchaincomRest } from '../exchanges/blockchaincom/index.ts';

const handlers = {
  ticker: 'handleTicker',
  trades: 'handleTrades',
  prices: 'handleOHLCV',
  l2: 'handleOrderBook',
  l3: 'handleOrderBook',
  balances: 'handleBalance',
  trading: 'handleOrders',
} as const;

/**
 * A partly filled order is still open; only filled gives closed.
 */
const orderStatuses = {
  pending: 'open',
  open: 'open',
  partial: 'open',
  filled: 'closed',
  cancelled: 'canceled',
  rejected: 'rejected',
  expired: 'expired',
};

/** The channel "l3" tells of single orders. */
const bookForms = {
  l2: { kind: 'counted', keys: ['px', 'qty', 'num'] },
  l3: { kind: 'indexed', keys: ['px', 'qty', 'id'] },
} as const;

/** Blockchain.com streams everything over one connection; its login is the `secret` itself. */
export class blockchaincom extends blockchaincomRest {
  /**
   * The timeframes are lengths in seconds, kept as strings; watchOHLCV turns them into numbers
   * before they are sent.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchBalance watchOHLCV watchOrderBook watchOrders watchTicker watchTrades'),
        ...lacks('watchMyTrades watchTickers watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://ws.blockchain.info/mercury-gateway/v1/ws' } },
      timeframes: { '1m': '60', '5m': '300', '15m': '900', '1h': '3600', '6h': '21600', '1d': '86400' },
      options: {
        ws: { options: { headers: { Origin: 'https://exchange.blockchain.com' } }, noOriginHeader: false },
      },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) => this.watchChannel('ticker', feed!, params));
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    const subscribe = ([feed]: Feed[]) => this.watchChannel('trades', feed!, params);
    return this.watchRecords('trades', symbol, since, limit, subscribe);
  }

  /** Candles do not tell their timeframe, so a connection can follow only one for each symbol. */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // For 5m the table gives '300', which goes out as the number 300.
    const granularity = this.parseNumber(this.translate(this.timeframes, timeframe));
    // The topic is named prices:BTC-USD for 1m and 5m alike, so `only` records which timeframe it
    // serves. handleOHLCV later reads the timeframe from that topic.
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.watchChannel('prices', { ...feed!, only: timeframe }, { granularity, ...params }),
    );
  }

  /**
   * The parameter `type` chooses the channel: "l2", the usual one, or "l3". A level's third value counts its orders; in
   * "l3" each order is a level, and that value is its id.
   */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // `type` is taken out of the parameters here, so it is not sent along with the subscription.
    const [channel, query] = this.handleParamString(params, 'type', 'l2');
    const subscribe = ([feed]: Feed[]) => this.watchChannel(channel, feed!, query);
    // The channel is part of the key, so an l2 and an l3 book of the same symbol are kept apart.
    // handleOrderBook has to build the same key.
    return this.watchBooks(`orderbook/${channel}`, symbol, limit, subscribe, query);
  }

  override async watchBalance(params: Dict = {}) {
    // The balances channel is private, so the login has to be confirmed before it is subscribed.
    await this.authenticate(params);
    return this.watchKeptBalance('balance', ([feed]) => this.watchChannel('balances', feed!, params));
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    return this.watchRecords('orders', symbol, since, limit, async ([feed]) => {
      await this.authenticate();
      // The channel tells of all markets.
      return this.watchChannel('trading', { ...feed!, market: undefined }, params);
    });
  }

  private watchChannel(channel: string, feed: Feed & { only?: string }, params: Dict) {
    // Channels that cover the whole account have no market. Their symbol is then undefined, which
    // JSON leaves out, and the topic's name is the bare channel.
    const symbol = feed.market?.id;
    return this.subscribeTopics(this.urls.api.ws, [{ ...feed, channel, name: nameOf(channel, symbol) }], () =>
      this.deepExtend({ action: 'subscribe', channel, symbol }, params),
    );
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    // The login is itself a subscription, to the channel auth, with the secret as its token. The
    // answer therefore arrives as a frame of that channel.
    return this.loginOnce(this.urls.api.ws, () => ({
      action: 'subscribe',
      channel: 'auth',
      token: this.secret,
      ...params,
    }));
  }

  override handleMessage(client: StreamClient, message: Dict) {
    const { channel, event } = message;
    // Login answers also carry the events subscribed or rejected, so they have to be taken out
    // before the next check, which would treat them as answers to an ordinary subscription.
    if (channel === 'auth') return this.handleAuthenticationMessage(client, message);
    if (event === 'subscribed' || event === 'rejected') return this.handleSubscriptionStatus(client, message);
    const handler = handlers[channel as keyof typeof handlers];
    if (handler) this[handler](client, message);
    else this.passOver(client, `received an unsupported message: ${this.json(message)}`);
  }

  private passOver(client: StreamClient, reason: string) {
    // The error is given to the client's log and not thrown, so an unknown frame does not stop the
    // handling of later ones.
    client.logOddFrame(new NotSupported(`${this.id} ${reason}`));
  }

  handleAuthenticationMessage(client: StreamClient, message: Dict) {
    // Every event other than subscribed counts as a refusal and fails the login.
    if (message.event === 'subscribed') {
      this.answerRequest(client, 'authenticated');
    } else {
      const text = `${this.id} received an authentication error: ${this.json(message)}`;
      this.failRequest(client, 'authenticated', new AuthenticationError(text));
    }
  }

  /** Without a market an answer concerns those of its channel that have had none; without a channel, everybody. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    const { channel, event, symbol } = message;
    // With a symbol just one name is meant, such as trades:BTC-USD. Without one, the confirmed
    // topics are left out, so a late refusal cannot fail a stream that already runs.
    const names = symbol
      ? [nameOf(channel, symbol)]
      : client.topics.unanswered().map(({ topic }) => topic.name);
    // A topic without a market is matched by channel alone. The orders topic is named just
    // trading, so an answer that mentions a symbol would otherwise never match it.
    const isMeant = (topic: HeldTopic) =>
      topic.channel === channel && (!topic.market || names.includes(topic.name));
    if (event === 'subscribed') this.answerRequest(client, isMeant);
    else this.failRequest(client, channel && isMeant, new ExchangeError(`${this.id} ${this.json(message)}`));
  }

  handleTicker(client: StreamClient, message: Dict) {
    const market = this.marketOf(message);
    // A snapshot holds the full ticker and is parsed alone. An update holds only some of the
    // figures and is laid over the ticker stored before; other events change nothing.
    if (message.event === 'snapshot') {
      this.keepLatest(client, 'ticker', [this.parseTicker(message, market)]);
    } else if (message.event === 'updated') {
      this.keepLatest(client, 'ticker', [
        this.parseWsUpdatedTicker(message, this.tickers[market.symbol], market),
      ]);
    }
  }

  parseWsUpdatedTicker(raw: Dict, previous?: Ticker, market?: Market): Ticker {
    // The mark price becomes the last price; without one the earlier last price stays. Open and
    // volume are carried over, as the update is not read for them. With no earlier ticker those
    // fields are simply undefined. In `info` the new raw fields win over the old.
    const ticker = {
      last: this.safeString(raw, 'mark_price') ?? this.safeString(previous, 'last'),
      open: this.safeString(previous, 'open'),
      previousClose: this.safeString(previous, 'close'),
      baseVolume: this.safeString(previous, 'baseVolume'),
      info: { ...previous?.info, ...raw },
    };
    return this.safeTicker(ticker, this.marketOf(raw, market));
  }

  handleTrades(client: StreamClient, message: Dict) {
    // Events other than updated add no trades.
    if (message.event === 'updated') this.keepRecords(client, 'trades', [this.parseWsTrade(message)]);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // The market is resolved first, because both the symbol and safeTrade need it. The time is
    // kept as the exchange wrote it and also parsed to milliseconds.
    const own = this.marketOf(raw, market);
    const datetime = this.safeString(raw, 'timestamp');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'trade_id'),
        timestamp: this.parse8601(datetime),
        datetime,
        symbol: own.symbol,
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'qty'),
        info: raw,
      },
      own,
    );
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    if (message.event !== 'updated') return this.passOver(client, this.json(message));
    // The frame does not say which timeframe it belongs to, so it is read from the subscribed
    // topic, found by the same name that watchChannel gave it.
    const timeframe = client.subscriptions[nameOf('prices', message.symbol)]?.timeframe;
    const price = this.safeList(message, 'price', []);
    // Only the first value changes, from seconds to milliseconds: 1700000000 becomes
    // 1700000000000. The others keep their places, so they must arrive in the order of a unified
    // candle.
    const candle = [this.safeTimestamp(price, 0), ...price.slice(1)] as OHLCV;
    this.keepCandles(client, 'ohlcv', this.marketOf(message).symbol, timeframe, [candle]);
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const { channel, event, bids, asks } = message;
    const { symbol } = this.marketOf(message);
    // handlers sends only l2 and l3 here, so the lookup always finds a form. The keys name the
    // fields of a level: price, quantity, then the count or the order's id.
    const { kind, keys } = bookForms[channel as keyof typeof bookForms];
    const update = { bids, asks, keys, timestamp: this.parse8601(message.timestamp) };
    // A snapshot replaces the whole book and settles its kind. An update only changes levels of
    // the book that is there, so it does not name the kind again.
    if (event === 'snapshot') {
      this.replaceBook(client, `orderbook/${channel}`, symbol, { ...update, kind });
    } else if (event === 'updated') {
      this.updateBook(client, `orderbook/${channel}`, symbol, update);
    } else {
      this.passOver(client, `watchOrderBook() does not support ${event} yet`);
    }
  }

  /** Only a new connection is sure to bring a snapshot. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    // The error goes to the connection as a whole, not to the one topic, which is why the topic is
    // left unused.
    client.onError(error);
  }

  handleBalance(client: StreamClient, message: Dict) {
    // The balance is stored below as complete, so a frame without the list would wipe all known
    // currencies if it were let through.
    if (!Array.isArray(message.balances)) return;
    const balance = { info: message };
    for (const raw of this.safeRecords(message, 'balances')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        total: this.safeString(raw, 'balance'),
      });
    }
    this.keepBalance(client, 'balance', balance, { isComplete: true });
  }

  handleOrders(client: StreamClient, message: Dict) {
    // An update is a single order and the frame itself is its record. Any other event brings a
    // list under `orders`, and if that is empty nothing is added.
    const entries = message.event === 'updated' ? [message] : this.safeRecords(message, 'orders');
    const orders = entries.map((raw) => this.parseWsOrder(raw));
    this.keepRecords(client, 'orders', orders);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    const own = this.marketOf(raw, market);
    const datetime = this.safeString(raw, 'transactTime');
    // A missing trade id is read as '0', and '0' stands for no trade, so the order gets an empty
    // list. Any other id gives one trade that holds just the id and the raw frame.
    const tradeId = this.safeString(raw, 'tradeId', '0');
    const fee = this.safeString(raw, 'fee');
    const status = this.translate(orderStatuses, this.safeString(raw, 'ordStatus'));
    // The quantities are spread in after `amount`, so a field of the same name from quantitiesOf
    // wins. They depend on the status, which is why it is worked out beforehand. A fee is given in
    // the market's quote currency, and without a fee the field stays empty.
    return this.safeOrder(
      {
        id: this.orderIdOf(raw, 'orderID'),
        clientOrderId: this.safeString(raw, 'clOrdID'),
        timestamp: this.parse8601(datetime),
        datetime,
        status,
        symbol: own.symbol,
        type: this.safeString(raw, 'ordType'),
        timeInForce: this.safeString(raw, 'timeInForce'),
        postOnly: raw.execInst === 'ALO',
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'price'),
        stopPrice: this.safeString(raw, 'stopPx'),
        amount: this.safeString(raw, 'orderQty'),
        ...this.quantitiesOf(raw, status),
        average: this.safeString(raw, 'avgPx'),
        trades: tradeId === '0' ? [] : [{ id: tradeId, info: raw }],
        fee: fee && { cost: fee, currency: own.quote },
        info: raw,
      },
      own,
    );
  }

  private marketOf(raw: Dict, market?: Market): Market {
    // The dash splits an id that is not among the loaded markets, such as BTC-USD, into its two
    // currencies.
    return this.safeMarket(this.safeString(raw, 'symbol'), market, '-');
  }
}

/**
 * Gives ticker:BTC-USD with a market and plain balances without one. Sending and receiving both
 * rely on this form, so a change here has to suit both. It may stand below the class because it is
 * called only from methods, which run after the module has loaded.
 */
const nameOf = (channel: string, marketId: Str) => (marketId ? `${channel}:${marketId}` : channel);
