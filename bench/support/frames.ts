import { crc32 } from 'node:zlib';

/** Frames as the exchanges write them, for each turn. */
export type Frames = (turn: number) => string;

/** After so many turns the frames of the books begin again with a snapshot. */
export const TURNS = 5000;

const START = 1735787045678;

export const plainTrades: Frames = () =>
  JSON.stringify({
    stream: 'trades',
    symbol: 'BTC/USDT',
    id: '3456789012',
    price: '60123.45000000',
    amount: '0.00123000',
    side: 'buy',
    buyer: '88765432101',
    seller: '88765432102',
    timestamp: START,
    received: START + 1,
  });

/** Six levels a frame, of which one in five goes. */
export const bybitBook: Frames = (turn) => {
  const type = turn % TURNS === 0 ? 'snapshot' : 'delta';
  const side = (best: number, step: number) =>
    Array.from({ length: type === 'snapshot' ? 50 : 3 }, (_, level) => {
      const place = type === 'snapshot' ? level : (turn * 7 + level * 13) % 50;
      const isGone = type === 'delta' && (turn + level) % 5 === 0;
      return [(best + step * place).toFixed(2), isGone ? '0' : `0.${(turn % 899) + 101}`];
    });
  const data = { s: 'BTCUSDT', b: side(60123, -0.1), a: side(60124, 0.1), u: 177400507, seq: 66544703342 };
  return JSON.stringify({ topic: 'orderbook.50.BTCUSDT', type, ts: START + turn * 20, data, cts: START });
};

type Level = [price: string, size: string];

/** The ten best of eleven levels: every third turn another one is missing. Each turn one has a new size. */
function krakenSide(turn: number, best: number, step: number): Level[] {
  const missing = Math.floor(turn / 3) % 11;
  const levels = Array.from({ length: 11 }, (_, place): Level => {
    const size = 0.0125 * (1 + (Math.floor((turn + place) / 11) % 97));
    return [(best + step * place).toFixed(1), size.toFixed(8)];
  });
  return levels.filter((_, place) => place !== missing);
}

function krakenChanges(before: Level[], after: Level[]): string {
  const gone = before.filter(([price]) => !new Map(after).has(price)).map(([price]) => [price, '0.00000000']);
  const changed = after.filter(([price, size]) => new Map(before).get(price) !== size);
  return [...gone, ...changed].map(([price, size]) => `{"price":${price},"qty":${size}}`).join();
}

const krakenSides = (turn: number) => [krakenSide(turn, 60124, 0.1), krakenSide(turn, 60123, -0.1)];

/** Three levels a frame on average, with zeros at their ends, and the checksum of the book. */
export const krakenBook: Frames = (turn) => {
  const isSnapshot = turn % TURNS === 0;
  const sides = krakenSides(turn);
  const [asks, bids] = sides.map((side, place) =>
    krakenChanges(isSnapshot ? [] : krakenSides(turn - 1)[place]!, side),
  );
  const digits = sides.flat(2).map((text) => text.replace('.', '').replace(/^0+/, ''));
  const time = new Date(START + turn * 20).toISOString().replace('Z', '123Z');
  const data = `{"symbol":"BTC/USDT","bids":[${bids}],"asks":[${asks}],"checksum":${crc32(digits.join(''))},"timestamp":"${time}"}`;
  return `{"channel":"book","type":"${isSnapshot ? 'snapshot' : 'update'}","data":[${data}]}`;
};

/** A book, a ticker, and trades, candles, orders and executions of which no two are the same. */
export const bybitMix: Frames = (turn) => {
  const round = Math.floor(turn / 10);
  const ts = START + round * 60_000;
  const own = { category: 'spot', symbol: 'BTCUSDT', orderId: `o${round}`, side: 'Buy' };
  const others: [topic: string, data: unknown][] = [
    ['tickers.BTCUSDT', { symbol: 'BTCUSDT', lastPrice: String(round) }],
    ['publicTrade.BTCUSDT', [{ i: `t${round}`, T: ts, s: 'BTCUSDT', S: 'Buy', p: '60123.4', v: '0.1' }]],
    ['kline.1.BTCUSDT', [{ start: ts, open: '1', high: '4', low: '1', close: '2', volume: '9' }]],
    ['order', [{ ...own, orderStatus: 'Filled', qty: '0.1', price: '60123.4' }]],
    ['execution', [{ ...own, execId: `e${round}`, execType: 'Trade', execQty: '0.1', execPrice: '60123.4' }]],
  ];
  const [topic, data] = others[(turn % 10) - 5] ?? [];
  return topic ? JSON.stringify({ topic, type: 'snapshot', ts, data }) : bybitBook(round * 5 + (turn % 10));
};
