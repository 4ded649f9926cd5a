/*
 * Streams market data and account data of Pacifica and sends order actions over the same
 * connection. For a feed, channelOf picks the channel and its terms, and channelFor gives it the
 * name under which a later confirmation is matched. Order methods build the action with the
 * inherited REST code, and `post` sends it under an id by which handleWsPost finds the waiting
 * call. handleMessage first sorts out refusals, then tells replies from pushed channel data, which
 * the handlers parse and keep for the watch methods.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ArgumentsRequired, NotSupported } from '../base/errors.ts';
import type {
  Dict,
  Market,
  Num,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../base/records.ts';
import { kindOf, type Feed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { pacifica as pacificaRest } from '../exchanges/pacifica/index.ts';
import { tradeSides } from '../exchanges/pacifica/marketData.ts';
import { COIN } from '../exchanges/pacifica/tables.ts';
import {
  handlerOf,
  withChannelStreams,
  type AnyFeed,
  type Channel,
  type Method,
} from '../protocols/streams/walletChannels.ts';

const handlers = {
  trades: 'handleTrades',
  book: 'handleOrderBook',
  candle: 'handleOHLCV',
  account_order_updates: 'handleOrder',
  account_trades: 'handleMyTrades',
  prices: 'handleWsTickers',
  subscribe: 'handleSubscriptionResponse',
  unsubscribe: 'handleSubscriptionResponse',
} as const;

/**
 * Maps the kind of a stream to the exchange's channel name. Tickers are not here, because
 * watchTickers names its channel itself.
 */
const sources: Dict = {
  orderbook: 'book',
  trades: 'trades',
  ohlcv: 'candle',
  orders: 'account_order_updates',
  myTrades: 'account_trades',
};

/** What only REST takes, as the refusal names it. */
const restOnlyOrders = { create_stop_order: 'stop order', set_position_tpsl: 'set position tpsl' };

