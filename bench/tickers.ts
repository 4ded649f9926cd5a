/*
 * Measures fetchTickers of four exchanges, each from the text of an answer with 3,000 tickers to
 * the finished records, against JSON.parse of that text. Each venue describes how its exchange
 * writes ids, tickers and the answer around them; measure builds the text from that and serves it
 * through a fetch that needs no network. The venues run in turn, and each yields one ratio with
 * its upper limit.
 */
import type { Exchange } from '../marlix/base/exchange.ts';
import type { Dict } from '../marlix/base/records.ts';
import { bybit } from '../marlix/exchanges/bybit/index.ts';
import { gate } from '../marlix/exchanges/gate/index.ts';
import { kucoin } from '../marlix/exchanges/kucoin/index.ts';
import { okx } from '../marlix/exchanges/okx/index.ts';
import { processorTime } from './support/processorTime.ts';

const tickerCount = 3000;
/** Until the code is compiled; `JSON.parse` always is. */
const warmUpTurns = 30;

/** A number near the factor times the market's price, with five digits as exchanges write them. */
type Near = (factor: number) => string;

/**
 * What differs between the exchanges; measure does the rest alike for all.
 */
interface Venue {
  Adapter: new (settings: Dict) => Exchange;
  /**
   * Used for the tickers and for the markets, so that both carry the same id.
   */
  idOf: (base: string) => string;
  /**
   * The index counts from 1 and varies the volumes and changes.
   */
  ticker: (id: string, near: Near, index: number) => Dict;
  answer: (tickers: Dict[]) => Dict;
}

const venues: Venue[] = [
  {
    Adapter: bybit,
    idOf: (base) => `${base}USDT`,
    // The change is a fraction here: index 1 gives (1 - 450) / 10000, written as -0.0449.
    ticker: (symbol, near, index) => ({
      symbol,
      bid1Price: near(0.999),
      bid1Size: near(300),
      ask1Price: near(1.001),
      ask1Size: near(400),
      lastPrice: near(1),
      prevPrice24h: near(0.98),
      price24hPcnt: (((index % 900) - 450) / 10000).toFixed(4),
      highPrice24h: near(1.1),
      lowPrice24h: near(0.9),
      turnover24h: `${index * 7919}.${index * 104729}`,
      volume24h: `${index * 613}.${index % 97}`,
      usdIndexPrice: near(1),
    }),
    answer: (list) => ({ retCode: 0, retMsg: 'OK', result: { category: 'spot', list }, time: 1735787045678 }),
  },
  {
    Adapter: okx,
    idOf: (base) => `${base}-USDT`,
    ticker: (instId, near, index) => ({
      instType: 'SPOT',
      instId,
      last: near(1),
      lastSz: near(20),
      askPx: near(1.001),
      askSz: near(400),
      bidPx: near(0.999),
      bidSz: near(300),
      open24h: near(0.98),
      high24h: near(1.1),
      low24h: near(0.9),
      volCcy24h: `${index * 7919}.${index * 104729}`,
      vol24h: `${index * 613}.${index % 97}`,
      ts: String(1735787045678 + index * 3),
      sodUtc0: near(0.99),
      sodUtc8: near(1.01),
    }),
    answer: (data) => ({ code: '0', msg: '', data }),
  },
  {
    Adapter: gate,
    idOf: (base) => `${base}_USDT`,
    // The change is in percent here: index 1 gives -4.49, where bybit has -0.0449.
    ticker: (id, near, index) => ({
      currency_pair: id,
      last: near(1),
      lowest_ask: near(1.001),
      highest_bid: near(0.999),
      change_percentage: (((index % 900) - 450) / 100).toFixed(2),
      base_volume: `${index * 613}.${index * 97}`,
      quote_volume: `${index * 7919}.${index * 104729}`,
      high_24h: near(1.1),
      low_24h: near(0.9),
    }),
    // The list itself is the whole answer, with nothing around it.
    answer: (tickers) => tickers,
  },
  {
    Adapter: kucoin,
    idOf: (base) => `${base}-USDT`,
    ticker: (symbol, near, index) => ({
      symbol,
      symbolName: symbol,
      buy: near(0.999),
      bestBidSize: near(300),
      sell: near(1.001),
      bestAskSize: near(400),
      changeRate: (((index % 900) - 450) / 10000).toFixed(4),
      changePrice: near(0.01),
      high: near(1.1),
      low: near(0.9),
      vol: `${index * 613}.${index % 97}`,
      volValue: `${index * 7919}.${index * 104729}`,
      last: near(1),
      averagePrice: near(0.99),
      takerFeeRate: '0.001',
      makerFeeRate: '0.001',
      takerCoefficient: '1',
      makerCoefficient: '1',
    }),
    answer: (ticker) => ({ code: '200000', data: { time: 1735787045678, ticker } }),
  },
];

