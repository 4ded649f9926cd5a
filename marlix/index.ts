import { errorClasses } from './base/errors.ts';
import { Exchange, type ExchangeSettings } from './base/exchange.ts';
import { exchangeClassesById, idsOf } from './registry.ts';

export * from './base/crypto/index.ts';
export * from './base/errors.ts';
export * from './base/precision.ts';
export type * from './base/records.ts';
export * from './base/support/index.ts';
export { Precise } from './base/precise.ts';
export { Throttler } from './base/throttler.ts';
export * from './exchanges/index.ts';
export { pro } from './registry.ts';
export { Exchange, type ExchangeSettings };

export const version = Exchange.marlixVersion;
export const exchanges = idsOf(exchangeClassesById);
export default errorClasses;
