/*
 * Turns orders into entries of one signed transaction, cancels them the same way, and lists the
 * open ones. `createOrder` is a batch of one: it settles the account and passes a single
 * description to `createOrders`, where `createOrderRequest` checks and shapes each entry before
 * `transact` builds, signs and submits. Transactions name the account by id, while the list of
 * open orders wants its number.
 */
import { NotSupported } from '../../base/errors.ts';
import type {
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { accountKeys } from './core.ts';
import { AftermathMarketData } from './marketData.ts';

/** Places, cancels and lists orders. */
export class AftermathOrders extends AftermathMarketData {
  /** Of the parameters it takes `account` and `reduceOnly`. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const [account, query] = this.handleAccountIdAndParams('createOrder', params);
    const description = this.parseCreateEditOrderArgs(undefined, symbol, type, side, amount, price, query);
    // With the parameters `accountId` 7 and `reduceOnly` true, the description keeps only
    // `reduceOnly`, and the batch gets `account` 7.
    const [order] = await this.createOrders([description], { account });
    return this.requireOrderId(order!);
  }

  protected override async checkNewOrder(...order: Parameters<AftermathOrders['createOrder']>) {
    await this.loadMarkets();
    const [symbol, type, side, amount, price, given = {}] = order;
    const [account, params] = this.handleAccountIdAndParams('createOrder', given);
    // The entry is built only for the errors it may throw, and then dropped; no transaction is
    // started.
    this.createOrderRequest({ symbol, type, side, amount, price, params }, account);
  }

  parseCreateEditOrderArgs(
    id: Str,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): OrderRequest & { id?: string } {
    return { ...(id && { id }), symbol: this.symbol(symbol), type, side, amount, price, params };
  }

  /** All in one transaction, and so for one `account`. */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const [accountId, query] = this.handleAccountIdAndParams('createOrders', params);
    // The entries are made before `transact` is entered, so one refused order stops the whole
    // batch before the venue builds anything.
    const response = await this.transact('CreateOrders', {
      accountId,
      orders: orders.map((order) => this.createOrderRequest(order, accountId)),
      deallocateFreeCollateral: false,
      ...this.refuseUnreadParameters('createOrders', query),
    });
    return this.requireOrderIds(this.parseSubmittedOrders(response));
  }

  /** One entry of a transaction for the account. */
  createOrderRequest(order: OrderRequest, accountId?: string | number): Dict {
    const { symbol, amount, price, params, ...others } = order;
    this.checkRequiredArgument('createOrder', amount, 'amount');
    if (order.type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    const [reduceOnly, rest] = this.handleParamBool(params ?? {}, 'reduceOnly');
    this.refuseUnreadParameters('createOrder', rest);
    // The entry below takes nothing from `rest`, so without this refusal the order would go out
    // lacking its client id.
    if (this.safeText(rest, 'clientOrderId') !== undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support the parameter clientOrderId`);
    }
    // Compared as text: an order's '7' agrees with account 7, while 8 is refused. If the batch has
    // no account, any account on an order is refused too.
    const ownAccount = this.safeStringN(rest, accountKeys);
    if (ownAccount !== undefined && ownAccount !== String(accountId)) {
      throw new NotSupported(
        `${this.id} createOrders() takes the account from its own params, not from an order's`,
      );
    }
    // `others` brings type and side along unchanged. A price is rounded and sent whenever one is
    // given, also for a market order; only limit orders must have one.
    return {
      reduceOnly,
      ...this.refuseUnreadParameters('createOrder', others, 'reduceOnly'),
      chId: this.marketId(symbol),
      amount: this.parseToNumeric(this.amountToPrecision(symbol, amount)),
      price: this.valueIsDefined(price)
        ? this.parseToNumeric(this.priceToPrecision(symbol, price!))
        : undefined,
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const [order] = await this.cancelOrders([id], symbol, params);
    return order!;
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const chId = this.market(symbol).id;
    const [accountId] = this.handleAccountIdAndParams('cancelOrders', params);
    // One `chId` covers all the ids, so orders of two markets take two calls.
    const response = await this.transact('CancelOrders', { accountId, chId, orderIds: ids });
    return this.requireOrderIds(this.parseSubmittedOrders(response), 'cancelOrders');
  }

  /** Only a list counts: the keys of any other answer would pass for order ids. */
  private parseSubmittedOrders(response: unknown): Order[] {
    // An object as answer gives an empty list, which the callers then pass to `requireOrderIds`.
    return Array.isArray(response) ? this.parseOrders(response) : [];
  }

  /** Needs the `symbol`, and the parameter or option `accountNumber`. It always gives all open orders of the market. */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const chId = this.market(symbol).id;
    const [accountNumber, query] = this.handleAccountNumberAndParams('fetchOpenOrders', params);
    return this.parseOrders(await this.privatePostMyPendingOrders({ chId, accountNumber, ...query }));
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // `info` comes last, so it holds the whole record even if that has an `info` of its own.
    return this.safeOrder({ ...raw, info: raw }, market);
  }
}
