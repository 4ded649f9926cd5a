/*
 * Turns unified orders, edits and cancels into the exchange's compact actions and signs them,
 * leaving the sending to its callers. An order passes from the batch check through
 * `createOrderRequest`, which settles price, amount and kind; attached exits pass through the same
 * method as orders of the opposite side. The whole batch then gets one grouping and one set of
 * signing terms, so orders that disagree on these are refused before signing. Symbols are looked
 * up on the way, so markets must be loaded first.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { harmlessParams } from '../../base/exchange/transport/retries.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  EditOrderRequest,
  Num,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { HyperliquidBalance } from './balance.ts';
import type { ActionTerms, SignedAction } from './signing.ts';

/**
 * The keys are upper case because the asked value is raised before the lookup. PO and ALO are two
 * names for the same post-only order.
 */
const ownTimesInForce = { GTC: 'Gtc', IOC: 'Ioc', PO: 'Alo', ALO: 'Alo' };

/** In the order in which they are sent. */
const exits = ['takeProfit', 'stopLoss'] as const;

/** Builds and signs orders, edits and cancels, and sends nothing. */
export class HyperliquidOrderRequests extends HyperliquidBalance {
  /** The arguments of one order as the only entry of a batch, and that batch's parameters. */
  parseCreateEditOrderArgs(
    id: Str,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): [order: EditOrderRequest, params: Dict] {
    // The account is lifted from the order to the batch, where termsOfBatch finds it for the
    // signature.
    const [vaultAddress, rest] = this.handleVaultAddress('createOrder', params);
    const order = { id: id!, symbol: this.symbol(symbol), type, side, amount, price, params: rest };
    return [order, vaultAddress ? { vaultAddress } : {}];
  }

  /**
   * One order as actions hold it. A market order is an immediate limit order, `slippage` away from its price, or from the
   * trigger that it waits for.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num | string,
    price?: Num | string,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const isMarket = type.toLowerCase() === 'market';
    const isBuy = side.toLowerCase() === 'buy';
    // The names taken out here are read further down from `params` itself; they are split off so
    // that the check below sees only the remaining ones.
    const { triggerPrice, stopPrice, stopLossPrice, takeProfitPrice, timeInForce, postOnly, ...rest } =
      params;
    this.refuseUnreadParameters('createOrder', rest, 'reduceOnly');
    this.refuseSeveralTriggers('createOrder', params);
    this.checkRequiredArgument('createOrder', amount, 'amount');
    // Slippage comes before rounding, so the price that is sent already obeys the exchange's
    // digits. A limit price goes straight to the rounding.
    const bound = isMarket ? this.slippagePrice(price, isBuy, params) : price;
    const limitPrice = this.priceToPrecision(symbol, bound);
    this.checkRequiredArgument('createOrder', limitPrice, 'price');
    return {
      a: this.assetOf(market),
      b: isBuy,
      p: limitPrice,
      s: this.amountToPrecision(symbol, amount),
      r: Boolean(params.reduceOnly),
      t: this.kindOfOrder(symbol, isMarket, params),
      c: this.safeString2(params, 'clientOrderId', 'client_id'),
    };
  }

  private slippagePrice(price: Num | string, isBuy: boolean, params: Dict): Str {
    const start = this.startOfSlippage(price, isBuy, params);
    if (start === undefined) {
      throw new ArgumentsRequired(
        `${this.id}  market orders require price to calculate the max slippage price. Default slippage can be set in options (default is 5%).`,
      );
    }
    // The slippage is a fraction, and the order's own goes before the default. With 0.05 and a
    // start of 100, a buy is bounded at 105 and a sell at 95.
    const slippage = this.safeText(params, 'slippage') ?? this.safeString(this.options, 'defaultSlippage');
    const factor = isBuy ? Precise.stringAdd('1', slippage) : Precise.stringSub('1', slippage);
    return Precise.stringMul(start, factor);
  }

  /** A price beyond the trigger of a stop gives it more room. */
  private startOfSlippage(price: Num | string, isBuy: boolean, params: Dict): Str {
    const [trigger, tpsl] = this.triggerOf(params);
    const named = this.isEmptyString(price) ? undefined : this.numberToString(price);
    if (trigger === undefined) return named;
    // A take-profit starts from its trigger even when a price is given, and so does a stop without
    // a price.
    if (named === undefined || tpsl === 'tp') return trigger;
    // The price counts only if it lies further in the direction of the trade. For a sell stop at
    // 100, a price of 98 gives a start of 98, while 103 is ignored and 100 stays.
    return isBuy ? Precise.stringMax(named, trigger) : Precise.stringMin(named, trigger);
  }

