// One line per streaming adapter, in alphabetical order.
export { bybit } from './bybit/index.ts';
export { bybiteu } from './bybiteu.ts';
export { coinbase } from './coinbase.ts';
export { cryptocom } from './cryptocom.ts';
export { gate } from './gate/index.ts';
export { kraken } from './kraken/index.ts';
export { kucoin } from './kucoin/index.ts';
export { kucoinfutures } from './kucoinfutures.ts';
export { mexc } from './mexc/index.ts';
export { myokx } from './myokx.ts';
export { okx } from './okx/index.ts';
export { okxus } from './okxus.ts';
export { onetrading } from './onetrading.ts';
