import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Liquidation, Market, Order, Str, Strings, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { OkxStreamBooks } from './books.ts';
import { nameOf } from './core.ts';

/** Algo orders, and the trades that come of them, have a channel on another address. */
const plainOrders = { channel: 'orders', access: 'private', orders: 'orders', trades: 'myTrades' } as const;
const algoOrders = {
  channel: 'orders-algo',
  access: 'business',
  orders: 'triggerOrders',
  trades: 'myTrades/algo',
} as const;

type OrderKind = typeof plainOrders | typeof algoOrders;

/** The balance, orders, own trades, positions and own liquidations. */
export class OkxStreamAccount extends OkxStreamBooks {
  override async watchBalance(params: Dict = {}) {
    const [type] = this.handleMarketTypeAndParams('watchBalance', undefined, params);
    this.checkAccountType('watchBalance', type, 'trading', 'unified', 'futures');
    await this.loadMarkets();
    await this.authenticate();
    return this.watchKeptBalance('balance', (feeds) =>
      this.subscribeMultiple('private', 'account', feeds, params),
    );
  }

  /** Snapshots come again and again, and in pages; a coin that is held but not listed there is gone. */
  handleBalance(client: StreamClient, message: Dict) {
    const { arg, eventType, lastPage } = message;
    const balance = this.parseTradingBalance(message);
    const topic = client.subscriptions[nameOf(arg)] ?? {};
    if (eventType !== 'snapshot' || lastPage === undefined || arg.ccy) {
      if (topic.listed) Object.assign(topic.listed, balance);
      this.keepBalance(client, 'balance', balance);
      return;
    }
    if (this.safeInteger(message, 'curPage', 1) === 1) topic.listed = {};
    const { listed } = topic;
    // What has changed since the snapshot began stands above its pages.
    const told = { ...balance, ...listed };
    topic.listed = listed && !lastPage ? told : undefined;
    const coins = listed && lastPage ? Object.keys(this.balance.total ?? {}) : [];
    const gone = Object.fromEntries(coins.map((code) => [code, { free: '0', used: '0', total: '0' }]));
    this.keepBalance(client, 'balance', { ...gone, ...told });
  }

  /** `trigger` chooses algo orders, `type` the markets where no symbol does, and a `marginMode` those on margin. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const kind = isTrigger ? algoOrders : plainOrders;
    return this.watchRecords<Order>(kind.orders, symbol, since, limit, (feeds) =>
      this.subscribeOrders('watchOrders', kind, feeds, { instId: feeds[0]!.market?.id, ...query }),
    );
  }

  /** Reads the parameters of `watchOrders`. The trades are the fills in the updates of orders. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const kind = isTrigger ? algoOrders : plainOrders;
    return this.watchRecords<Trade>(kind.trades, symbol, since, limit, (feeds) =>
      this.subscribeOrders('watchMyTrades', kind, feeds, query),
    );
  }

  private async subscribeOrders(
    methodName: string,
    { channel, access }: OrderKind,
    feeds: Feed[],
    params: Dict,
  ) {
    const [usualType, afterType] = this.handleOptionAndParams(params, methodName, 'type', 'ANY');
    const [marginMode, afterMode] = this.handleMarginModeAndParams(methodName, afterType);
    const type = this.translate({ future: 'futures' }, feeds[0]!.market?.type ?? usualType).toUpperCase();
    const instType = type === 'SPOT' && marginMode !== undefined ? 'MARGIN' : type;
    await this.authenticate({ access });
    return this.subscribe(access, feeds, () => ({ channel, instType, ...afterMode }));
  }

  handleOrders(client: StreamClient, message: Dict) {
    const kind = message.arg.channel === algoOrders.channel ? algoOrders : plainOrders;
    const orders = this.safeRecords(message, 'data').map((raw) => this.parseOrder(raw));
    // Each later update of an order repeats its last fill.
    const trades = orders
      .filter(({ info }) => info.tradeId)
      .map((order) => this.orderToTrade(order))
      .filter(({ id, symbol, order }) => this.myTrades?.hashmap[symbol!]?.[id!]?.order !== order);
    this.keepRecords(client, kind.trades, trades);
    this.keepRecords(client, kind.orders, orders);
  }

  /** The fill that the update of an order tells of. */
  orderToTrade({ id, symbol, type, side, info }: Order, market?: Market): Trade {
    const trade = {
      info,
      id: this.textOf(info, 'tradeId'),
      order: id,
      timestamp: this.safeInteger(info, 'fillTime'),
      symbol,
      type,
      side,
      takerOrMaker: info.execType === 'T' ? 'taker' : 'maker',
      price: this.textOf(info, 'fillPx'),
      amount: this.textOf(info, 'fillSz'),
      // The exchange writes what it takes as a negative number.
      fee: {
        cost: Precise.stringNeg(this.textOf(info, 'fillFee')),
        currency: this.safeCurrencyCode(this.textOf(info, 'fillFeeCcy')),
      },
    };
    const own = this.safeMarket(this.textOf(info, 'instId'), market, '-');
    return this.withKnownCost(this.safeTrade(trade, own));
  }

