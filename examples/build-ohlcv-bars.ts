// Builds one-minute candles from the public trades of an exchange that has no candles of its own.
// Run it with: npx tsx examples/build-ohlcv-bars.ts
import { onetrading } from '../marlix/exchanges/onetrading.ts';

const exchange = new onetrading();
const trades = await exchange.fetchTrades('BTC/EUR');
for (const [time, open, high, low, close, volume, count] of exchange.buildOHLCVC(trades, '1m')) {
  exchange.log(exchange.iso8601(time), { open, high, low, close, volume, count });
}
