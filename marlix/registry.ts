import { Exchange } from './base/exchange.ts';
import * as adapters from './exchanges/index.ts';
import * as streamingAdapters from './pro/index.ts';

/** Every REST adapter class by the id of its exchange. */
export const exchangeClassesById = { ...adapters };

const streamingClassesById = { ...streamingAdapters };

/** Every streaming adapter class by the id of its exchange, and their list. */
export const pro = { ...streamingClassesById, exchanges: Object.keys(streamingClassesById), Exchange };