/** From the text of the answer to the finished tickers. */
async function measure({ Adapter, idOf, ticker, answer }: Venue) {
  let seed = 3;
  const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
  const bases = Array.from({ length: tickerCount }, (_, index) => `C${index}`);
  const tickers = bases.map((base, index) => {
    // From 0.0001 to 10,000: a first digit part of 1 to 10, times a power of ten from -4 to 3.
    const price = (1 + random() * 9) * 10 ** Math.floor(random() * 8 - 4);
    // Up to one percent is added at random. A price of 5.5, the factor 0.98 and 0.2 percent more
    // give 5.40078, written as 5.4008. The way through Number turns a text such as 4.0000e+6 into
    // 4000000.
    const near: Near = (factor) => String(Number((price * factor * (1 + random() / 100)).toPrecision(5)));
    // Counting from 1 keeps the volumes above zero, which the check of the vwap below needs.
    return ticker(idOf(base), near, index + 1);
  });
  const text = JSON.stringify(answer(tickers));
  // Every request gets this same text, so each fetch has to parse it again. That parsing is part
  // of the fetching time, and the ratio includes it.
  const response = { status: 200, statusText: 'OK', headers: {}, text: async () => text };
  const exchange = new Adapter({ enableRateLimit: false, fetchImplementation: async () => response });
  const precision = { amount: 0.0001, price: 0.00001 };
  exchange.setMarkets(
    bases.map((baseId) => exchange.buildMarket({ id: idOf(baseId), baseId, quoteId: 'USDT', precision })),
  );

  // Nobody holds the tickers afterwards, just as nobody holds what JSON.parse gives.
  const hasFetchedAll = async () => {
    const result = await exchange.fetchTickers(undefined, { type: 'spot' });
    // Looks at the last ticker alone, C2999/USDT. Its vwap is there only if the ticker was found
    // under its symbol.
    return result[`${bases.at(-1)}/USDT`]?.vwap !== undefined;
  };

  let parsing = 0;
  let fetching = 0;
  // Turns -30 to -1 are run and checked but not counted; the 100 from 0 on are.
  for (let turn = -warmUpTurns; turn < 100; turn++) {
    const start = processorTime();
    JSON.parse(text);
    const parsed = processorTime();
    const isComplete = await hasFetchedAll();
    const fetched = processorTime();
    if (!isComplete) throw new Error('Not all tickers were read');
    if (turn < 0) continue;
    parsing += parsed - start;
    fetching += fetched - parsed;
  }
  const name = `${exchange.id} fetchTickers of ${tickerCount} tickers, times JSON.parse`;
  return { name, ratio: fetching / parsing, limit: 7, atMost: true };
}

export async function run(): Promise<{ name: string; ratio: number; limit: number; atMost: boolean }[]> {
  const measurements = [];
  // One venue at a time: processor time is that of the whole process, so venues running together
  // would be charged for each other's work.
  for (const venue of venues) measurements.push(await measure(venue));
  return measurements;
}
