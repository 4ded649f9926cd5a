/*
 * Reads orders from the indexer and cancels them by messages signed and sent to the chain. The
 * open and closed lists are `fetchOrders` with a status filled in, and parsing is inherited. Both
 * kinds of cancel resolve the market to its pair number, have `expiryOfCancel` work out how long
 * the cancel stays valid, and finish in `broadcastCancel`. The order flags tie the steps together:
 * they are part of the order's identity and decide whether a block or a time ends the cancel.
 */
import type { CosmosMessage } from '../../base/chains/cosmos.ts';
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import { orderFlags } from './orderRequests.ts';
import { DydxOrders } from './orders.ts';

/** Lists orders and cancels them. */
export class DydxOrderQueries extends DydxOrders {
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseFoundOrder(await this.indexerGetOrdersOrderId({ orderId: id, ...params }));
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Address and subaccount are settled before the markets are loaded. They come ahead of `query`
    // in the request, so leftover parameters can override them.
    const [address, rest] = this.handlePublicAddress('fetchOrders', params);
    const [subaccountNumber, query] = this.handleSubaccountAndParams('fetchOrders', rest);
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = { address, subaccountNumber, ticker: market?.id, limit, ...query };
    return this.parseOrders(await this.indexerGetOrders(request), market, since, limit);
  }

  /** With the parameter `trigger` it lists the orders that wait for their trigger. */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    // The caller's own `status` wins, as `query` is spread after the default.
    return this.fetchOrders(symbol, since, limit, { status: isTrigger ? 'UNTRIGGERED' : 'OPEN', ...query });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Closed means filled here; canceled orders are not asked for unless the caller passes another
    // `status`.
    return this.fetchOrders(symbol, since, limit, { status: 'FILLED', ...params });
  }

  /**
   * `id` is the order's client id, unless the parameter `clientOrderId` names that. It means a long-term order, with
   * `trigger` a conditional one, and with `orderFlags` 0 a short-term one.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const clobPairId = this.clobPairIdOf(this.market(symbol));
    const named = this.safeUint32(params, ['clientOrderId', 'clientId']);
    // An id with a hyphen is one of the indexer's UUIDs, as `createOrderIdFromParts` makes them.
    // It is a hash, so the client id can't be got back from it. When the client id is named as a
    // parameter, the form of `id` doesn't matter.
    if (named === undefined && this.numberToString(id).includes('-')) {
      throw new NotSupported(
        `${this.id} cancelOrder() cancelling using id is not currently supported, please use provide the clientOrderId parameter.`,
      );
    }
    const clientId = named ?? this.safeUint32({ id }, ['id']);
    // Only the values are taken from these two handlers. The full `params` stay in use, because
    // the flags and the expiry are read from them below.
    const [number] = this.handleSubaccountAndParams('cancelOrder', params);
    const [isTrigger] = this.handleTriggerAndParams(params);
    // An explicit `orderFlags` beats `trigger`. The flags must be those the order was placed with:
    // for an IOC limit order without a trigger that is 0, so the default of 64 would name a
    // different order.
    const flags = this.safeInteger(params, 'orderFlags', orderFlags[isTrigger ? 'conditional' : 'longTerm']);
    const expiry = await this.expiryOfCancel('cancelOrder', flags, params);
    return this.broadcastCancel('cancelOrder', (owner) => ({
      typeUrl: '/dydxprotocol.clob.MsgCancelOrder',
      value: {
        orderId: { subaccountId: { owner, number }, clientId, orderFlags: flags, clobPairId },
        ...expiry,
      },
    }));
  }

  /** Short-term orders only, named by the parameter `clientOrderIds`. */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const clobPairId = this.clobPairIdOf(this.market(symbol));
    const clientIds = this.safeList(params, 'clientOrderIds');
    if (clientIds === undefined)
      throw new NotSupported(`${this.id} cancelOrders only support clientOrderIds.`);
    const [number] = this.handleSubaccountAndParams('cancelOrders', params);
    // The batch message takes short-term orders alone, so the flags are fixed and the expiry is
    // always a block.
    const expiry = await this.expiryOfCancel('cancelOrders', orderFlags.shortTerm, params);
    const order = await this.broadcastCancel('cancelOrders', (owner) => ({
      typeUrl: '/dydxprotocol.clob.MsgBatchCancel',
      value: { subaccountId: { owner, number }, shortTermCancels: [{ clientIds, clobPairId }], ...expiry },
    }));
    // One message cancels the whole batch, so the list holds a single order with the chain's
    // answer, not one for each client id.
    return [order];
  }

  private async expiryOfCancel(methodName: string, flags: number, params: Dict): Promise<Dict> {
    // This check comes first because any unknown flag would otherwise be handled as a long-term
    // order by the branches below.
    if (!Object.values(orderFlags).includes(flags)) {
      throw new InvalidOrder(`${this.id} invalid orderFlags, allowed values are (0, 64, 32).`);
    }
    const goodTilBlock = this.safeInteger(params, 'goodTillBlock');
    if (flags === orderFlags.shortTerm) {
      // The height is fetched only if the caller gave no `goodTillBlock`. At height 1000 the
      // cancel is good until block 1020.
      return { goodTilBlock: goodTilBlock ?? this.lastShortTermBlock(await this.fetchLatestBlockHeight()) };
    }
    const goodTilBlockTime = this.expiryTime(methodName, params);
    if (goodTilBlockTime === undefined) {
      throw new ArgumentsRequired(
        `${this.id} goodTillBlockTimeInSeconds is required in params for long term or conditional order.`,
      );
    }
    // Tested for truthiness, so an explicit 0 passes just like a missing value.
    if (goodTilBlock) {
      throw new InvalidOrder(`${this.id} goodTillBlock should be 0 for long term or conditional order.`);
    }
    return { goodTilBlockTime };
  }

  private async broadcastCancel(
    methodName: string,
    messageOf: (owner: string) => CosmosMessage,
  ): Promise<Order> {
    const response = await this.broadcast(await this.loadSigner(), messageOf(this.getWalletAddress()));
    // The acceptance check has to precede the return, as the order returned carries no status of
    // its own, only the raw result in `info`.
    this.requireOrderProof(this.isAccepted(response), methodName);
    return this.safeOrder({ info: response.result });
  }
}
