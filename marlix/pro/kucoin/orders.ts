/*
 * Watches an account's orders and fills on KuCoin and parses the messages that report them. Both
 * watch methods first ask whether the account is unified, then subscribe on the unified private
 * connection or on a classic one. On a classic account an order message can hold a fill as well,
 * so handleOrder passes it on to handleMyTrade before it stores the order. Results are kept as
 * 'orders', 'triggerOrders' or 'myTrades', and the watching and the handling side must use the
 * same word. Classic orders are also compared with the one already held, so that a late message
 * does not reopen an ended order.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { KucoinStreamBooks } from './books.ts';
import { partsOfTopic } from './core.ts';

/**
 * The keys are mostly the `type` of a message, which says what happened, not how the order stands:
 * a 'match' is one fill and leaves the order open until 'filled' arrives.
 */
const orderStatuses = {
  open: 'open',
  filled: 'closed',
  match: 'open',
  update: 'open',
  canceled: 'canceled',
  cancel: 'canceled',
  TRIGGERED: 'triggered',
};

/**
 * The ending 'advancedOrders' in both rows matters beyond subscribing: handleOrder knows trigger
 * orders by it.
 */
const orderChannels = {
  spot: { orders: '/spotMarket/tradeOrders', triggerOrders: '/spotMarket/advancedOrders' },
  contract: { orders: '/contractMarket/tradeOrders', triggerOrders: '/contractMarket/advancedOrders' },
};

/** Orders and own trades. A classic account has one connection for pairs and one for contracts. */
export class KucoinStreamOrders extends KucoinStreamBooks {
  protected async subscribePrivate(isContract: boolean, channel: string, feeds: Feed[], params: Dict) {
    const url = await this.negotiate(true, isContract);
    // `params` is spread last, so a `privateChannel` given by the caller wins over the one set
    // here.
    return this.subscribe(url, channel, feeds, { privateChannel: true, ...params });
  }

