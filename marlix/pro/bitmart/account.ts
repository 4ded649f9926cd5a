/*
 * Follows a user's balance, orders and positions over the private topics of both services. A watch
 * method settles the type, "spot" or "swap", and goes through `watchPrivate`, which logs in and
 * then subscribes. When frames come back, the handle methods parse them and hand the records to
 * the keep methods of the base, under the same stream names that the watch methods used. Those
 * names must stay equal on both sides. Contract orders also depend on what is already held, since
 * their fills are gathered from frame to frame.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Position, Str, Strings, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BitmartStreamBooks } from './books.ts';
import { isOfSpot, typeOf } from './core.ts';

const SPOT_BALANCE_TOPIC = 'spot/user/balance:BALANCE_UPDATE';
/**
 * A contract balance has one topic for each currency, so a single watch subscribes three, where
 * pairs need one.
 */
const swapBalanceTopics = ['futures/asset:USDT', 'futures/asset:BTC', 'futures/asset:ETH'];

/** By the action that has befallen a contract's order. */
const orderStatuses = {
  1: 'closed',
  2: 'open',
  3: 'canceled',
  4: 'canceled',
  5: 'canceled',
  6: 'open',
  7: 'open',
  8: 'closed',
  9: 'closed',
};

/**
 * A fill of any size has this action. The table above calls it closed, and `parseSwapOrder`
 * corrects that while a part is still open.
 */
const FILL_ACTION = 1;

/** Balances, orders and positions. */
export class BitmartStreamAccount extends BitmartStreamBooks {
  /**
   * Crosses the feeds with the names: one balance feed and the three contract names give three
   * topics that share the feed's fields. The login is awaited first, so when it fails nothing is
   * subscribed.
   */
  private async watchPrivate(type: string, feeds: Feed[], names: string[], params: Dict) {
    await this.authenticate(type, params);
    const topics = feeds.flatMap((feed) => names.map((name) => ({ ...feed, name })));
    return this.subscribe(this.addressOf(type, 'private'), topics, params);
  }

