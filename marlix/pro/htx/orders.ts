import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Order, Str, Trade } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { Family } from '../../exchanges/htx/core.ts';
import { sideAndType } from '../../protocols/htx/spot.ts';
import { HtxStreamMarketData } from './marketData.ts';

/** Where a private call goes, and the params that are left for its message. */
export interface Route {
  type: string;
  /** Each has one private connection. */
  family: Family;
  params: Dict;
}

/** Orders and own trades. Where no symbol chooses the connection, the parameters `type` and `subType` do. */
export class HtxStreamOrders extends HtxStreamMarketData {
  protected routeOf(methodName: string, market: Market | undefined, params: Dict): Route {
    // A text under the name of an operation usually is its type, but here it may be its mode.
    const usualType = this.modeOption(methodName) && this.options.defaultType;
    const [type, afterType] = this.handleMarketTypeAndParams(methodName, undefined, params, usualType);
    const [subType, afterSubType] = this.handleSubTypeAndParams(methodName, undefined, afterType, 'linear');
    const [marginMode, { margin = marginMode, ...rest }] = this.handleMarginModeAndParams(
      methodName,
      afterSubType,
    );
    const inverse = type === 'swap' ? 'inverseSwap' : 'inverseFuture';
    const ofType = type === 'spot' ? 'spot' : subType === 'linear' ? 'linear' : inverse;
    const family = market ? this.familyOf(market) : ofType;
    if (family === 'linear' && margin === 'isolated') {
      throw new NotSupported(`${this.id} ${methodName}() does not support isolated margin in linear markets`);
    }
    return { type: market?.type ?? type, family, params: rest };
  }

  /** The number with which a spot channel chooses its events. */
  protected handleModeAndParams(methodName: string, params: Dict, usual: string): [string, Dict] {
    const [mode, rest] = this.handleOptionAndParams(params, methodName, 'mode', usual);
    return [this.safeString(params, 'mode') ?? this.modeOption(methodName) ?? mode, rest];
  }

  private modeOption(methodName: string): Str {
    const option = this.options[methodName];
    return typeof option === 'string' && /^\d+$/.test(option) ? option : undefined;
  }

  protected async subscribePrivate({ type, family }: Route, channel: string, feeds: Feed[], params: Dict) {
    const url = this.getUrlByMarketType(type, family === 'linear', true);
    await this.authenticate({ type, url, hostname: new URL(url).host });
    const topics = feeds.map((feed) => ({ ...feed, name: channel, family }));
    return this.subscribeTopics(url, topics, (_added, cid) => ({
      ...(type === 'spot' ? { action: 'sub', ch: channel } : { op: 'sub', topic: channel, cid }),
      ...params,
    }));
  }

  /** Linear contracts are named beside the topic: one, or "*" for all. */
  protected subscribeLinear(route: Route, topic: string, feeds: Feed[], params: Dict, id = '*') {
    return this.subscribePrivate(route, `${topic}.${id}`, feeds, { topic, contract_code: id, ...params });
  }

