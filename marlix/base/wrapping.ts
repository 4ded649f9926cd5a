import type { Dict } from './records.ts';

/** The base's plain refusals of operations that an exchange does not bring. */
const refusals = new WeakSet<Function>();

/** By the function that took its place, the operation that it calls, and whose rules it holds. */
const layers = new WeakMap<Function, { below: Function; rules: object }>();

export const isRefusal = (operation: Function): boolean => refusals.has(operation);

export const markRefusal = (operation: Function): unknown => refusals.add(operation);

/** Whether the rules stand before the operation already, for its class or for a parent. */
function isWrappedBy(rules: object, operation: Function): boolean {
  const layer = layers.get(operation);
  return layer !== undefined && (layer.rules === rules || isWrappedBy(rules, layer.below));
}

/** Has the guard called in place of an operation that the class has, once for each set of rules. */
export function wrapOperation(
  prototype: Dict,
  name: string,
  rules: object,
  guard: (this: any, operation: Function, values: any[]) => unknown,
): void {
  const operation: Function | undefined = prototype[name];
  if (operation === undefined || isRefusal(operation) || isWrappedBy(rules, operation)) return;
  const value = function (this: unknown, ...values: any[]) {
    return guard.call(this, operation, values);
  };
  layers.set(value, { below: operation, rules });
  Object.defineProperty(prototype, name, { value, writable: true, configurable: true });
}

/** The operation as its class wrote it. */
export function unwrapped(operation: Function): Function {
  const layer = layers.get(operation);
  return layer === undefined ? operation : unwrapped(layer.below);
}
