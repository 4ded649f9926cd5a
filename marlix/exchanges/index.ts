// One line per adapter, in alphabetical order.
export { onetrading } from './onetrading/index.ts';