  /**
   * The parameter `type` is "spot" or "swap". With `fetchBalanceSnapshot` the balance begins with that of
   * `fetchBalance`; with `awaitBalanceSnapshot` the subscription waits for it.
   */
  override async watchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, afterType] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    // Each step takes its own parameter out and passes on the remainder, from `params` to
    // `afterType`, `rest` and `query`. Only `query` may go into messages, or the exchange would be
    // sent settings meant for this client.
    const [isWanted, rest] = this.handleOptionAndParams(
      afterType,
      'watchBalance',
      'fetchBalanceSnapshot',
      true,
    );
    const [isAwaited, query] = this.handleOptionAndParams(
      rest,
      'watchBalance',
      'awaitBalanceSnapshot',
      false,
    );
    // A login that fails ends the call here, before a snapshot is loaded. `watchPrivate` asks for
    // the login again, through the same `loginOnce`.
    await this.authenticate(type, query);
    const names = type === 'spot' ? [SPOT_BALANCE_TOPIC] : swapBalanceTopics;
    // The type is part of the stream name, which keeps the two balances apart. `handleBalance`
    // builds the same name from the frame.
    return this.watchKeptBalance(`balance/${type}`, (feeds) => this.watchPrivate(type, feeds, names, query), {
      url: this.addressOf(type, 'private'),
      // Only the type reaches `fetchBalance`; other parameters of the call go to the stream alone.
      load: () => this.fetchBalance({ type }),
      isWanted,
      isAwaited,
    });
  }

  /** What an earlier connection has told of the balance is out of date. */
  override onConnected({ url }: StreamClient) {
    // The listed addresses still contain the host name's placeholder, so each is filled in before
    // it is compared. A new private connection for pairs drops `balance.spot` and leaves
    // `balance.swap`; a public connection matches neither.
    for (const [type, addresses] of this.entriesOf(this.urls.api.ws)) {
      if (url === this.implodeHostname(this.safeString(addresses, 'private', '')))
        delete (this.balance as Dict)[type];
    }
  }

  handleBalance(client: StreamClient, message: Dict) {
    const type = typeOf(message);
    const entries = this.entriesOfFrame(message);
    // A frame without entries must not reach `keepBalance`, as it would pass on a balance with no
    // currencies in it.
    if (entries.length === 0) return;
    const balance: Dict = { info: message, timestamp: this.safeInteger(message, 'event_time') };
    // An entry for pairs wraps its currencies in `balance_details`, while an entry for contracts
    // is itself one currency.
    for (const raw of type === 'spot'
      ? entries.flatMap((entry) => this.safeRecords(entry, 'balance_details'))
      : entries) {
      const code = this.safeCurrencyCode(this.safeString2(raw, 'ccy', 'currency'));
      if (code === undefined) continue;
      // What a position ties up counts as used: 10 frozen and a deposit of 5 give 15. A row
      // without a deposit adds 0. If a currency comes twice in a frame, the later row stands.
      balance[code] = {
        free: this.safeString2(raw, 'av_bal', 'available_balance'),
        used: Precise.stringAdd(
          this.safeString2(raw, 'fz_bal', 'frozen_balance'),
          this.safeText(raw, 'position_deposit') ?? '0',
        ),
      };
    }
    this.keepBalance(client, `balance/${type}`, balance);
  }

  /** Without a symbol the parameter `type` chooses between "spot" and "swap". */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => {
      // The call takes one symbol at most, so the first feed tells the market for all of them.
      const { market } = feeds[0]!;
      const [type, query] = this.handleMarketTypeAndParams('watchOrders', market, params);
      // The other service would never tell of this market.
      if (market) this.marketSymbols([market.symbol], type);
      // Pairs have a topic for each market and one for all; contracts have only the latter, so
      // there the symbol lives in the feed and not in the topic name.
      const spotTopic = market ? `spot/user/order:${market.id}` : 'spot/user/orders:ALL_SYMBOLS';
      return this.watchPrivate(type, feeds, [type === 'spot' ? spotTopic : 'futures/order'], query);
    });
  }

  /** Without a symbol it ends every stream of orders of the `type`. */
  override async unWatchOrders(symbol?: Str, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // All contract orders share the topic "futures/order", so ending it for one symbol would
    // silence the others too.
    if (market?.swap) {
      throw new NotSupported(
        `${this.id} unWatchOrders() does not support a symbol for swap markets, unWatch from all markets only`,
      );
    }
    // Looked up under the name `watchOrders`, so that an option that sets the type for watching
    // chooses the same type for ending.
    const [type, query] = this.handleMarketTypeAndParams('watchOrders', market, params);
    return this.unsubscribe(
      this.feedsOf('orders', symbol),
      query,
      ({ name }) => isOfSpot(name) === (type === 'spot'),
    );
  }

  /** One by one, for a frame may hold two fills of one order. */
  handleOrders(client: StreamClient, message: Dict) {
    // `parseSwapOrder` reads the fills of the held order, so the first entry has to be kept before
    // the second is parsed. Parsing the whole frame first would lose fills.
    for (const raw of this.entriesOfFrame(message))
      this.keepRecords(client, 'orders', [this.parseWsOrder(raw)]);
  }

  /** That of a contract stands beside the action that has befallen it. */
  override parseWsOrder(raw: Dict, market?: Market): Order {
    if (this.safeInteger(raw, 'action') !== undefined) return this.parseSwapOrder(raw, market);
    const own = this.marketOfEntry(raw, 'spot', market);
    // A `last_fill_time` of zero means no fill yet and is left undefined, not turned into a date
    // in 1970.
    const order = {
      info: raw,
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString2(raw, 'client_order_id', 'clientOid'),
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'create_time'),
      lastTradeTimestamp: this.safeIntegerOmitZero(raw, 'last_fill_time'),
      ...this.typeTerms(this.safeStringLower(raw, 'entrust_type', ''), this.safeString(raw, 'type')),
      side: this.safeStringLower(raw, 'side'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'size'),
      filled: this.safeString(raw, 'filled_size'),
      cost: this.safeString(raw, 'filled_notional'),
      status: this.parseOrderStatusByType(own.type ?? 'spot', this.safeString2(raw, 'order_state', 'state')),
    };
    return this.safeOrder(order, own);
  }

  private parseSwapOrder(entry: Dict, market?: Market): Order {
    // The order's own fields are nested under `order`, but the action and the list of trades are
    // on the entry around it. `info` therefore keeps the entry.
    const raw = this.safeDict(entry, 'order', {});
    const own = this.marketOfEntry(raw, 'swap', market);
    const id = this.safeString(raw, 'order_id');
    const amount = this.safeString(raw, 'size');
    const filled = this.safeString(raw, 'deal_size');
    // With size 10 and deal size 4, action 1 gives "open"; with deal size 10 this is false and the
    // table gives "closed". `isCutShort` is asked before either and overrules both with
    // "canceled".
    const isPartlyFilled =
      this.safeInteger(entry, 'action') === FILL_ACTION && Precise.stringLt(filled, amount);
    const order = {
      info: entry,
      id,
      clientOrderId: this.safeString(raw, 'client_order_id'),
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'create_time'),
      lastTradeTimestamp: this.safeInteger(raw, 'update_time'),
      type: this.safeString(raw, 'type'),
      side: this.parseWsOrderSide(this.safeString(raw, 'side')),
      ...this.pricesOf(raw),
      average: this.safeString(raw, 'deal_avg_price'),
      amount,
      filled,
      status: this.isCutShort(raw)
        ? 'canceled'
        : isPartlyFilled
          ? 'open'
          : this.parseWsOrderStatus(this.safeString(entry, 'action')),
      trades: this.fillsWith(
        this.heldOrder(id, own.symbol),
        [...this.safeRecords(entry, 'trades'), raw.last_trade],
        own,
      ),
    };
    return this.safeOrder(order, own);
  }

  /** The fills that are known and those of the frame, each once: a frame repeats the last one until there is another. */
  private fillsWith(held: Order | undefined, told: unknown[], market: Market): Trade[] {
    const fills = this.recordsOf(told).map((raw) => this.parseTrade(raw, market));
    // An order seen for the first time starts from an empty list.
    return this.removeRepeatedTradesFromArray([...(held?.trades ?? []), ...fills]);
  }

  /**
   * Knows the action only, not how much is filled, so a partial fill must be caught before calling
   * this.
   */
  parseWsOrderStatus(action: Str): Str {
    return this.translate(orderStatuses, action);
  }

  parseWsOrderSide(side: Str): Str {
    return this.parseOrderSide(side);
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, 'swap', true, true);
    // One topic carries the positions of all contracts. The wanted symbols serve to choose among
    // them and never appear in the subscription.
    return this.watchKeptPositions('positions', wanted, since, limit, (feeds) =>
      this.watchPrivate('swap', feeds, ['futures/position'], params),
    );
  }

  override async unWatchPositions(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    // An empty list passes as no list. Named symbols are refused because they share one topic.
    if (symbols?.length) {
      throw new NotSupported(
        `${this.id} unWatchPositions() does not support a list of symbols, unWatch from all markets only`,
      );
    }
    return this.unsubscribe(this.feedsOf('positions'), params);
  }

  handlePositions(client: StreamClient, message: Dict) {
    this.keepPositions(
      client,
      'positions',
      this.entriesOfFrame(message).map((raw) => this.parseWsPosition(raw)),
    );
  }

  parseWsPosition(raw: Dict, market?: Market): Position {
    const own = this.marketOfEntry(raw, 'swap', market);
    // Codes are read as one value against the rest: position type 2 gives "short" and open type 2
    // gives "cross", as does a missing code. A liquidation price of zero counts as none.
    return this.safePosition({
      info: raw,
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'create_time'),
      lastUpdateTimestamp: this.safeInteger(raw, 'update_time'),
      side: this.safeInteger(raw, 'position_type') === 1 ? 'long' : 'short',
      contracts: this.safeNumber(raw, 'hold_volume'),
      contractSize: own.contractSize,
      entryPrice: this.safeNumber(raw, 'open_avg_price'),
      liquidationPrice: this.safeNumberOmitZero(raw, 'liquidate_price'),
      marginMode: this.safeInteger(raw, 'open_type') === 1 ? 'isolated' : 'cross',
    });
  }
}
