import { Exchange } from './base/exchange.ts';
import * as adapters from './exchanges/index.ts';
import * as streamingAdapters from './pro/index.ts';

/** Every REST adapter class by the id of its exchange. */
export const exchangeClassesById = { ...adapters };

const streamingClassesById = { ...streamingAdapters };

/** Every streaming adapter class by the id of its exchange, and their list. */
export const pro = { ...streamingClassesById, exchanges: idsOf(streamingClassesById), Exchange };

/** The ids as such, not as any text: with them, programs find the class of each. */
export function idsOf<Classes extends object>(classesById: Classes) {
  return Object.keys(classesById) as (keyof Classes)[];
}
