import type { Dict } from './records.ts';

/** By the function that took its place, the operation that it calls, and whose rules it holds. */
const layers = new WeakMap<Function, { below: Function; rules: object }>();

/** Whether the rules stand before the operation already, for its class or for a parent. */
export function isWrappedBy(rules: object, operation: Function): boolean {
  const layer = layers.get(operation);
  return layer !== undefined && (layer.rules === rules || isWrappedBy(rules, layer.below));
}

/** Puts a function before an operation of a class. */
export function wrapOperation(prototype: Dict, name: string, rules: object, value: Function): void {
  layers.set(value, { below: prototype[name], rules });
  Object.defineProperty(prototype, name, { value, writable: true, configurable: true });
}

/** The operation as its class wrote it. */
export function unwrapped(operation: Function): Function {
  const layer = layers.get(operation);
  return layer === undefined ? operation : unwrapped(layer.below);
}
