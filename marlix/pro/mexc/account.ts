/*
 * Streams balances, orders and own trades of an account, over one path for spot and another for
 * contracts. watchPrivate picks the path by market type: spot puts a listen key from authenticate
 * into the address and subscribes to a channel, while contracts send a signed login that
 * handleAuthenticate settles. The handlers tell the two kinds of frame apart by their channel,
 * parse them accordingly and store them under the stream names that the watch methods wait on.
 */
import { AuthenticationError, NotSupported } from '../../base/errors.ts';
import type { Balance, Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { isSpotType } from '../../exchanges/mexc/core.ts';
import { MexcStreamBooks } from './books.ts';

/**
 * Keyed by method name, so that watchPrivate can look the channel up with the name it is given.
 * handleBalance compares against the same entry to recognise spot frames.
 */
const spotChannels = {
  watchBalance: 'spot@private.account.v3.api.pb',
  watchOrders: 'spot@private.orders.v3.api.pb',
  watchMyTrades: 'spot@private.deals.v3.api.pb',
};

/**
 * Codes and words share one table. Keys written as numbers are text in JavaScript, so the string
 * '2' finds 'closed'.
 */
const orderStatuses = {
  0: 'open',
  1: 'open',
  2: 'closed',
  3: 'open',
  4: 'canceled',
  5: 'canceled',
  NEW: 'open',
  CANCELED: 'canceled',
  EXECUTED: 'closed',
  FAILED: 'rejected',
};

// One code tells both.
const orderTypes = { 1: 'limit', 2: 'limit', 5: 'market', 100: 'limit', 101: 'limit', 102: 'limit' };
/**
 * Read with the same code as orderTypes: 3 is a limit order with IOC, and 5 a market order with
 * GTC.
 */
const timesInForce = { 1: 'GTC', 2: 'PO', 3: 'IOC', 4: 'FOK', 5: 'GTC', 100: 'GTC', 101: 'GTC', 102: 'GTC' };

/** The market does not always tell: it may be newer than the list. */
const isOfContracts = ({ channel }: Dict) => String(channel).startsWith('push.');

/** Balances, orders and own trades: those of pairs behind a listen key, those of contracts after a login. */
export class MexcStreamAccount extends MexcStreamBooks {
  /** Gives the listen key. One in the option `listenKey` is taken out and serves first, until it is forgotten. */
  authenticate(_channel?: string, params: Dict = {}): Promise<string> {
    // streamKey is given the ways to obtain and to renew the key, and the interval between
    // renewals comes from the options.
    return this.streamKey('listenKey', {
      obtain: async () => {
        const given = this.safeString(this.options, 'listenKey');
        // Removed once read, so that the next time a key must be obtained the exchange is asked
        // for a new one instead of the old key being used again.
        delete this.options.listenKey;
        return given ?? this.safeString(await this.spotPrivatePostUserDataStream(), 'listenKey');
      },
      renew: (listenKey) => this.keepAliveListenKey(listenKey, params),
      renewEveryMs: this.safeInteger(this.options, 'listenKeyRefreshRate'),
    });
  }

  async keepAliveListenKey(listenKey: Str, params: Dict = {}) {
    // Without a key there is nothing to prolong, and no request is made.
    if (listenKey) await this.spotPrivatePutUserDataStream({ listenKey, ...params });
  }

  async watchSpotPrivate(channel: string, feeds: Feed[], params: Dict) {
    this.checkRequiredCredentials();
    // The key is part of the address, so it must be awaited before the connection can be chosen.
    // Channels that use the same key share an address.
    const url = this.withQuery(this.urls.api.ws.spot, { listenKey: await this.authenticate(channel) });
    const topics = feeds.map((feed) => ({ ...feed, name: channel }));
    return this.subscribeSpot(url, topics, params);
  }

  /** The login is the one subscription of all that concerns the account. */
  watchSwapPrivate(feeds: Feed[], params: Dict) {
    this.checkRequiredCredentials();
    // All feeds take the name 'login', whatever their stream, and handleAuthenticate answers or
    // fails the request by that name.
    const topics = feeds.map((feed) => ({ ...feed, name: 'login' }));
    return this.subscribeTopics(this.urls.api.ws.swap, topics, () => {
      // The time is read when the message is built. The text that is signed must be the one that
      // is sent: the API key followed directly by reqTime.
      const reqTime = String(this.nonce());
      const signature = this.hmac(this.apiKey + reqTime, this.secret!, this.sha256);
      return { method: 'login', param: { apiKey: this.apiKey, signature, reqTime }, ...params };
    });
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    // Anything but 'success' fails the login request, with the whole frame in the error text.
    if (message.data === 'success') this.answerRequest(client, 'login');
    else this.failRequest(client, 'login', new AuthenticationError(`${this.id} ${this.json(message)}`));
  }

  private watchPrivate(methodName: keyof typeof spotChannels, feeds: Feed[], params: Dict) {
    // The market of the first feed helps to decide the type. The rest no longer holds `type`, so
    // it is not sent to the exchange.
    const [type, rest] = this.handleMarketTypeAndParams(methodName, feeds[0]!.market, params);
    return isSpotType(type)
      ? this.watchSpotPrivate(spotChannels[methodName], feeds, rest)
      : this.watchSwapPrivate(feeds, rest);
  }

  /** The parameter `type` chooses between "spot" and "swap". Only currencies that have changed are known. */
  override async watchBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    // Read here to name the stream. The parameters go on unchanged, since watchPrivate has to work
    // out the type again to choose the path.
    const [type] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    // Refused before anything is subscribed.
    if (type === 'margin')
      throw new NotSupported(`${this.id} watchBalance() does not support margin accounts`);
    return this.watchKeptBalance(type === 'spot' ? 'balance/spot' : 'balance/swap', (feeds) =>
      this.watchPrivate('watchBalance', feeds, params),
    );
  }

  handleBalance(client: StreamClient, message: Dict) {
    // A frame tells of one currency. It is added as a single entry, and a frame whose currency has
    // no code is dropped.
    const raw = this.safeDict2(message, 'data', 'privateAccount', {});
    const code = this.safeCurrencyCode(this.safeString2(raw, 'currency', 'vcoinName'));
    if (code === undefined) return;
    // Must agree with the stream names in watchBalance, or the waiting call would not see the
    // update.
    const isSpot = message.channel === spotChannels.watchBalance;
    this.keepBalance(client, isSpot ? 'balance/spot' : 'balance/swap', {
      info: raw,
      timestamp: this.safeInteger(raw, 'time') ?? this.safeInteger2(message, 'ts', 'createTime'),
      [code]: isSpot ? { free: raw.balanceAmount, used: raw.frozenAmount } : this.parseBalanceHelper(raw),
    });
  }

  /** Without a symbol the parameter `type` chooses between "spot" and "swap". */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
      this.watchPrivate('watchOrders', feeds, params),
    );
  }

  handleOrder(client: StreamClient, message: Dict) {
    const raw = this.safeDictN(message, ['d', 'data', 'privateOrders']);
    const market = this.marketOfFrame(message, raw);
    // An order is stored by its symbol, so a frame without data or without a known market is
    // skipped.
    if (raw === undefined || market.symbol === undefined) return;
    // Contract frames, whose channel begins with 'push.', go through the parser inherited from the
    // REST class; the others have field names of their own.
    const order = isOfContracts(message) ? this.parseOrder(raw, market) : this.parseWsOrder(raw, market);
    this.keepRecords(client, 'orders', [order]);
  }

  override parseWsOrder(raw: Dict, market?: Market): Order {
    // One code gives both the type and the time in force, so it is read once and looked up in two
    // tables.
    const type = this.safeString(raw, 'orderType');
    // The frame tells the fee's currency but no amount is read, so the cost stays undefined;
    // without a currency there is no fee object.
    const feeCurrency = this.safeString(raw, 'N');
    const order = {
      id: this.safeString(raw, 'id'),
      clientOrderId: this.safeString(raw, 'clientId'),
      timestamp: this.safeInteger(raw, 'createTime'),
      status: this.parseWsOrderStatus(this.safeString2(raw, 'status', 'state')),
      symbol: market?.symbol,
      type: this.parseWsOrderType(type),
      timeInForce: this.parseWsTimeInForce(type),
      side: this.safeString(raw, 'tradeType') === '1' ? 'buy' : 'sell',
      price: this.safeString(raw, 'price'),
      triggerPrice: this.safeString2(raw, 'triggerPrice', 'P'),
      average: this.safeString(raw, 'avgPrice'),
      amount: this.safeString(raw, 'quantity'),
      cost: this.safeString(raw, 'cumulativeAmount'),
      filled: this.safeString(raw, 'cumulativeQuantity'),
      remaining: this.safeString(raw, 'remainQuantity'),
      fee: feeCurrency && { currency: feeCurrency, cost: undefined },
      info: raw,
    };
    return this.safeOrder(order, market);
  }

  parseWsOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * A code that is not in the table gives no type rather than a guess.
   */
  parseWsOrderType(type = ''): Str {
    return this.safeString(orderTypes, type);
  }

  parseWsTimeInForce(type = ''): Str {
    return this.safeString(timesInForce, type);
  }

  /** Without a symbol the parameter `type` chooses between "spot" and "swap". */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) =>
      this.watchPrivate('watchMyTrades', feeds, params),
    );
  }

  handleMyTrade(client: StreamClient, message: Dict) {
    const raw = this.safeDictN(message, ['d', 'data', 'privateDeals']);
    const market = this.marketOfFrame(message, raw);
    // Skipped on the same terms as an order in handleOrder.
    if (raw === undefined || market.symbol === undefined) return;
    // The same split by channel as for orders, here between parseTrade and parseWsTrade.
    const trade = isOfContracts(message) ? this.parseTrade(raw, market) : this.parseWsTrade(raw, market);
    this.keepRecords(client, 'myTrades', [trade]);
  }
}
