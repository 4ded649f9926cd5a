import type { Dict } from '../../records.ts';
import { hasOpenOutcome, isCutAnswer, wasTurnedAway } from '../../refusals.ts';
import { isPlain } from '../../support/index.ts';
import { wrapOperation } from '../../wrapping.ts';
import type { Params } from '../setup/settings.ts';
import { listCallOf } from './listCalls.ts';
import { ResponsesLink } from './responses.ts';

/** The unified operations that move money, each with the place of `params` among its arguments. */
const placesOfParams: { [operation: string]: number } = {
  withdraw: 4,
  transfer: 4,
  borrowCrossMargin: 2,
  repayCrossMargin: 2,
  borrowIsolatedMargin: 3,
  repayIsolatedMargin: 3,
  addMargin: 2,
  reduceMargin: 2,
  setMargin: 2,
  createConvertTrade: 4,
};

/** The same for the operations that place or change orders. Without a place, the last dictionary is their `params`. */
const placesOfOrderParams: { [operation: string]: number | undefined } = {
  createOrder: 5,
  createOrders: 1,
  editOrder: 6,
  editOrders: 1,
  createTwapOrder: 4,
  closePosition: 2,
  closeAllPositions: 0,
  createSpotOrder: undefined,
  createSpotOrders: undefined,
  createContractOrder: undefined,
  createContractOrders: undefined,
  createSwapOrder: undefined,
  createUtaOrder: undefined,
  createUtaOrders: undefined,
  editSpotOrder: undefined,
  editContractOrder: undefined,
  editOrderWithClientOrderId: undefined,
};

/** The same for the operations that only take orders away. */
const placesOfCancelParams: { [operation: string]: number } = {
  cancelOrder: 2,
  cancelOrders: 2,
  cancelOrdersForSymbols: 1,
  cancelAllOrders: 1,
};

/** The same for the operations that read a single thing, or all that stands now; some exchanges are asked by POST. */
const placesOfReadParams: { [operation: string]: number } = {
  fetchBalance: 0,
  fetchOrder: 2,
  fetchOpenOrder: 2,
  fetchClosedOrder: 2,
  fetchPosition: 1,
  fetchPositions: 1,
  fetchTime: 0,
  fetchMarkets: 0,
  fetchCurrencies: 0,
  fetchAccounts: 0,
  fetchTicker: 1,
  fetchTickers: 1,
  fetchOrderBook: 2,
  fetchTradingFee: 1,
  fetchTradingFees: 0,
  fetchDeposit: 2,
  fetchWithdrawal: 2,
  fetchTransactionFee: 1,
  fetchDepositWithdrawFee: 1,
};

/** All that tells of a bare endpoint call. */
const moneyPath = /withdraw|transfer|borrow|loan|repay/i;
const anyOf = (words: string) => new RegExp(words.trim().split(/\s+/).join('|'), 'i');

/** Of those by POST: they place an order, or spend money under another name. */
const orderPath = anyOf(String.raw`
  order(?!ly) trade buy sell place close accept execute
  conver \}/transactions transaction/(btc|coin)$ send(_money|toaddress)?$ cash-out /codes?$ create(code|voucher) ^push$
`);
/** These only cancel, list, quote or set something. */
const harmlessPath = anyOf(String.raw`
  cancel(?!_and|-?replace) delete kill ^stoporder$ orders/close/
  (^|[/_-])(get|query) (^|trade[/_])list ^ro/ /r/ open[-_]?(order|stop) closed his(t|orders) info detail status fills
  (active|complete|limit)_orders account/order$ (my|user_|order[/_]|margin/)trades$ fee volume balance
  (^|/)quote estimate preview leverage mode(?!\}) type$ config settings
`);

/** The entry of `params` that names their call. Being a symbol, it is copied with them and never sent. */
const callMark = Symbol('call');

/** A few exchanges are told by GET what is to change. */
const actingPath =
  /(^|\/)(cancel|change|create|disable|edit|enable|remove|reset|set|submit|toggle|update)(_|$)/;

/** The entry of `params` whose operation only reads. Being a symbol, it is never sent either. */
const readMark = Symbol('reads');

/** For a request that is known to belong to no call that moves money or places orders. */
export const harmlessParams = (): Dict => ({ [callMark]: false });

/** The call that a request belongs to, `false` for none; orders that go out as a list have it in the first of them. */
function markOf(params: any): MoneyCall | false | undefined {
  if (params?.[callMark] !== undefined) return params[callMark];
  const lists: any[][] = [params, ...Object.values(params ?? {})].filter(Array.isArray);
  const firstOrders: any[] = lists.map((list) => list.flat().find(isPlain));
  return firstOrders.find((order) => order?.[callMark] !== undefined)?.[callMark];
}

/** A call of an operation that moves money, or places or changes orders. */
interface MoneyCall {
  placesOrders: boolean;
  /** Its marked requests that are under way. */
  requests: number;
}

/** A request from its start to its last attempt. */
export interface Passage {
  /** It changes nothing. */
  reads: boolean;
  /** It may have been carried out although its answer got lost, and must not happen twice. */
  mayMoveMoney: () => boolean;
  /** Whether it may be repeated after this failure: for general settings, or because the call itself asks for it. */
  mayRepeatAfter: (failure: unknown, isAskedFor: boolean) => boolean;
  end: () => void;
}

