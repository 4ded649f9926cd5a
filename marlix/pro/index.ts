// One line per streaming adapter, in alphabetical order.
export { bybit } from './bybit/index.ts';
export { bybiteu } from './bybiteu.ts';
export { onetrading } from './onetrading.ts';
