import { InvalidOrder } from './errors.ts';
import type { SettingsLink } from './exchange/settings.ts';
import type { Dict } from './records.ts';

type Operation = (this: SettingsLink, ...values: any[]) => unknown;

/** The place of the type among the arguments; side, amount and price follow it. */
const placesOfType = { createOrder: 1, createOrderWs: 1, editOrder: 2, editOrderWs: 2 };
const guarded = new WeakSet<Function>();

/**
 * Adapters compare with plain words: most would take a "SELL" or a slip for a purchase, and a "LIMIT" order for one at
 * the market. So what they get is plain, and the rest is refused here.
 */
export function guardOrders(prototype: object, base: object): void {
  for (const [name, place] of Object.entries(placesOfType)) {
    guard(prototype, base, name, (exchange, values) => {
      const [type, side, amount, price] = values.slice(place);
      const terms = plainTerms(exchange, name, { type, side, amount, price });
      return [...values.slice(0, place), ...Object.values(terms), ...values.slice(place + 4)];
    });
  }
  for (const name of ['createOrders', 'createOrdersWs']) {
    guard(prototype, base, name, (exchange, [orders, ...others]) => [
      orders.map((order: Dict) => plainTerms(exchange, name, order)),
      ...others,
    ]);
  }
}

function guard(
  prototype: Dict,
  base: Dict,
  name: string,
  read: (exchange: SettingsLink, values: any[]) => any[],
): void {
  const operation: Operation = prototype[name];
  if (operation === base[name] || guarded.has(operation)) return;
  const value = async function (this: SettingsLink, ...values: any[]) {
    return operation.apply(this, read(this, values));
  };
  guarded.add(value);
  Object.defineProperty(prototype, name, { value, writable: true, configurable: true });
}

function plainTerms(exchange: SettingsLink, operation: string, order: Dict): Dict {
  const plain = { ...order, type: plainWord(order.type), side: plainWord(order.side) };
  const isChange = operation.startsWith('edit') && plain.side === undefined;
  // Whoever closes a position may leave the side open.
  if (plain.side !== '' && !isChange) {
    exchange.checkRequiredArgument(operation, plain.side, 'side', ['buy', 'sell']);
  }
  for (const name of ['amount', 'price']) {
    const value = order[name];
    if (typeof value !== 'number' || (Number.isFinite(value) && (name === 'price' || value >= 0))) continue;
    throw new InvalidOrder(`${exchange.id} ${operation}() cannot place an order with the ${name} ${value}`);
  }
  return plain;
}

const plainWord = (word: unknown): unknown =>
  typeof word === 'string' && /^(buy|sell|limit|market)$/i.test(word) ? word.toLowerCase() : word;
