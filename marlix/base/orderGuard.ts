import { InvalidOrder } from './errors.ts';
import { isRefusal } from './exchange/markets/operations.ts';
import type { SettingsLink } from './exchange/setup/settings.ts';
import type { Dict } from './records.ts';

type Operation = (this: SettingsLink, ...values: any[]) => unknown;

/** The place of the type among the arguments; the side, amount and price follow it. */
const placesOfType = { createOrder: 1, createOrderWs: 1, editOrder: 2, editOrderWs: 2 };
const batches = ['createOrders', 'createOrdersWs', 'editOrders'];
const guarded = new WeakSet<Function>();

/**
 * Adapters compare with plain words: most would take a "SELL" or a slip for a purchase, and a "LIMIT" order for one at
 * the market. So a class gets its operations wrapped: what reaches them is plain, and the rest is refused here. An
 * exchange's own order types pass unchanged.
 */
export function guardOrders(prototype: object): void {
  for (const [name, place] of Object.entries(placesOfType)) {
    guard(prototype, name, (exchange, values) => {
      const [type, side, amount, price] = values.slice(place);
      const plain = plainOrder(exchange, name, { type, side, amount, price });
      return values.toSpliced(place, 2, plain.type, plain.side);
    });
  }
  for (const name of batches) {
    guard(prototype, name, (exchange, [orders, ...others]) => [
      orders.map((order: Dict) => plainOrder(exchange, name, order)),
      ...others,
    ]);
  }
}

function guard(prototype: Dict, name: string, read: (exchange: SettingsLink, values: any[]) => any[]): void {
  const operation: Operation = prototype[name];
  if (isRefusal(operation) || guarded.has(operation)) return;
  const value = async function (this: SettingsLink, ...values: any[]) {
    return operation.apply(this, read(this, values));
  };
  guarded.add(value);
  Object.defineProperty(prototype, name, { value, writable: true, configurable: true });
}

function plainOrder(exchange: SettingsLink, operation: string, order: Dict): Dict {
  const side = plainWord(order.side);
  // Whoever closes a position gives an empty side, and a change of an order may leave it out.
  const isOpen = side === '' || (side === undefined && operation.startsWith('edit'));
  if (!isOpen) exchange.checkRequiredArgument(operation, side, 'side', ['buy', 'sell']);
  for (const name of ['amount', 'price']) {
    const value = order[name];
    if (typeof value !== 'number' || (Number.isFinite(value) && (name === 'price' || value >= 0))) continue;
    throw new InvalidOrder(`${exchange.id} ${operation}() cannot place an order with the ${name} ${value}`);
  }
  return { ...order, type: plainWord(order.type), side };
}

const plainWord = (word: unknown): unknown =>
  typeof word === 'string' && /^(buy|sell|limit|market)$/i.test(word) ? word.toLowerCase() : word;
