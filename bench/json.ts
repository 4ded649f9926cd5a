/*
 * Compares parseQuotingNumbers with JSON.parse on a generated list of tickers. Both parse the same
 * text in turn, and the median of the ratios is reported.
 */
import { parseQuotingNumbers } from '../marlix/base/support/index.ts';

/** An answer of 2 MB as exchanges give it for all their markets, with bare numbers. */
function tickerAnswer(): string {
  // A fixed seed makes the text the same in every run, so results stay comparable.
  let seed = 3;
  // Each product stays far below 2 ** 53, so the arithmetic is exact. The state never reaches 0,
  // and the results lie between 0 and 1.
  const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
  const tickers: string[] = [];
  // The step runs after the push, so there is a last ticker to measure. Commas are not counted.
  for (let length = 0; length < 2_000_000; length += tickers.at(-1)!.length) {
    const number = tickers.length;
    // The exponent runs from -3 to 4, which gives prices from 0.001 to just under 100000.
    const last = (1 + random() * 9) * 10 ** Math.floor(random() * 8 - 3);
    // Up to one percent beyond the factor, cut to eight significant digits.
    const near = (factor: number) => Number((last * factor * (1 + random() / 100)).toPrecision(8));
    tickers.push(
      JSON.stringify({
        symbol: `C${number}USDT`,
        lastPrice: near(1),
        priceChange: near(-0.01),
        priceChangePercent: Number((random() * 10 - 5).toFixed(3)),
        openPrice: near(0.98),
        highPrice: near(1.1),
        lowPrice: near(0.9),
        bidPrice: near(0.999),
        bidQty: near(3),
        askPrice: near(1.001),
        askQty: near(4),
        volume: near(12345),
        quoteVolume: near(1234567),
        openTime: 1_700_000_000_000 + number,
        closeTime: 1_700_086_400_000 + number,
        active: true,
      }),
    );
  }
  return `[${tickers.join(',')}]`;
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;

/** How much longer it takes than JSON.parse, which turns the numbers into doubles. */
export async function run(): Promise<{ name: string; ratio: number; limit: number; atMost: boolean }[]> {
  const text = tickerAnswer();
  const time = (parse: (text: string) => unknown) => {
    const start = performance.now();
    parse(text);
    return performance.now() - start;
  };
  const ratios: number[] = [];
  for (let turn = 0; turn < 60; turn++) {
    // Timed right before its counterpart, so that a slow spell of the machine tends to hit both.
    const yardstick = time(JSON.parse);
    const own = time(parseQuotingNumbers);
    // the first turns only warm up
    if (turn >= 15) ratios.push(own / yardstick);
  }
  return [
    {
      name: 'parsing 2 MB of tickers with all digits, in JSON.parse',
      ratio: median(ratios),
      limit: 2,
      atMost: true,
    },
  ];
}
