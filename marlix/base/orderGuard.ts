import { ArgumentsRequired, InvalidOrder, NotSupported } from './errors.ts';
import type { ReplacedOrdersLink } from './exchange/calls/replacedOrders.ts';
import { givenParameters } from './givenParameters.ts';
import type { Dict } from './records.ts';
import { isEmpty, isPlain, omit } from './support/index.ts';
import { wrapOperation } from './wrapping.ts';

type Guarded = ReplacedOrdersLink;
/** Gives the arguments as the adapter gets them, or raises. */
type Check = (exchange: Guarded, operation: string, values: any[]) => any[];

/** The place of the type among the arguments; side, amount, price and parameters follow it. */
const checkOrderAt =
  (place: number): Check =>
  (exchange, operation, values) => {
    const [symbol, type, side, amount, price, ...others] = values.slice(place - 1);
    // Some operations of adapters take a margin mode before them.
    const given = others.find(isPlain);
    const params = withoutRepeatedType(exchange, given, [symbol]);
    const plain = plainOrder(exchange, operation, { type, side, amount, price, params });
    const rest = others.map((value) => (value === given ? params : value));
    return [...values.slice(0, place), plain.type, plain.side, plain.amount, plain.price, ...rest];
  };

const checkTwap: Check = (exchange, operation, values) =>
  values.toSpliced(1, 1, plainSide(exchange, operation, values[1]));

const checkBatch: Check = (exchange, operation, [orders, params, ...others]) => {
  if (!Array.isArray(orders)) throw lacking(exchange, operation, 'an orders argument');
  // What is said of a whole batch of new orders holds for each of them.
  const isNew = operation.startsWith('create') && isPlain(params);
  const { marginMode, leverage, hedged, ...query } = isNew ? params : {};
  const shared = givenParameters({ marginMode, leverage, hedged });
  const symbols = orders.map((order) => order?.symbol);
  const rest = withoutRepeatedType(exchange, isNew ? query : params, symbols);
  const termsOf = (order: Dict): Dict => {
    const terms = withSharedTerms(order, shared);
    // An order's own word must go on overruling another one for the whole batch.
    if (!terms.params || rest?.type !== undefined) return terms;
    return { ...terms, params: withoutRepeatedType(exchange, terms.params, [terms.symbol]) };
  };
  return [orders.map((order) => plainOrder(exchange, operation, termsOf(order ?? {}))), rest, ...others];
};

/** An order's own terms win, but one without a value must not hide that of the whole batch. */
function withSharedTerms(order: Dict, shared: Dict): Dict {
  const isSilent = !order.params && isEmpty(shared);
  if (isSilent || !isPlain(order.params || {})) return order;
  return { ...order, params: { ...shared, ...givenParameters(order.params) } };
}

const checkCancel: Check = (exchange, operation, [id, symbol, params]) => {
  const names = exchange.orderRules.idParameters?.cancelOrder ?? [];
  const query = withoutBlanks(params, names);
  if (namesOrders(id, query, names)) return [isBlank(id) ? '' : id, symbol, query];
  throw lacking(exchange, operation, 'an id argument', names);
};

const checkCancels: Check = (exchange, operation, [given, symbol, params]) => {
  const names = exchange.orderRules.idParameters?.cancelOrders ?? [];
  const query = withoutBlanks(params, names);
  const ids = isBlank(given) ? [] : typeof given === 'string' ? given.split(',') : [given].flat();
  if (namesOrders(ids, query, names)) return [ids, symbol, query];
  throw lacking(exchange, operation, 'an ids argument', names);
};

const checkCancelsForSymbols: Check = (exchange, operation, [orders, ...others]) => {
  if (!Array.isArray(orders) || orders.length === 0) throw lacking(exchange, operation, 'an orders argument');
  const names = exchange.orderRules.idParameters?.cancelOrdersForSymbols ?? [];
  const named = orders.map((order) => withoutBlanks(order, ['id', ...names]));
  if (named.every((order) => namesOrders(order.id, order, names))) return [named, ...others];
  throw lacking(exchange, operation, 'an id for each order');
};

const checkCancelAll: Check = (exchange, operation, values) => {
  if (!exchange.orderRules.cancelsTriggersApart) exchange.refuseCancelOfTriggers(operation, values[1] ?? {});
  return values;
};

/** Each holds for the operation's twin that ends in "Ws" as well. */
const checks: { [operation: string]: Check } = {
  createOrder: checkOrderAt(1),
  createSpotOrder: checkOrderAt(1),
  createContractOrder: checkOrderAt(1),
  createSwapOrder: checkOrderAt(1),
  createUtaOrder: checkOrderAt(1),
  editOrder: checkOrderAt(2),
  editSpotOrder: checkOrderAt(2),
  editContractOrder: checkOrderAt(2),
  createTwapOrder: checkTwap,
  createOrders: checkBatch,
  createSpotOrders: checkBatch,
  createContractOrders: checkBatch,
  editOrders: checkBatch,
  cancelOrder: checkCancel,
  cancelSpotOrder: checkCancel,
  cancelContractOrder: checkCancel,
  cancelOrders: checkCancels,
  cancelOrdersForSymbols: checkCancelsForSymbols,
  cancelAllOrders: checkCancelAll,
};

/**
 * Adapters compare with plain words: most would take a "SELL" or a slip for a purchase, and an unknown type for an
 * order at the market. Many exchanges take a cancel without an id for one of all orders. So a class gets its
 * operations wrapped: what reaches them is plain, and the rest is refused here, unless its `orderRules` allow it.
 */
