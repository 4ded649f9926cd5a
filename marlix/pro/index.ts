// One line per streaming adapter, in alphabetical order.
export { onetrading } from './onetrading.ts';