/** Pacifica streams anybody's account, but one address per channel. Orders are the signed actions of REST. */
export class pacifica extends withChannelStreams(pacificaRest) {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: { ...supports('cancelAllOrdersWs'), ...lacks('createOrdersWs watchBalance') },
      urls: {
        api: { ws: { public: 'wss://ws.{hostname}/ws' } },
        test: { ws: { public: 'wss://test-ws.{hostname}/ws' } },
      },
      options: { ws: { options: { headers: {} } } },
    });
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    // The channel has no symbol, so the feeds share the one name "prices" whichever tickers are
    // asked for.
    const channel = channelFor({ source: 'prices' });
    const subscribe = (feeds: Feed[]) =>
      this.watchChannels(
        feeds.map((feed) => ({ ...feed, ...channel })),
        params,
      );
    return this.watchLatestForSymbols('ticker', symbols, subscribe, { orAll: true });
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unWatchChannels(this.feedsOf('ticker', symbols), params);
  }

  /** Stop orders and the exits of a position go over REST only. */
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // The operation type comes out of building the request, so what only REST takes can be refused
    // only after this step, but still before anything is sent.
    const [action, operationType] = this.createOrderRequest(symbol, type, side, amount, price, params);
    const kind = this.safeString(restOnlyOrders, operationType);
    if (kind) {
      throw new NotSupported(
        `${this.id} createOrderWs() do not support ${kind} type of order. Check provided arguments correctly!`,
      );
    }
    const reply = await this.post('createOrderWs', operationType, action);
    return this.parseReply(reply, reply.data, 'open', this.namesIn(action));
  }

  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const action = this.editOrderRequest(id, symbol, type, side, amount, price, market, params);
    const reply = await this.post('editOrderWs', 'edit_order', action);
    // Only the symbol is handed on, so the order's id can come from nowhere but the reply.
    return this.parseReply(reply, reply.data, 'open', { symbol: market.symbol });
  }

  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrderWs', symbol, 'symbol');
    // This must come before the request is built, as it loads the markets by which the symbol is
    // looked up.
    await this.prepareCancel('cancelOrderWs', params);
    const action = this.cancelOrderRequest(id, symbol, params);
    const reply = await this.post('cancelOrderWs', 'cancel_order', action);
    return this.parseReply(reply, reply.data, 'canceled', this.namesIn(action));
  }

  /** The ids, then the parameter `clientOrderIds`; those that could not be cancelled are "rejected". */
  override async cancelOrdersWs(ids: string[], symbol?: Str, params: Dict = {}) {
    if (!symbol) throw new ArgumentsRequired(`${this.id} cancelOrders() requires a "symbol" argument!`);
    await this.prepareCancel('cancelOrdersWs', params);
    const batch = this.cancelOrdersRequest(ids, symbol, params);
    const reply = await this.post('cancelOrdersWs', 'batch_orders', batch);
    const results = this.safeRecords(reply.data, 'results');
    // An empty list of results does not prove that anything was cancelled, so it raises an error
    // and is not returned as an empty success.
    this.requireOrderProof(results.length > 0, 'cancelOrdersWs');
    return results.map((raw, place) => {
      // Results are matched to the sent actions by their place, which is how an order gets its id
      // when the result does not repeat it. Only `success: true` without an error counts as
      // canceled; statusOfRefusal judges the others.
      const status = raw.success === true && !raw.error ? 'canceled' : this.statusOfRefusal(raw);
      return this.parseReply(reply, raw, status, this.namesIn(batch.actions[place]?.data ?? raw));
    });
  }

  /** The parameter `excludeReduceOnly: true` spares the orders that only reduce a position. */
  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}) {
    await this.prepareCancel('cancelAllOrdersWs', params);
    const action = this.cancelAllOrdersRequest(symbol, params);
    // The result is a single order that holds nothing but the raw reply in `info`; the orders that
    // were cancelled are not listed.
    return [this.safeOrder({ info: await this.post('cancelAllOrdersWs', 'cancel_all_orders', action) })];
  }

  private async prepareCancel(methodName: string, params: Dict): Promise<void> {
    // The refusal comes before the markets are loaded, so a stop order fails early. The parameters
    // are only looked at here, and the caller goes on with its own.
    const [isTrigger] = this.handleTriggerAndParams(params);
    if (isTrigger) throw new NotSupported(`${this.id} ${methodName}() does not support stop orders`);
    await this.loadMarkets();
  }

  /** Any other code than 200 has raised before; a reply without one does not tell what has happened. */
  private async post(methodName: string, operationType: string, action: Dict): Promise<Dict> {
    // The request is built once, outside the callback, so that the id inside it is the same one
    // under which the call waits. handleWsPost answers by that id.
    const request = this.wrapAsPostAction(operationType, action);
    const reply = await this.ask(this.streamUrl(), () => request, request.id);
    this.requireOrderProof(this.safeInteger(reply, 'code') === 200, methodName);
    return reply;
  }

  private parseReply(reply: Dict, raw: Dict | undefined, status: Str, asked: Dict): Order {
    // What the exchange says goes before what was asked: cancelling "42" gives the id "42" if the
    // reply has no `i`, or else the reply's value.
    const id = this.safeText(raw, 'i') ?? asked.id;
    const clientOrderId = this.safeText(raw, 'I') ?? asked.clientOrderId;
    return this.safeOrder({ info: reply, id, clientOrderId, symbol: asked.symbol, status });
  }

  wrapAsPostAction(operationType: string, action: Dict): Dict {
    // The operation type is the key of the action, so a cancel is sent as { id, params: {
    // cancel_order: action } }.
    return { id: this.requestId(), params: { [operationType]: action } };
  }

  requestId(): string {
    return this.uuid();
  }

  /** The next connection opens with this key for a higher rate limit, else with the option `apiKey`. */
  setupApiKeyHeaders(apiKey?: Str): void {
    this.options.setupApiKeyHeaders = { apiKey: apiKey && this.keepSecret(apiKey) };
  }

  protected override streamUrl(): string {
    const url = this.implodeHostname(this.urls[this.isSandboxModeEnabled ? 'test' : 'api'].ws.public);
    // The key is read inside the function, when the headers are made, and not when the address is
    // asked for. Without a key no header is added.
    const handshake = () => {
      const apiKey = this.handleOption('setupApiKeyHeaders', 'apiKey');
      return { headers: { ...(apiKey && { 'PF-API-KEY': apiKey }) } };
    };
    this.useHandshake(url, handshake, { isOptional: true });
    return url;
  }

  /** A book reads the parameter `aggLevel`, which joins so many ticks in one level. */
  protected override channelOf(
    { stream, market, timeframe }: AnyFeed,
    methodName: string,
    params: Dict,
  ): [Channel, Dict] {
    const source = sources[kindOf(stream)];
    if (stream === 'orders' || stream === 'myTrades') {
      // The account channels name an address and no market, so orders of different symbols come
      // over one channel. The feeds below need a market.
      const [account, rest] = this.handleOriginAndSingleAddress(methodName, params);
      return [channelFor({ source, account }), rest];
    }
    const symbol = market!.id;
    if (stream === 'orderbook') {
      // The option is looked up under fetchOrderBook, so one setting can serve both REST and the
      // stream; the fallback is 1.
      const [agg_level, rest] = this.handleOptionAndParams(params, 'fetchOrderBook', 'aggLevel', 1);
      return [channelFor({ source, symbol, agg_level }), rest];
    }
    // Trades have no timeframe, so their interval is left out of the name: "trades BTC" beside
    // "candle BTC 1m".
    return [channelFor({ source, symbol, interval: this.translate(this.timeframes, timeframe) }), params];
  }

  protected override channelMessage(method: Method, { terms }: HeldTopic): Dict {
    // The exchange sees just the terms; the channel's name is for matching on this side.
    return { method, params: terms };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (this.handleErrorMessage(client, message)) return;
    // A frame with a `type` whose channel is not in the table is the reply to an order action.
    // Pushed data and confirmations are recognised by their channel, even if they have a type.
    const isReply = message.type !== undefined && !Object.hasOwn(handlers, message.channel);
    const handler = isReply ? 'handleWsPost' : handlerOf(handlers, message.channel);
    if (handler) this[handler](client, message);
  }

  /** Tells whether the frame is a refusal; one without an id concerns everybody. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    // Without a code or an error the frame cannot be a refusal, so ordinary data skips the check.
    if (message.code === undefined && message.error === undefined) return false;
    try {
      // checkResponse throws for a refusal, and the error goes to the call that waits. A reply
      // with the code 200 gets past it and goes on to its handler. The id may stand in the frame
      // or within its data.
      this.checkResponse(message, `${this.id} ${this.json(message.data ?? message)}`);
      return false;
    } catch (error) {
      this.failRequest(client, message.id ?? message.data?.id, error);
      return true;
    }
  }

  handleWsPost(client: StreamClient, message: Dict) {
    this.answerRequest(client, message.id, message);
  }

  handleSubscriptionResponse(client: StreamClient, { channel, data }: Dict) {
    const terms = this.safeDict(data, 'data');
    // The name has to come out just as it did on subscribing, so it is built by the same function.
    // The confirmation has the market in `s`, which is used unless the terms hold a `symbol` of
    // their own.
    if (terms) this.confirmChannel(client, channel, channelFor({ symbol: terms.s, ...terms }).name);
  }

  handleOrderBook(client: StreamClient, { data }: Dict) {
    if (!Array.isArray(data?.l)) return;
    // The levels come as a pair, bids first. The book is replaced with each frame, so there are no
    // changes to merge and no gaps to look for.
    const [bids, asks] = data.l;
    this.replaceBook(client, 'orderbook', this.safeSymbol(data.s), {
      bids,
      asks,
      keys: ['p', 'a'],
      timestamp: this.safeInteger(data, 't'),
      nonce: this.safeInteger(data, 'li') || undefined,
    });
  }

  handleWsTickers(client: StreamClient, message: Dict) {
    const tickers = this.safeRecords(message, 'data').map((raw) => this.parseWsTicker(raw));
    this.keepLatest(client, 'ticker', tickers);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    return this.parseTicker(raw, market);
  }

  handleTrades(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', this.tradesOfFrame(message));
  }

  handleMyTrades(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'myTrades', this.tradesOfFrame(message));
  }

  private tradesOfFrame(message: Dict): Trade[] {
    // An entry that names no market is dropped, since its trade could not be given a symbol.
    return this.safeRecords(message, 'data').flatMap((raw) => (raw.s ? this.parseWsTrade(raw) : []));
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 's'), market);
    const order = this.safeText(raw, 'i');
    const event = this.safeText(raw, 'te');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'h'),
        order,
        timestamp: this.safeInteger(raw, 't'),
        symbol: own.symbol,
        side: this.translate(tradeSides, this.safeString2(raw, 'ts', 'd')),
        takerOrMaker: order && event && (event === 'fulfill_maker' ? 'maker' : 'taker'),
        price: this.safeString(raw, 'p'),
        amount: this.safeString(raw, 'a'),
        fee: { cost: this.safeString(raw, 'f'), currency: COIN },
        info: raw,
      },
      own,
    );
  }

  handleOHLCV(client: StreamClient, { data }: Dict) {
    if (!data) return;
    // An interval that matches no known timeframe is kept under its own name, so the candle is not
    // lost.
    const timeframe = this.findTimeframe(data.i) ?? data.i;
    this.keepCandles(client, 'ohlcv', this.safeSymbol(data.s), timeframe, [this.parseOHLCV(data)]);
  }
}

function channelFor(terms: Dict): Channel {
  const { source, symbol, interval, account } = terms;
  // The empty parts are dropped from the name: a candle gives "candle BTC 1m", a book "book BTC",
  // an account channel just its source. The address is not in the name but is passed on
  // separately, and an agg_level stays within the terms.
  return { name: [source, symbol, interval].filter(Boolean).join(' '), terms, account, only: account };
}