export function guardOrders(prototype: Dict): void {
  for (const [name, check] of Object.entries(checks)) {
    guard(prototype, name, check);
    guard(prototype, `${name}Ws`, check);
  }
}

function guard(prototype: Dict, name: string, check: Check): void {
  wrapOperation(prototype, name, checks, async function (this: Guarded, operation, values) {
    return operation.apply(this, check(this, name, values));
  });
}

function plainOrder(exchange: Guarded, operation: string, given: Dict): Dict {
  // A change of an order may leave out what stays as it is.
  const isEdit = operation.startsWith('edit');
  const order: Dict = { ...given };
  // Adapters would take an empty text for a price, and send a limit order without one.
  if (order.price === '') order.price = undefined;
  if (isEdit && order.amount === '') order.amount = undefined;
  const isSideless =
    isEdit || exchange.orderRules.sidelessWith?.some((name) => order.params?.[name] === true);
  const noSide = isEdit ? undefined : '';
  const side = !order.side && isSideless ? noSide : plainSide(exchange, operation, order.side);
  const type = !order.type && isEdit ? undefined : plainType(exchange, operation, order.type);
  // Readers take NaN for absent: an order whose stop was miscalculated would go out without one.
  for (const [name, value] of Object.entries({ ...order.params, amount: order.amount, price: order.price })) {
    if (typeof value !== 'number' || (Number.isFinite(value) && (name !== 'amount' || value >= 0))) continue;
    throw new InvalidOrder(`${exchange.id} ${operation}() cannot place an order with the ${name} ${value}`);
  }
  // Only a parameter, such as a cost, can tell the size in place of the amount.
  if (
    !isEdit &&
    !exchange.valueIsDefined(order.amount) &&
    exchange.isEmpty(order.params) &&
    !operation.includes('Orders')
  ) {
    throw lacking(exchange, operation, 'an amount argument');
  }
  refusePartialExits(exchange, operation, order);
  exchange.forgetPlainOrders(operation, order.type, order.params ?? {});
  return { ...order, type, side };
}

/**
 * One program names the kind of market to all exchanges. Many would take our word for the type of the order, so it goes no
 * further where the symbols say the same.
 */
function withoutRepeatedType(exchange: Guarded, params: any, symbols: unknown[]): any {
  const type = params?.type;
  if (type === undefined || exchange.orderRules.overrulingTypes?.includes(type)) return params;
  return symbols.every((symbol) => kindsNamedBy(symbol).includes(type)) ? omit(params, 'type') : params;
}

/** An exchange's own id for a market names none. */
function kindsNamedBy(symbol: unknown): string[] {
  if (typeof symbol !== 'string' || !symbol.includes('/')) return [];
  const [pair, contract] = symbol.split(':');
  if (contract === undefined) return ['spot'];
  const [base, quote] = pair!.split('/');
  const [settle, expiry, strike] = contract.split('-');
  const kind = strike ? 'option' : expiry ? 'future' : 'swap';
  const side = settle === quote ? 'linear' : 'inverse';
  return settle === quote || settle === base ? [kind, side] : [kind];
}

/** Without its amount, an exit that was meant for a part of the order would close all of it. */
function refusePartialExits(exchange: Guarded, operation: string, { amount, params }: Dict): void {
  for (const name of ['stopLoss', 'takeProfit']) {
    const part = exchange.safeNumber(params?.[name], 'amount');
    if (part === undefined || part === Number(amount)) continue;
    throw new NotSupported(`${exchange.id} ${operation}() does not support an amount of its own for ${name}`);
  }
}

function plainSide(exchange: Guarded, operation: string, given: unknown): string {
  const side = String(given).toLowerCase();
  exchange.checkRequiredArgument(operation, side, 'side', ['buy', 'sell']);
  return side;
}

function plainType(exchange: Guarded, operation: string, given: unknown): unknown {
  exchange.checkRequiredArgument(operation, given === '' ? undefined : given, 'type');
  const type = String(given).toLowerCase();
  const { types = ['limit', 'market'] } = exchange.orderRules;
  if (types !== 'any' && !types.some((known) => known.toLowerCase() === type)) {
    throw new NotSupported(`${exchange.id} ${operation}() does not support ${String(given)} orders`);
  }
  return type === 'limit' || type === 'market' ? type : given;
}

/** An id has a letter or a digit: in a path, "." and "/" would lead to the address of all orders. */
const isId = (value: unknown): boolean =>
  typeof value === 'string'
    ? /[\p{L}\p{N}]/u.test(value)
    : Number.isFinite(value) || typeof value === 'bigint';

const isBlank = (value: unknown): boolean => (Array.isArray(value) ? value.length === 0 : !isId(value));

/** Adapters prefer a client id to the id, so an empty one must not reach them. */
const withoutBlanks = (params: Dict | undefined, names: string[]): Dict =>
  Object.fromEntries(
    Object.entries(params ?? {}).filter(([name, value]) => !names.includes(name) || !isBlank(value)),
  );

/** Whether at least one order is named, and no list of them has a gap. */
function namesOrders(ids: unknown, params: Dict, names: string[]): boolean {
  const given = [ids, ...names.map((name) => params[name])].filter((value) => !isBlank(value)).flat();
  return given.length > 0 && given.every(isId);
}

function lacking(exchange: Guarded, operation: string, what: string, [name]: string[] = []): Error {
  const other = name === undefined ? '' : ` or ${name} parameter`;
  return new ArgumentsRequired(`${exchange.id} ${operation}() requires ${what}${other}`);
}
