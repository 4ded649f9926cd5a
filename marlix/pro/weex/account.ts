/*
 * Streams the user's own trades, orders, balances and positions on Weex. A watch method settles
 * whether spot or swaps are meant, `privateChannel` registers the signed handshake and returns the
 * way to subscribe, and an inherited watcher waits on a stream name. The handlers derive the kind
 * again from the connection that brought the frame, and keep results under names such as
 * `orders/spot`, so the two kinds do not mix. Positions exist for swaps alone and need no kind in
 * their name.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Market, Order, Position, Str, Strings, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { stopLossTypes, takeProfitTypes } from '../../exchanges/weex/orders.ts';
import type { Kind } from './core.ts';
import { WeexStreamMarketData } from './marketData.ts';

/**
 * This text is part of what is signed, so it must equal the path of both private addresses, which
 * `urlOf` builds as `/v3/ws` plus `/private`.
 */
const SIGNED_PATH = '/v3/ws/private';

/** Own trades, orders, balances and positions. Without a symbol, the parameter `type` chooses spot or swaps. */
export class WeexStreamAccount extends WeexStreamMarketData {
  /** There is no login: the request that opens the connection is signed. */
  authenticate(url: string) {
    this.checkRequiredCredentials();
    this.useHandshake(url, () => {
      // The time is read once, inside the callback, so a reopened connection signs a new one. The
      // signature covers this text, and the same text must go out in 'ACCESS-TIMESTAMP', or the
      // two would not agree.
      const timestamp = String(this.nonce());
      const headers = {
        'ACCESS-KEY': this.apiKey!,
        'ACCESS-SIGN': this.hmac(timestamp + SIGNED_PATH, this.secret!, this.sha256, 'base64'),
        'ACCESS-PASSPHRASE': this.password!,
        'ACCESS-TIMESTAMP': timestamp,
      };
      return { headers };
    });
  }

  /** Prepares the connection, and gives its address with the way to subscribe the channel there. */
  private privateChannel(kind: Kind, name: string, params: Dict) {
    const url = this.urlOf(kind, 'private');
    // The handshake has to be registered before `subscribe` can open the connection.
    this.authenticate(url);
    const subscribe = (feeds: Feed[]) => {
      // The channel name carries no symbol, so feeds of different symbols lead to the same topic
      // name.
      const topics = feeds.map((feed) => ({ ...feed, name }));
      return this.watchTopics(url, topics, params);
    };
    return { url, subscribe };
  }