/**
 * Knows which requests move money, whatever their path and method. Calls run side by side on one instance, and a
 * browser cannot tell which of them a request stems from. So a call marks its params. An adapter need not pass them
 * on: while no marked request of the call is under way, every request that began during it may be its own. Endpoints
 * say `movesMoney` where method and path would mislead: of those that read, only such a one can place an order.
 */
export class RetriesLink extends ResponsesLink {
  /** The exchange's further operations that general retry settings must never repeat. */
  moneyOperations: string[] = [];
  readonly #moneyCalls = new Set<MoneyCall>();

  /** Wraps those operations of a class that it has and does not merely refuse. */
  protected watchMoneyOperations(prototype: Dict): void {
    const orders = Object.keys(placesOfOrderParams);
    const transfers = [...Object.keys(placesOfParams), 'modifyMarginHelper', ...this.moneyOperations];
    for (const name of [...transfers, ...orders]) {
      const place = placesOfParams[name] ?? placesOfOrderParams[name];
      wrapOperation(prototype, name, placesOfParams, function (this: RetriesLink, operation, values) {
        return this.#runMoneyCall(operation, values, name in placesOfOrderParams, place);
      });
    }
    for (const [name, place] of Object.entries(placesOfCancelParams)) {
      wrapOperation(prototype, name, placesOfCancelParams, function (this: RetriesLink, operation, values) {
        if (isPlain(values[place] ?? {})) values[place] = { ...values[place], ...harmlessParams() };
        return operation.apply(this, values);
      });
    }
    for (const [name, place] of Object.entries(placesOfReadParams)) {
      wrapOperation(prototype, name, placesOfReadParams, function (this: RetriesLink, operation, values) {
        if (isPlain(values[place] ?? {})) values[place] = { ...values[place], [readMark]: true };
        return operation.apply(this, values);
      });
    }
  }

  protected beginPassage(
    path: string,
    group: string | string[],
    method: string,
    params: Params,
    config: Dict,
  ): Passage {
    const { movesMoney } = config;
    const isRead = method === 'GET' && !movesMoney;
    const mayBelongTo = (call: MoneyCall) => movesMoney !== false && !(isRead && call.placesOrders);
    const mark = markOf(params);
    const owner = mark && mayBelongTo(mark) ? mark : undefined;
    const isKnown =
      Boolean(owner || movesMoney) || (method !== 'GET' && movesMoney !== false && moneyPath.test(path));
    const isOfReading = listCallOf([params]) !== undefined || (params as any)?.[readMark] === true;
    const isBareOrder =
      mark === undefined &&
      movesMoney !== false &&
      !isOfReading &&
      (method === 'POST' || (method === 'PUT' && path.endsWith('/create'))) &&
      orderPath.test(path) &&
      !harmlessPath.test(path);
    const isHarmless = (mark !== undefined && !owner) || (isRead && /public/i.test(String(group)));
    const possibleOwners = isHarmless ? [] : [...this.#moneyCalls].filter(mayBelongTo);
    const owners = () =>
      owner ? [owner] : possibleOwners.filter((call) => call.requests === 0 && this.#moneyCalls.has(call));
    const mayMoveMoney = () => isKnown || owners().length > 0;
    // A request that is known to move money is no order that happens to be under way beside it.
    const placesOrder = () => (owner || !isKnown) && owners().every((call) => call.placesOrders);
    if (owner) owner.requests++;
    const reads = isOfReading || movesMoney === false || (isRead && !actingPath.test(path));
    return {
      reads,
      mayMoveMoney,
      mayRepeatAfter(failure, isAskedFor) {
        const placesOrPays = isBareOrder || mayMoveMoney();
        // Even an answer that breaks off shows that the request has arrived.
        const hasArrived = isCutAnswer(failure);
        if (isAskedFor) return !((hasArrived || hasOpenOutcome(failure)) && placesOrPays) || isOfReading;
        // An order that was turned away has not been placed.
        if (placesOrPays) return wasTurnedAway(failure) && placesOrder();
        // Any other bare request may have placed an order, too.
        return !hasArrived || mark !== undefined || reads;
      },
      end: () => {
        if (owner) owner.requests--;
      },
    };
  }

  async #runMoneyCall(
    operation: Function,
    values: any[],
    placesOrders: boolean,
    place?: number,
  ): Promise<unknown> {
    const [orders] = values;
    const firstOrder = Array.isArray(orders) && isPlain(orders[0]?.params ?? {}) ? orders[0] : undefined;
    const isStepOfAnother = [...values, firstOrder?.params].some((value) =>
      this.#moneyCalls.has(value?.[callMark]),
    );
    if (isStepOfAnother) return operation.apply(this, values);
    const call: MoneyCall = { placesOrders, requests: 0 };
    const at = place ?? values.findLastIndex(isPlain);
    if (at >= 0 && isPlain(values[at] ?? {})) values[at] = { ...values[at], [callMark]: call };
    if (firstOrder) {
      values[0] = orders.with(0, { ...firstOrder, params: { ...firstOrder.params, [callMark]: call } });
    }
    this.#moneyCalls.add(call);
    try {
      return await operation.apply(this, values);
    } finally {
      this.#moneyCalls.delete(call);
    }
  }
}
