// One line per adapter, in alphabetical order.
export { gate } from './gate/index.ts';
export { onetrading } from './onetrading/index.ts';