  private async kindOfCall(methodName: string, symbol: Str, params: Dict): Promise<[Kind, Dict]> {
    // Markets must be loaded before the symbol can be looked up.
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, rest] = this.handleMarketTypeAndParams(methodName, market, params);
    // The other connection would never tell of this market.
    if (market && market.spot !== (type === 'spot')) this.marketSymbols([market.symbol], type);
    // Whatever is not 'spot' counts as 'swap', in line with `urlOf`. `rest` is passed on in place
    // of `params`, so that the type already used here does not end up in the message.
    return [type === 'spot' ? 'spot' : 'swap', rest];
  }

  /**
   * Returns the error and leaves the throw to the caller. One channel serves all symbols, so
   * ending it for one would end it for the others too.
   */
  private endsOnlyAll(methodName: string, argument: string, records: string): NotSupported {
    return new NotSupported(
      `${this.id} ${methodName} does not support a ${argument} argument. Unsubscribing from ${records} is global for all symbols.`,
    );
  }

  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [kind, rest] = await this.kindOfCall('watchMyTrades', symbol, params);
    const { subscribe } = this.privateChannel(kind, 'fill', rest);
    // The name must match the one in `handleMyTrades`. The symbol only goes to the watcher; the
    // channel 'fill' is subscribed for the whole kind.
    return this.watchRecords<Trade>(`myTrades/${kind}`, symbol, since, limit, subscribe);
  }

  override async unWatchMyTrades(symbol?: Str, params: Dict = {}): Promise<unknown> {
    if (symbol) throw this.endsOnlyAll('unWatchMyTrades', 'symbol', 'myTrades');
    // The symbol was refused above, so only the parameters and options can choose the kind here.
    const [kind, rest] = await this.kindOfCall('unWatchMyTrades', undefined, params);
    return this.unWatchTopics(this.feedsOf(`myTrades/${kind}`), rest);
  }

  handleMyTrades(client: StreamClient, message: Dict) {
    // Spot and swap ids can coincide, so the connection decides which market an entry means.
    const kind = this.kindOn(client);
    const trades = this.entriesOfFrame(message).map((raw) =>
      this.parseWsMyTrade(raw, this.marketIn(kind, raw)),
    );
    this.keepRecords(client, `myTrades/${kind}`, trades);
  }

  /**
   * The default market serves callers that have no connection at hand. No price is set here: the
   * size and the value are what is passed on.
   */
  parseWsMyTrade(raw: Dict, market = this.marketOfEntry(raw)): Trade {
    const trade = {
      id: this.safeString(raw, 'id'),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger(raw, 'createdTime'),
      symbol: market.symbol,
      type: this.safeString(raw, 'type'),
      side: this.safeStringLower(raw, 'orderSide'),
      takerOrMaker: this.safeStringLower(raw, 'direction'),
      amount: this.safeString(raw, 'fillSize'),
      cost: this.safeString(raw, 'fillValue'),
      fee: this.feeOfEntry(raw, 'fillFee', market),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [kind, rest] = await this.kindOfCall('watchOrders', symbol, params);
    const { subscribe } = this.privateChannel(kind, 'orders', rest);
    return this.watchRecords<Order>(`orders/${kind}`, symbol, since, limit, subscribe);
  }

  override async unWatchOrders(symbol?: Str, params: Dict = {}): Promise<unknown> {
    if (symbol) throw this.endsOnlyAll('unWatchOrders', 'symbol', 'orders');
    const [kind, rest] = await this.kindOfCall('unWatchOrders', undefined, params);
    return this.unWatchTopics(this.feedsOf(`orders/${kind}`), rest);
  }

  handleOrders(client: StreamClient, message: Dict) {
    const kind = this.kindOn(client);
    const orders = this.entriesOfFrame(message).map((raw) =>
      this.parseWsOrder(raw, this.marketIn(kind, raw)),
    );
    this.keepRecords(client, `orders/${kind}`, orders);
  }

  /**
   * A `triggerPrice` of zero counts as absent. Otherwise the order type decides whether the same
   * price is also given as `stopLossPrice` or as `takeProfitPrice`; for other types both stay
   * undefined.
   */
  override parseWsOrder(raw: Dict, market = this.marketOfEntry(raw)): Order {
    const type = this.safeString(raw, 'type');
    const side = this.safeStringLower(raw, 'orderSide');
    const triggerPrice = this.omitZero(this.safeString(raw, 'triggerPrice'));
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.safeInteger(raw, 'createdTime'),
        lastUpdateTimestamp: this.safeInteger(raw, 'updatedTime'),
        symbol: market.symbol,
        type: this.parseOrderType(type),
        side,
        status: this.parseOrderStatus(this.safeStringLower(raw, 'status')),
        ...this.lastingTermsOf(raw, side),
        price: this.safeString(raw, 'price'),
        triggerPrice,
        stopLossPrice: stopLossTypes.includes(type!) ? triggerPrice : undefined,
        takeProfitPrice: takeProfitTypes.includes(type!) ? triggerPrice : undefined,
        amount: this.safeString(raw, 'size'),
        filled: this.safeString(raw, 'cumFillSize'),
        cost: this.safeString(raw, 'cumFillValue'),
        fee: this.feeOfEntry(raw, 'cumFillFee', market),
        info: raw,
      },
      market,
    );
  }

  private entriesOfFrame(message: Dict): Dict[] {
    // Entries without a symbol are dropped, since no market could be found for them.
    return this.safeRecords(message, 'd').filter(({ symbol }) => symbol);
  }

  private marketOfEntry(raw: Dict): Market {
    // The presence of `positionSide` is taken as the mark of a swap, as there is no connection
    // here to ask.
    return this.marketIn(this.safeText(raw, 'positionSide') === undefined ? 'spot' : 'swap', raw);
  }

  /** On a spot market the fee is taken from what is received. */
  private feeOfEntry(raw: Dict, key: string, market: Market) {
    // Without a fee in the entry the result is undefined, not a fee of zero. On spot "BTC/USDT", a
    // buy pays in BTC and a sell in USDT; on a contract the entry names the coin.
    const cost = this.safeText(raw, key);
    if (cost === undefined) return undefined;
    if (market.contract) return { cost, currency: this.safeCurrencyCode(this.safeString(raw, 'coin')) };
    return { cost, currency: this.safeStringLower(raw, 'orderSide') === 'buy' ? market.base : market.quote };
  }

  override async watchBalance(params: Dict = {}) {
    const [type, rest] = await this.kindOfCall('watchBalance', undefined, params);
    const { url, subscribe } = this.privateChannel(type, 'account', rest);
    return this.watchKeptBalance(`balance/${type}`, subscribe, {
      url,
      // The starting balance is fetched for the same kind as the stream, so spot funds do not
      // enter the swap balance.
      load: () => this.fetchBalance({ type }),
    });
  }

  handleBalance(client: StreamClient, message: Dict) {
    const balance: Dict = { info: message, timestamp: this.safeInteger(message, 'E') };
    for (const raw of this.safeRecords(message, 'd')) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'coin'));
      // Without this check, an entry with no coin would be stored under the key "undefined".
      if (code === undefined) continue;
      // The amounts go by two sets of names, so the second key is tried when the first is missing.
      balance[code] = {
        free: this.safeString2(raw, 'available', 'amount'),
        used: this.safeString(raw, 'frozen'),
        total: this.safeString2(raw, 'equity', 'legacyAmount'),
      };
    }
    this.keepBalance(client, `balance/${this.kindOn(client)}`, balance);
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    // `marketSymbols` below needs the loaded markets.
    await this.loadMarkets();
    const { url, subscribe } = this.privateChannel('swap', 'positions', params);
    return this.watchKeptPositions(
      'positions',
      this.marketSymbols(symbols, 'swap'),
      since,
      limit,
      subscribe,
      {
        url,
        // Loads the positions of all symbols, because what is kept under 'positions' also serves
        // calls that ask for other symbols.
        load: () => this.fetchPositions(undefined, params),
      },
    );
  }

  override async unWatchPositions(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    // An empty list passes as no symbols, because its length is 0.
    if (symbols?.length) throw this.endsOnlyAll('unWatchPositions', 'symbols', 'positions');
    return this.unWatchTopics(this.feedsOf('positions'), params);
  }

  /** A market can have several positions on one side. */
  protected override positionMark() {
    // Marking by symbol and side would let one position overwrite another.
    return 'id' as const;
  }

  handlePositions(client: StreamClient, message: Dict) {
    // No market is passed, so `parsePosition` has to find it from the entry.
    const positions = this.safeRecords(message, 'd').map((raw) => this.parseWsPosition(raw));
    this.keepPositions(client, 'positions', positions);
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    return this.parsePosition(raw, market);
  }
}
