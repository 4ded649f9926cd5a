// One line per adapter, in alphabetical order.
export { bitget } from './bitget/index.ts';
export { bithumb } from './bithumb.ts';
export { bitso } from './bitso/index.ts';
export { bybit } from './bybit/index.ts';
export { bybiteu } from './bybiteu.ts';
export { coinbase } from './coinbase/index.ts';
export { cryptocom } from './cryptocom/index.ts';
export { gate } from './gate/index.ts';
export { htx } from './htx/index.ts';
export { kraken } from './kraken/index.ts';
export { kucoin } from './kucoin/index.ts';
export { kucoinfutures } from './kucoinfutures.ts';
export { mexc } from './mexc/index.ts';
export { myokx } from './myokx.ts';
export { okx } from './okx/index.ts';
export { okxus } from './okxus.ts';
export { onetrading } from './onetrading/index.ts';
