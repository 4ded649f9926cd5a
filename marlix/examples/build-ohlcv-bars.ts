import { kraken } from '../exchanges/kraken/index.ts';

// Prints the one-minute candles of the last trades, as an exchange without candles would need them built.
const exchange = new kraken();
const trades = await exchange.fetchTrades('BTC/EUR');
for (const [time, open, high, low, close, volume, count] of exchange.buildOHLCVC(trades, '1m')) {
  exchange.log(exchange.iso8601(time), { open, high, low, close, volume, count });
}