  private triggerOf(params: Dict): [trigger: Str, tpsl: 'tp' | 'sl'] {
    const takeProfitPrice = this.safeText(params, 'takeProfitPrice');
    // A take-profit price goes first; the other three names all make a stop, so a plain
    // `triggerPrice` is sent as "sl".
    if (takeProfitPrice !== undefined) return [takeProfitPrice, 'tp'];
    return [this.safeStringN(params, ['stopLossPrice', 'triggerPrice', 'stopPrice']), 'sl'];
  }

  private kindOfOrder(symbol: string, isMarket: boolean, params: Dict): Dict {
    const [trigger, tpsl] = this.triggerOf(params);
    if (trigger === undefined) return { limit: { tif: this.timeInForceOf(isMarket, params) } };
    // A trigger order has no field for the time in force, so these two would be lost without a
    // word; they are handed to the check instead.
    this.refuseUnreadParameters('createOrder', {
      timeInForce: params.timeInForce,
      postOnly: params.postOnly,
    });
    return { trigger: { isMarket, triggerPx: this.priceToPrecision(symbol, trigger), tpsl } };
  }

  private timeInForceOf(isMarket: boolean, params: Dict): string {
    // A market order is sent as a limit order and would rest in the book if it were not immediate,
    // hence IOC as its default.
    const asked = this.safeStringUpper(params, 'timeInForce') || (isMarket ? 'IOC' : 'GTC');
    const word = this.safeString(ownTimesInForce, asked);
    if (word === undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support the timeInForce ${asked}`);
    }
    // Post-only can also be asked for by its own parameter, which then replaces the word found,
    // such as Gtc.
    return this.isPostOnly(isMarket, word === 'Alo', params) ? 'Alo' : word;
  }

  createOrdersRequest(orders: OrderRequest[], params: Dict = {}): SignedAction {
    this.checkRequiredCredentials();
    this.checkBatch('createOrders', orders, params);
    // Orders without exits have no say in the grouping. If none has exits it is "na", and the
    // batch's own `grouping` parameter, when given, must be the same as the one found.
    const [grouping = 'na', ...others] = orders.flatMap((order) => this.groupingOf(order.params) ?? []);
    if ([...others, this.safeString(params, 'grouping', grouping)].some((asked) => asked !== grouping)) {
      throw new NotSupported(`${this.id} createOrders() requires all orders to have the same grouping`);
    }
    // The fee is named only if the option is exactly true; any other value leaves the builder out
    // of the action.
    const builder = this.options.approvedBuilderFee === true ? this.builderAddress() : undefined;
    // An order may become several entries here, its own followed by its exits. The batch's
    // slippage is set first, so an order's own replaces it.
    const action = {
      type: 'order',
      orders: orders.flatMap((order) =>
        this.withExits(order, { slippage: params.slippage, ...order.params }),
      ),
      grouping,
      builder: builder && { b: builder.toLowerCase(), f: this.safeInteger(this.options, 'feeInt', 10) },
    };
    // The singular name is passed because termsOfBatch adds the "s" in its messages.
    return this.l1Request(action, this.termsOfBatch('createOrder', orders, params));
  }

  /** How the attached exits of an order are tied to it: to its fill, or to the whole position. */
  private groupingOf(params: Dict = {}): Str {
    if (!exits.some((name) => params[name])) return undefined;
    const grouping = this.safeString(params, 'grouping', 'normalTpsl');
    if (grouping === 'normalTpsl' || grouping === 'positionTpsl') return grouping;
    throw new NotSupported(`${this.id} only support grouping normalTpsl and positionTpsl.`);
  }

  private withExits(order: OrderRequest, params: Dict): Dict[] {
    const { symbol, type, side, amount, price } = order;
    // The exits are taken out of the parent's parameters, as they become orders of their own and
    // the parent does not read them.
    const own = this.omit(params, exits);
    const attached = exits
      .filter((name) => params[name])
      .map((name) => this.exitRequest(name, order, params));
    if (this.groupingOf(params) !== 'positionTpsl') {
      return [this.createOrderRequest(symbol, type, side, amount, price, own), ...attached];
    }
    // The exits of a position go alone: the order only tells its side.
    this.refuseUnreadParameters('createOrder', own, 'reduceOnly');
    return attached;
  }

  private exitRequest(name: (typeof exits)[number], order: OrderRequest, params: Dict): Dict {
    const exit = params[name];
    const isOfPosition = this.groupingOf(params) === 'positionTpsl';
    const trigger = this.safeString2(exit, 'triggerPrice', 'stopPrice');
    const price = this.safeString2(exit, 'price', `${name}Price`);
    // A fast fall would leave a limit order at the trigger's price behind.
    const usualType = price === undefined ? 'market' : 'limit';
    // An exit of the whole position is a market order whatever was asked, and its amount below is
    // 0, which amountToPrecision lets through.
    const type = isOfPosition ? 'market' : this.safeStringLower(exit, 'type', usualType);
    this.checkRequiredArgument('createOrder', trigger, `${name}.triggerPrice`);
    this.checkRequiredArgument('createOrder', type, `${name}.type`, ['limit', 'market']);
    // The trigger is handed over as `takeProfitPrice` or `stopLossPrice`, the names by which
    // triggerOf tells the two apart. Without a price of its own, a limit exit rests at its
    // trigger.
    return this.createOrderRequest(
      order.symbol,
      type,
      order.side.toLowerCase() === 'buy' ? 'sell' : 'buy',
      isOfPosition ? 0 : order.amount,
      price ?? trigger,
      { [`${name}Price`]: trigger, reduceOnly: true, slippage: params.slippage },
    );
  }

  editOrdersRequest(orders: EditOrderRequest[], params: Dict = {}): SignedAction {
    this.checkRequiredCredentials();
    this.checkBatch('editOrders', orders, params);
    const modifies = orders.map(({ id, symbol, type, side, amount, price, params: own }) => {
      // Side and type are checked here because createOrderRequest calls text methods on both and
      // would fail with a less helpful error.
      this.checkRequiredArgument('editOrder', side, 'side');
      this.checkRequiredArgument('editOrder', type, 'type');
      return {
        oid: this.orderIdAsNumber('editOrder', id),
        order: this.createOrderRequest(symbol, type, side, amount, price, {
          slippage: params.slippage,
          ...own,
        }),
      };
    });
    const terms = this.termsOfBatch('editOrder', orders, params);
    // The mark holds for the whole batch, so one order that has no trigger or does not reduce is
    // enough to leave it out.
    const areExits = modifies.every(({ order }) => order.t.trigger && order.r);
    // Only with the mark `a` does the exchange change stops that reduce a position.
    const action = { type: 'batchModify', modifies, a: areExits || undefined };
    return this.l1Request(action, terms);
  }

  private checkBatch(methodName: string, orders: OrderRequest[], params: Dict): void {
    this.refuseUnreadParameters(methodName, params);
    const named = orders.filter((order) => this.safeString2(order.params, 'clientOrderId', 'client_id'));
    // Either none or all of the orders have a client id; two out of three are refused.
    if (named.length === 0 || named.length === orders.length) return;
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() all orders must have clientOrderId if at least one has a clientOrderId`,
    );
  }

