/*
 * Measures two costs of the binance adapter against yardsticks on the same machine, so that the
 * results are ratios and not times. One is loading the markets from a generated answer, compared
 * with a bare JSON.parse of the same text; the other is building an instance, compared with
 * cloning its description. No network is involved, because the adapter gets its answer from a
 * stubbed fetch. The results go back through run in the form that bench/index.ts checks.
 */
import type { HttpResponse } from '../marlix/base/platform/httpMessages.ts';
import { binance } from '../marlix/exchanges/binance/index.ts';
import { processorTime } from './support/processorTime.ts';

const marketCount = 3000;
/**
 * These turns come first and are not counted, which gives the engine time to optimise the code.
 */
const warmUpTurns = 15;

/** Spot markets with all that the exchange tells of them; the groups that may trade one take most of the room. */
function exchangeInfo(): string {
  const quotes = ['USDT', 'USDC', 'BTC', 'EUR'];
  const groups = Array.from({ length: 200 }, (_, group) => `TRD_GRP_${String(group + 4).padStart(3, '0')}`);
  const symbols = Array.from({ length: marketCount }, (_, index) => {
    // Four markets in a row share a base coin and differ in the quote, so every symbol is unique.
    // Index 5 gives C1 and USDC, hence C1USDC.
    const baseAsset = `C${index >> 2}`;
    const quoteAsset = quotes[index & 3]!;
    // Steps differ from market to market: index 5 has a tick size of 0.00001000 and, as 5 % 5 is
    // 0, a step size of 1.00000000.
    const tickSize = (10 ** -(index % 8)).toFixed(8);
    const stepSize = (10 ** -(index % 5)).toFixed(8);
    return {
      symbol: baseAsset + quoteAsset,
      status: index % 3 ? 'TRADING' : 'BREAK',
      baseAsset,
      baseAssetPrecision: 8,
      quoteAsset,
      quotePrecision: 8,
      quoteAssetPrecision: 8,
      baseCommissionPrecision: 8,
      quoteCommissionPrecision: 8,
      orderTypes: 'LIMIT LIMIT_MAKER MARKET STOP_LOSS STOP_LOSS_LIMIT TAKE_PROFIT TAKE_PROFIT_LIMIT'.split(
        ' ',
      ),
      icebergAllowed: true,
      ocoAllowed: true,
      otoAllowed: true,
      quoteOrderQtyMarketAllowed: true,
      allowTrailingStop: true,
      cancelReplaceAllowed: true,
      amendAllowed: true,
      isSpotTradingAllowed: true,
      isMarginTradingAllowed: index % 4 === 0,
      filters: [
        { filterType: 'PRICE_FILTER', minPrice: tickSize, maxPrice: '1000000.00000000', tickSize },
        { filterType: 'LOT_SIZE', minQty: stepSize, maxQty: '9000000.00000000', stepSize },
        { filterType: 'ICEBERG_PARTS', limit: 10 },
        {
          filterType: 'MARKET_LOT_SIZE',
          minQty: '0.00000000',
          maxQty: (index * 7.31).toFixed(8),
          stepSize: '0.00000000',
        },
        {
          filterType: 'TRAILING_DELTA',
          minTrailingAboveDelta: 10,
          maxTrailingAboveDelta: 2000,
          minTrailingBelowDelta: 10,
          maxTrailingBelowDelta: 2000,
        },
        {
          filterType: 'PERCENT_PRICE_BY_SIDE',
          bidMultiplierUp: '5',
          bidMultiplierDown: '0.2',
          askMultiplierUp: '5',
          askMultiplierDown: '0.2',
          avgPriceMins: 5,
        },
        {
          filterType: 'NOTIONAL',
          minNotional: '5.00000000',
          applyMinToMarket: true,
          maxNotional: '9000000.00000000',
          applyMaxToMarket: false,
          avgPriceMins: 5,
        },
        { filterType: 'MAX_NUM_ORDERS', maxNumOrders: 200 },
        { filterType: 'MAX_NUM_ALGO_ORDERS', maxNumAlgoOrders: 5 },
      ],
      permissions: [],
      permissionSets: [['SPOT', 'MARGIN', ...groups.slice(index % 20)]],
      defaultSelfTradePreventionMode: 'EXPIRE_MAKER',
      allowedSelfTradePreventionModes: ['EXPIRE_TAKER', 'EXPIRE_MAKER', 'EXPIRE_BOTH', 'DECREMENT'],
    };
  });
  return JSON.stringify({ timezone: 'UTC', serverTime: 1744276707885, exchangeFilters: [], symbols });
}

/**
 * Sorts a copy and takes the middle: of 21 values the one at index 10. Single outliers hardly
 * matter then.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;

/** From the text of the answer to the indexed markets: the adapter's own reading of the JSON counts too. */
async function loadingRatio(): Promise<number> {
  const text = exchangeInfo();
  // Only the members given here exist, and the cast hides that from the type checker. An adapter
  // that reads more of the response needs them added here.
  const answer = { status: 200, statusText: 'OK', headers: {}, text: async () => text } as HttpResponse;
  let parsing = 0;
  let loading = 0;
  // Runs from -15 to 24, so 25 of the 40 turns count.
  for (let turn = -warmUpTurns; turn < 25; turn++) {
    // A new instance in each turn, as one that already holds its markets could skip the work to be
    // measured.
    const exchange = new binance({
      enableRateLimit: false,
      options: { fetchMarkets: ['spot'] },
      fetchImplementation: async () => answer,
    });
    const start = processorTime();
    // The result is thrown away; only the time matters, as the yardstick for the loading that
    // follows.
    JSON.parse(text);
    const parsed = processorTime();
    await exchange.loadMarkets();
    const loaded = processorTime();
    // Checked in the warm-up too. An adapter that dropped markets would otherwise look faster than
    // it is.
    if (exchange.symbols?.length !== marketCount) throw new Error('Not all markets were loaded');
    if (turn < 0) continue;
    parsing += parsed - start;
    loading += loaded - parsed;
  }
  // Both sums cover the same turns, so their number cancels out.
  return loading / parsing;
}

/**
 * Repeats the work 100 times, since a single call may be too short for the clock.
 */
function timeOf(work: () => unknown): number {
  const started = performance.now();
  for (let turn = 0; turn < 100; turn++) work();
  return performance.now() - started;
}

/** Copying the plain description is the yardstick, as for any adapter. Functions cannot be copied. */
function instanceRatio(): number {
  // Takes the members that structuredClone would throw on out of the description, and copies the
  // rest.
  const { exceptions, httpExceptions, rateLimits, ...description } = new binance().describe();
  const ratio = () =>
    timeOf(() => new binance({ apiKey: 'key' })) / timeOf(() => structuredClone(description));
  return median(Array.from({ length: 21 }, ratio));
}

export async function run() {
  // The entries are evaluated in order, so loadMarkets has already built many instances before
  // instanceRatio starts. A limit of 1 means that building one may take no longer than the clone.
  return [
    {
      name: `binance loadMarkets of ${marketCount} spot markets, times JSON.parse`,
      ratio: await loadingRatio(),
      limit: 4,
      atMost: true,
    },
    { name: 'second instance of binance', ratio: instanceRatio(), limit: 1, atMost: true },
  ];
}