  override async watchPositions(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchKeptPositions('positions', symbols, since, limit, async (feeds) => {
      await this.authenticate(params);
      return this.subscribeMultiple('private', 'positions', feeds, { instType: 'ANY', ...params });
    });
  }

  /** A market can have a cross and an isolated position at once, on the same side or on both. */
  protected override positionMark() {
    return 'id' as const;
  }

  /** Snapshots come again and again, and in pages; what is open but not listed there has been closed. */
  handlePositions(client: StreamClient, message: Dict) {
    const { arg, eventType, lastPage } = message;
    const positions = this.safeRecords(message, 'data').map((raw) => this.parsePosition(raw));
    const topic = client.subscriptions[nameOf(arg)] ?? {};
    if (eventType !== 'snapshot' || lastPage === undefined) {
      topic.listed?.push(...positions);
      this.keepPositions(client, 'positions', positions);
      return;
    }
    if (this.safeInteger(message, 'curPage', 1) === 1) topic.listed = [];
    // What has changed since the snapshot began stands behind its pages.
    topic.listed?.unshift(...positions);
    if (!lastPage) return;
    this.keepPositions(client, 'positions', topic.listed ?? positions, {
      isComplete: topic.listed !== undefined,
      covers: (market) => this.isInScope(market, arg),
      isFor: ({ name }) => name === nameOf(arg),
    });
    delete topic.listed;
  }

  /** Whether the subscription is about positions in the market; those on margin are in spot markets. */
  private isInScope(market: Market, arg: Dict): boolean {
    const own = {
      instType: this.marginTypeOf(market.type),
      // An option that is not listed has no record, but its id begins with the name of its family.
      instFamily: market.info ? market.info.instFamily : market.id.split('-', 2).join('-'),
      instId: market.id,
    };
    return Object.entries(own).every(([name, value]) =>
      [undefined, 'ANY', value].includes(this.textOf(arg, name)),
    );
  }

  override async watchMyLiquidationsForSymbols(
    symbols?: Strings,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    return this.watchRecords<Liquidation>('myLiquidations', symbols, since, limit, async (feeds) => {
      this.marketSymbols(symbols, undefined, true, true);
      await this.authenticate();
      const [, query] = this.handleTriggerAndParams(params);
      return this.subscribe('private', feeds, () => ({ channel: 'balance_and_position' }), query);
    });
  }

  /** Of all that changes the account, only liquidations are read here. */
  handleBalanceAndPosition(client: StreamClient, message: Dict) {
    const entries = this.safeRecords(message, 'data').filter(({ eventType }) => eventType === 'liquidation');
    const liquidations = entries.map((entry) => this.parseWsMyLiquidation(entry));
    this.keepRecords(client, 'myLiquidations', liquidations);
  }

  parseWsMyLiquidation(entry: Dict, market?: Market): Liquidation {
    const position = this.recordOf(entry.posData);
    const own = this.safeMarket(this.textOf(position, 'instId'), market);
    const liquidation = {
      info: entry,
      symbol: own.symbol,
      contracts: this.textOf(position, 'pos'),
      price: this.textOf(entry, 'avgPx'),
      timestamp: this.safeInteger(position, 'uTime'),
    };
    return this.safeLiquidation(liquidation, own);
  }
}