  /** One signature covers the batch, so all its orders are for one account, and have one deadline. */
  private termsOfBatch(methodName: string, orders: OrderRequest[], params: Dict): ActionTerms {
    const shared = this.termsOfAction(methodName, params);
    // An order's own account and deadline go before those of the batch, which fill in only where
    // the order has none.
    const terms = orders.map(({ params: own }) => ({
      vaultAddress:
        this.formatVaultAddress(this.safeString2(own, 'vaultAddress', 'subAccountAddress')) ??
        shared.vaultAddress,
      expiresAfter: this.safeInteger(own, 'expiresAfter') ?? shared.expiresAfter,
    }));
    // Addresses are compared without regard to case. An order with no account at all counts as
    // different from one that names a vault, so the two cannot share a batch.
    if (new Set(terms.map(({ vaultAddress }) => vaultAddress?.toLowerCase())).size > 1) {
      throw new NotSupported(`${this.id} ${methodName}s() requires all orders to be for the same account`);
    }
    if (new Set(terms.map(({ expiresAfter }) => expiresAfter)).size > 1) {
      throw new NotSupported(`${this.id} ${methodName}s() requires all orders to have the same expiresAfter`);
    }
    // All entries agree by now, so the first speaks for the batch; an empty batch has no terms.
    return terms[0] ?? {};
  }

  /** The parameter `clientOrderId`, one or a list, takes the place of the ids. */
  cancelOrdersRequest(ids: string[], symbol: Str, params: Dict = {}): SignedAction {
    const asset = this.assetOf(this.market(symbol));
    const clientIds = this.safeValue2(params, 'clientOrderId', 'client_id');
    // The two actions name their fields differently: `a` and `o` for order numbers, `asset` and
    // `cloid` for client ids. A single client id is wrapped and flattened, so it takes the same
    // path as a list, and `ids` is then not read at all.
    const action =
      clientIds === undefined
        ? {
            type: 'cancel',
            cancels: ids.map((id) => ({ a: asset, o: this.orderIdAsNumber('cancelOrders', id) })),
          }
        : { type: 'cancelByCloid', cancels: [clientIds].flat().map((cloid) => ({ asset, cloid })) };
    return {
      ...this.l1Request(action, this.termsOfAction('cancelOrders', params)),
      ...harmlessParams(),
    };
  }
}
