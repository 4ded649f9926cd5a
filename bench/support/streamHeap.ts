// Runs in a process of its own, whose heap holds nothing else, and reports how that grows.
import { setTimeout as sleep } from 'node:timers/promises';
import { bybit } from '../../marlix/pro/bybit/index.ts';
import { startFrameServer } from './frameServer.ts';

const server = await startFrameServer();
// One connection brings everything.
const url = `${server.url}/spot`;
const exchange = new bybit({
  apiKey: 'key',
  secret: 'secret',
  enableRateLimit: false,
  streaming: { keepAlive: 0 },
  options: { enableUnifiedMargin: false, enableUnifiedAccount: true },
  urls: { api: { ws: { public: { spot: url }, private: { contract: url } } } },
});
exchange.setMarkets([exchange.buildMarket({ id: 'BTCUSDT', baseId: 'BTC', quoteId: 'USDT' })]);

const symbol = 'BTC/USDT';
/** One caller for each stream, and how many of ten frames are for it. */
const callers: [watch: () => Promise<unknown>, share: number][] = [
  [() => exchange.watchOrderBook(symbol), 5],
  [() => exchange.watchTicker(symbol), 1],
  [() => exchange.watchTrades(symbol), 1],
  [() => exchange.watchOHLCV(symbol), 1],
  [() => exchange.watchOrders(symbol), 1],
  [() => exchange.watchMyTrades(), 1],
];

async function heapAfter(frames: number): Promise<number> {
  const calls = callers.map(async ([watch, share]) => {
    for (let count = (frames / 10) * share; count > 0; count--) await watch();
  });
  await exchange.authenticate(url);
  await sleep(50);
  server.send('bybitMix', frames);
  await Promise.all(calls);
  await sleep(50);
  globalThis.gc!();
  return process.memoryUsage().heapUsed;
}

const early = await heapAfter(100_000);
const late = await heapAfter(900_000);
await exchange.close();
server.stop();
process.send!(late / early, () => process.disconnect());