  /** With the parameter `trigger`, a classic account gives its trigger orders instead. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The markets must be loaded before the symbol can be looked up.
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [isUta, afterUta] = await this.handleUtaAndParams('watchOrders', params);
    const [type, afterType] = this.handleMarketTypeAndParams('watchOrders', market, afterUta);
    const [isTrigger, rest] = this.handleTriggerAndParams(afterType);
    if (isUta) {
      // With a symbol the channel is 'order' for that market. Without one it is 'orderAll', and
      // `symbol` stays undefined.
      const fields = { channel: market ? 'order' : 'orderAll', symbol: market?.id, tradeType: 'UNIFIED' };
      return this.watchRecords<Order>('orders', symbol, since, limit, async (feeds) =>
        this.subscribePrivateUta(await this.getUtaUrl(), feeds, fields, rest),
      );
    }
    // The kind picks the channel and also names the store, so trigger orders and ordinary ones are
    // watched apart.
    const kind = isTrigger ? 'triggerOrders' : 'orders';
    const isContract = this.isForContracts(type, market);
    const channel = orderChannels[isContract ? 'contract' : 'spot'][kind];
    return this.watchRecords<Order>(kind, symbol, since, limit, (feeds) =>
      this.subscribePrivate(isContract, channel, feeds, rest),
    );
  }

  handleOrder(client: StreamClient, message: Dict) {
    const { data } = message;
    // A `tradeId` marks a fill. The trade is stored first, and it is kept even if the order itself
    // is dropped below for want of a symbol.
    if (this.safeText(data, 'tradeId') !== undefined) this.handleMyTrade(client, message);
    const order = this.parseWsOrder(data);
    if (order.symbol === undefined) return;
    // Either sign is enough, a trigger price or the channel's ending, so an order without a
    // `stopPrice` is still filed rightly when it comes from the trigger channel.
    const isTrigger = order.triggerPrice || partsOfTopic(message)[0].endsWith('advancedOrders');
    const kind = isTrigger ? 'triggerOrders' : 'orders';
    // The last match may arrive after the word that the order has ended.
    const held = this.heldOrder(order.id, order.symbol, kind);
    const before = held?.status;
    // If the held order is 'closed', a late 'match', which reads as 'open', leaves it 'closed'. A
    // held 'canceled' withstands only 'open' and gives way to 'closed'.
    if (before === 'closed' || (before === 'canceled' && order.status === 'open')) order.status = before;
    // parseWsOrder gives no cost once something is filled. The cost of the held order is cleared
    // as well, so that an old figure does not stand beside a new filled amount.
    if (held && order.filled) held.cost = undefined;
    this.keepRecords(client, kind, [order]);
  }

  override parseWsOrder(raw: Dict, given?: Market): Order {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const status = this.parseWsOrderStatus(this.safeString(raw, 'type'));
    // Two cases count as canceled in spite of their type: an 'update' whose status is 'done',
    // which would otherwise read as 'open', and a trigger that reports `triggerSuccess` as false.
    // A missing `triggerSuccess` does not count.
    const isCanceled =
      (raw.type === 'update' && raw.status === 'done') ||
      (status === 'triggered' && raw.triggerSuccess === false);
    const order = {
      info: raw,
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString(raw, 'clientOid'),
      timestamp: this.timeOf(raw, 'orderTime', 'createdAt'),
      symbol: market.symbol,
      type: this.safeStringLower(raw, 'orderType'),
      side: this.safeStringLower(raw, 'side'),
      price: this.safeString2(raw, 'price', 'orderPrice'),
      triggerPrice: this.safeString(raw, 'stopPrice'),
      amount: this.safeString(raw, 'size'),
      filled: this.safeString(raw, 'filledSize'),
      status: isCanceled ? 'canceled' : status,
    };
    // safeOrder can work out a cost from price and filled amount: 2 filled at a limit of 100 would
    // give 200, even if the fills were cheaper.
    const parsed = this.safeOrder(order, market);
    // The limit price is not what was paid.
    return parsed.filled ? { ...parsed, cost: undefined } : parsed;
  }

  parseWsOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  handleUtaOrder(client: StreamClient, { d }: Dict) {
    // Fills are not looked for here, as the unified account reports them on a channel of its own,
    // which watchMyTrades subscribes to.
    const order = this.parseWsUtaOrder(d);
    if (order.symbol !== undefined) this.keepRecords(client, 'orders', [order]);
  }

  parseWsUtaOrder(raw: Dict, given?: Market): Order {
    const market = this.safeMarket(this.safeString(raw, 's'), given);
    const feeCost = this.safeText(raw, 'f');
    // Keys differ by case, as `s` for the symbol and `S` for the side. `remaining` is the sum of
    // `rS` and `cS`: '3' and '2' give '5', added as decimal strings and so without the rounding of
    // floating point.
    const order = {
      info: raw,
      id: this.safeString(raw, 'oi'),
      clientOrderId: this.safeString(raw, 'ci'),
      timestamp: this.timeOf(raw, 'O'),
      lastUpdateTimestamp: this.timeOf(raw, 'U'),
      status: this.parseOrderStatus(this.safeString(raw, 'os')),
      symbol: market.symbol,
      type: this.safeStringLower(raw, 'oT'),
      timeInForce: this.parseOrderTimeInForce(this.safeString(raw, 'tIF')),
      side: this.safeStringLower(raw, 'S'),
      price: this.safeString(raw, 'p'),
      average: this.safeString(raw, 'aP'),
      amount: this.safeString(raw, 'q'),
      filled: this.safeString(raw, 'fS'),
      remaining: Precise.stringAdd(this.safeText(raw, 'rS'), this.safeText(raw, 'cS')),
      triggerPrice: this.safeString(raw, 'tP'),
      takeProfitPrice: this.safeString(raw, 'pP'),
      stopLossPrice: this.safeString(raw, 'lP'),
      cost: this.safeString(raw, 'c'),
      fee: feeCost && { cost: feeCost, currency: this.safeCurrencyCode(this.safeString(raw, 'fC')) },
      reduceOnly: this.safeBool(raw, 'rO'),
      postOnly: this.safeBool(raw, 'pO'),
    };
    return this.safeOrder(order, market);
  }

  /** A classic account tells of its fills in the changes of its orders, unless `method` names another channel. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [isUta, afterUta] = await this.handleUtaAndParams('watchMyTrades', params);
    const market = this.marketOrNull(symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('watchMyTrades', market, afterUta);
    const isContract = this.isForContracts(type, market);
    // The setting for the kind of market is named first, then the general `method`. The default is
    // the channel that watchOrders uses too, and its fills reach 'myTrades' through handleOrder.
    const [channel, rest] = this.handleOptionAndParams2(
      afterType,
      'watchMyTrades',
      isContract ? 'contractMethod' : 'spotMethod',
      'method',
      orderChannels[isContract ? 'contract' : 'spot'].orders,
    );
    // The request names no market, even when the caller gave a symbol.
    const fields = { channel: 'execution.lite', tradeType: 'UNIFIED' };
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, async (feeds) =>
      isUta
        ? this.subscribePrivateUta(await this.getUtaUrl(), feeds, fields, rest)
        : this.subscribePrivate(isContract, channel, feeds, rest),
    );
  }

  handleMyTrade(client: StreamClient, { data }: Dict) {
    this.keepOwnTrade(client, this.parseWsTrade(data));
  }

  handleUtaMyTrade(client: StreamClient, { d }: Dict) {
    // The same parser reads the public trades of the unified streams, so a change to it affects
    // both.
    this.keepOwnTrade(client, this.parseWsUtaTrade(d));
  }

  private keepOwnTrade(client: StreamClient, trade: Trade) {
    // A trade whose market cannot be named is dropped, for either kind of account.
    if (trade.symbol !== undefined) this.keepRecords(client, 'myTrades', [trade]);
  }

  /** In the change of an order, `price` and `size` are those of the order. */
  override parseWsTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given, '-');
    // `matchPrice` is the sign of an order change. With price '100', size '5', matchPrice '99.5'
    // and matchSize '2' the trade is 2 at 99.5; without matchPrice, `price` and `size` are those
    // of the fill.
    const isOfOrder = this.safeString(raw, 'matchPrice') !== undefined;
    // The fee's currency is not read from the message: it is the market's settle currency, or the
    // quote where there is none.
    const trade = {
      info: raw,
      id: this.safeString(raw, 'tradeId'),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.timeOf(raw, 'ts', 'time'),
      symbol: market.symbol,
      type: this.safeString(raw, 'orderType'),
      side: this.safeString(raw, 'side'),
      takerOrMaker: this.safeString(raw, 'liquidity'),
      price: this.safeString(raw, isOfOrder ? 'matchPrice' : 'price'),
      amount: this.safeString(raw, isOfOrder ? 'matchSize' : 'size'),
      fee: {
        cost: this.safeString(raw, 'fee'),
        rate: this.safeString(raw, 'feeRate'),
        currency: market.settle ?? market.quote,
      },
    };
    return this.safeTrade(trade, market);
  }
}