  /** For inverse contracts `orderType` is the word of the channel. */
  override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) => {
      const { market } = feeds[0]!;
      const route = this.routeOf('watchOrders', market, params);
      if (route.type !== 'spot') return this.subscribeContractOrders(route, 'orders', feeds);
      return this.subscribePrivate(route, `orders#${channelIdOf(market)}`, feeds, route.params);
    });
  }

  /** The fills of inverse contracts come with their orders. */
  override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.watchRecords<Trade>('myTrades', symbol, since, limit, (feeds) => {
      const { market } = feeds[0]!;
      const route = this.routeOf('watchMyTrades', market, params);
      if (route.type !== 'spot') return this.subscribeContractOrders(route, 'trade', feeds);
      const [mode, rest] = this.handleModeAndParams('watchMyTrades', route.params, '0');
      return this.subscribePrivate(route, `trade.clearing#${channelIdOf(market)}#${mode}`, feeds, rest);
    });
  }

  /** Inverse futures have one channel for all terms of a coin. */
  private subscribeContractOrders(route: Route, linearTopic: string, feeds: Feed[]) {
    const { market } = feeds[0]!;
    const [word, rest] = this.handleParamString(
      route.params,
      'orderType',
      this.options.orderType ?? 'orders',
    );
    if (route.family === 'linear') {
      if (word === 'orders') return this.subscribeLinear(route, linearTopic, feeds, rest, market?.id);
      throw new NotSupported(`${this.id} has no topic ${word} for linear contracts`);
    }
    const id = route.family === 'inverseFuture' && market ? market.baseId.toLowerCase() : channelIdOf(market);
    return this.subscribePrivate(route, `${word}.${id}`, feeds, rest);
  }

  /** A frame of spot or linear contracts holds its record in `data`; that of an inverse one is the order itself. */
  handleOrder(client: StreamClient, message: Dict) {
    const raw = this.safeDict(message, 'data', message);
    const market = this.safeMarket(this.safeString2(raw, 'contract_code', 'symbol'));
    if (market.symbol === undefined) return;
    const order = this.parsePushedOrder(raw, market);
    const ofOrder = { order: order.id, type: order.type, side: order.side };
    const trades = this.safeRecords(raw, 'trade').map((fill) => ({
      ...this.parseTrade(fill, market),
      ...ofOrder,
    }));
    this.keepRecords(client, 'myTrades', trades);
    this.keepRecords(client, 'orders', [order]);
  }

  private parsePushedOrder(raw: Dict, market: Market): Dict {
    if (market.linear) {
      const order = this.parseOrder(raw, market);
      // One that meets several others at once is told as filled with each of them.
      return order.status === 'closed' && order.remaining ? { ...order, status: 'open' } : order;
    }
    return raw.eventType === 'trade' ? this.parseFilledOrder(raw, market) : this.parseWsOrder(raw, market);
  }

  override parseWsOrder(raw: Dict, given?: Market): Order {
    const market = this.safeMarket(this.safeString2(raw, 'contract_code', 'symbol'), given);
    const { side, type } = sideAndType(raw);
    const isByCost = isSpotMarketBuy(raw, market);
    // What a contract order has paid stands below zero. It counts for all fills, the frame's trades only for the last.
    const feeCost = Precise.stringAbs(this.safeText(raw, 'fee'));
    const fee = feeCost && {
      cost: feeCost,
      currency: this.safeCurrencyCode(this.safeString(raw, 'fee_asset')),
    };
    const order = {
      info: raw,
      id: this.safeString2(raw, 'orderId', 'order_id'),
      clientOrderId: this.safeString2(raw, 'clientOrderId', 'client_order_id'),
      timestamp: this.safeInteger2(raw, 'orderCreateTime', 'created_at'),
      lastTradeTimestamp: this.safeInteger2(raw, 'lastActTime', 'ts'),
      symbol: market.symbol,
      type: type?.toLowerCase() ?? this.inverseTypeOf(raw),
      side: side?.toLowerCase(),
      price: this.safeString2(raw, 'orderPrice', 'price'),
      amount: this.safeString2(raw, 'orderSize', 'volume'),
      filled: isByCost ? undefined : this.safeString2(raw, 'execAmt', 'trade_volume'),
      cost: isByCost ? this.safeString(raw, 'execAmt') : this.turnoverOf(raw, market),
      average: this.safeString(raw, 'trade_avg_price'),
      postOnly: this.postOnlyOf(raw),
      reduceOnly: this.reduceOnlyOf(raw),
      status: this.parseOrderStatus(this.safeString2(raw, 'orderStatus', 'status')),
      ...(fee && { fee, fees: [fee] }),
      trades: this.safeList(raw, 'trade'),
    };
    return this.safeOrder(order, market);
  }

  /** What one fill tells of its spot order. */
  private parseFilledOrder(raw: Dict, market: Market): Dict {
    const trade = this.parseOrderTrade(raw, market);
    const isOpen = Precise.stringGt(this.safeString(raw, 'remainAmt'), '0');
    const status = this.parseOrderStatus(this.safeString2(raw, 'orderStatus', 'status'));
    const executed = this.safeNumber(raw, 'execAmt');
    const order = {
      info: raw,
      id: trade.order,
      symbol: market.symbol,
      status: status ?? (isOpen ? 'open' : 'closed'),
      ...(isSpotMarketBuy(raw, market)
        ? { cost: executed }
        : { filled: executed, remaining: this.safeNumber(raw, 'remainAmt') }),
      price: this.safeNumber(raw, 'orderPrice'),
      amount: this.safeNumber(raw, 'orderSize'),
    };
    return this.orderWithFill(order, trade);
  }

  parseOrderTrade(raw: Dict, market: Market): Trade {
    return this.safeTrade({ ...this.termsOfFill(raw, market), ...sideAndType(raw) }, market);
  }

  /** In one of its modes the channel also tells of cancellations, which are no trades. */
  handleMyTrade(client: StreamClient, { data }: Dict) {
    if (this.safeString(data, 'tradeId') === undefined) return;
    const trade = this.parseWsTrade(data);
    if (trade.symbol !== undefined) this.keepRecords(client, 'myTrades', [trade]);
  }

  handleLinearTrades(client: StreamClient, message: Dict) {
    const trades = this.safeRecords(message, 'data').map((raw) => this.parseTrade(raw));
    this.keepRecords(client, 'myTrades', trades);
  }

  override parseWsTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const currency = this.safeCurrencyCode(this.safeText(raw, 'feeCurrency'));
    const trade = {
      ...this.termsOfFill(raw, market),
      side: this.safeString2(raw, 'side', 'orderSide'),
      type: this.safeString(raw, 'orderType')?.split('-')[1],
      fee: currency && { cost: this.safeString(raw, 'transactFee'), currency },
    };
    return this.safeTrade(trade, market);
  }

  private termsOfFill(raw: Dict, market: Market): Dict {
    const isTaker = this.safeBool(raw, 'aggressor');
    return {
      info: raw,
      id: this.safeString(raw, 'tradeId'),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger(raw, 'tradeTime'),
      symbol: market.symbol,
      price: this.safeString(raw, 'tradePrice'),
      amount: this.safeString(raw, 'tradeVolume'),
      takerOrMaker: isTaker === undefined ? undefined : isTaker ? 'taker' : 'maker',
    };
  }
}

/** It counts in quote money: what it may spend, what it has spent, and what is left of that. */
function isSpotMarketBuy(raw: Dict, market: Market): boolean {
  const { side, type } = sideAndType(raw);
  return market.spot && side === 'buy' && type === 'market';
}

const channelIdOf = (market: Market | undefined) => market?.id.toLowerCase() ?? '*';
