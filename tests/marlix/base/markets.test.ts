/*
 * Checks how an Exchange loads its markets, completes them, finds them by symbol or id and passes
 * them on. Sample stands for an exchange with a fixed catalogue: its fetchMarkets counts the loads
 * and fails when offered is empty, so a test can switch between success and failure on a single
 * instance. Most tests obtain an instance from loaded, which waits for the markets; those about
 * loading or missing markets create it themselves. Later tests cover currencies, trading limits,
 * accounts and expiry dates.
 */
import { expect, test } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  BadSymbol,
  ExchangeError,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { DECIMAL_PLACES } from '../../../marlix/base/precision.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';

const contract = { spot: false, contract: true, quote: 'USDT', quoteId: 'USDT' };
/**
 * Swap and spot share the id BTCUSDT, which makes a lookup by id ambiguous. One market is
 * inactive, one is active, and the linear swap leaves its status open; the tests of symbol lists
 * rely on these differences.
 */
const catalogue = [
  {
    ...contract,
    id: 'BTCUSDT',
    symbol: 'BTC/USDT:USDT',
    base: 'BTC',
    baseId: 'XBT',
    type: 'swap',
    swap: true,
    linear: true,
  },
  {
    ...contract,
    id: 'BTCUSD',
    symbol: 'BTC/USD:BTC',
    base: 'BTC',
    baseId: 'XBT',
    type: 'swap',
    swap: true,
    linear: false,
    inverse: true,
    active: false,
  },
  {
    id: 'BTCUSDT',
    symbol: 'BTC/USDT',
    base: 'BTC',
    quote: 'USDT',
    baseId: 'XBT',
    quoteId: 'USDT',
    type: 'spot',
    spot: true,
    active: true,
  },
] as unknown as Market[];

class Sample extends Exchange {
  loads = 0;
  offered = catalogue;

  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'sample',
      fees: { trading: { maker: 0.001, taker: 0.002, feeSide: 'get' } },
      limits: { cost: { min: 5 } },
    });
  }

  override async fetchMarkets(): Promise<Market[]> {
    // Counts before the possible failure, so failed loads are included.
    this.loads++;
    // Gives way once, so that other callers arrive while the load is still under way.
    await Promise.resolve();
    if (this.offered.length === 0) throw new ExchangeError('down');
    return this.offered;
  }
}

async function loaded(settings: Dict = {}): Promise<Sample> {
  const exchange = new Sample(settings);
  await exchange.loadMarkets();
  return exchange;
}

test('all callers share one load, and only a later reload asks again', async () => {
  const exchange = new Sample();
  // The third call demands a reload, but joins the load that is already running.
  const [first, second] = await Promise.all([
    exchange.loadMarkets(),
    exchange.loadMarkets(),
    exchange.loadMarkets(true),
  ]);
  expect(second).toBe(first);
  await exchange.loadMarkets();
  expect(exchange.loads).toBe(1);
  await exchange.loadMarkets(true);
  expect(exchange.loads).toBe(2);
});

test('a failed load reaches every waiter, the next call loads again, and old markets stay', async () => {
  const exchange = new Sample();
  exchange.offered = [];
  const results = await Promise.allSettled([exchange.loadMarkets(), exchange.loadMarkets()]);
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  exchange.offered = catalogue;
  const markets = await exchange.loadMarkets();
  // One load failed for both waiters together, and one succeeded.
  expect(exchange.loads).toBe(2);
  exchange.offered = [];
  await expect(exchange.loadMarkets(true)).rejects.toThrow('down');
  // The same object as before: a failed reload neither clears nor replaces the markets.
  expect(await exchange.loadMarkets()).toBe(markets);
});

test('beside a reload, and after its failure, all others go on with the markets that are there', async () => {
  const exchange = await loaded();
  const markets = exchange.markets;
  exchange.offered = [];
  const reload = exchange.loadMarkets(true);
  let isSettled = false;
  // Also handles the rejection of this promise, which may come before the test awaits it further
  // below.
  reload.catch(() => (isSettled = true));
  // A plain call does not wait for the reload, which the flag proves to be still open afterwards.
  expect(await exchange.loadMarkets()).toBe(markets);
  expect(isSettled).toBe(false);
  await expect(reload).rejects.toThrow('down');
  exchange.offered = catalogue.slice(0, 1);
  // Two reloads at the same time share one load and one result.
  const [reloaded, again] = await Promise.all([exchange.loadMarkets(true), exchange.loadMarkets(true)]);
  expect(again).toBe(reloaded);
  expect(await exchange.loadMarkets()).toBe(reloaded);
});

test('currencies are loaded first and lie ready while the markets are read', async () => {
  let seen: unknown;
  class Listed extends Sample {
    override async fetchCurrencies() {
      return { BTC: this.safeCurrencyStructure({ id: 'XBT', code: 'BTC' }) };
    }
    override async fetchMarkets() {
      // Looks into the options at the moment the markets are read; the entry is there only for the
      // length of the load.
      seen = this.options.cachedCurrencies?.BTC.id;
      return super.fetchMarkets();
    }
  }
  const exchange = new Listed({ has: { fetchCurrencies: true } });
  await exchange.loadMarkets();
  expect(seen).toBe('XBT');
  expect(exchange.options).not.toHaveProperty('cachedCurrencies');
  // The markets also name USDT, but currencies that the exchange lists itself are not extended by
  // those derived from markets.
  expect(exchange.codes).toEqual(['BTC']);
});

test('a market is completed with what holds for the whole exchange, and keeps its own values', async () => {
  const exchange = new Sample();
  // The fee of 0 has to survive, so a default may replace only what is undefined. Limits are
  // merged field by field: the cost keeps its own max of 9 and gains the exchange's min of 5.
  exchange.setMarkets([
    {
      ...catalogue[2]!,
      taker: 0,
      precision: { price: 0.1 },
      limits: { amount: { min: 1 }, cost: { max: 9 } },
    },
  ]);
  const market = exchange.market('BTC/USDT');
  expect(market).toMatchObject({ maker: 0.001, taker: 0, feeSide: 'get', subType: undefined });
  expect(market.precision).toMatchObject({ price: 0.1, amount: undefined });
  expect(market.limits).toMatchObject({
    amount: { min: 1 },
    cost: { min: 5, max: 9 },
    price: { min: undefined },
  });
  // A built market lists its fees and limits too, but without values, and those gaps must not hide
  // the defaults.
  exchange.setMarkets([exchange.buildMarket({ id: 'x', baseId: 'ETH', quoteId: 'EUR' })]);
  expect(exchange.market('ETH/EUR')).toMatchObject({ taker: 0.002, limits: { cost: { min: 5 } } });
  const other = exchange.setMarkets(catalogue)['BTC/USDT:USDT']!;
  expect(other.subType).toBe('linear');
  expect(other.limits.cost).toEqual({ min: 5, max: undefined });
});

test('currencies derived from markets keep their finest precision', () => {
  const markets = [
    {
      id: 'a',
      symbol: 'BTC/EUR',
      base: 'BTC',
      quote: 'EUR',
      baseId: 'xbt',
      precision: { amount: 2, price: 4 },
    },
    { id: 'b', symbol: 'ETH/BTC', base: 'ETH', quote: 'BTC', precision: { amount: 4, price: 3 } },
    { id: 'c', symbol: 'BTC/USD', base: 'BTC', quote: 'USD', precision: { amount: 1 } },
  ] as unknown as Market[];
  // BTC occurs with 2 and 1 as an amount and with 3 as the price of ETH/BTC. By default a
  // precision is a step, so the smallest, 1, is the finest; as decimal places it is the largest,
  // 3. USD has no precision anywhere and falls back to 1e-8, or 8 places.
  const precisions = (precisionMode?: number) => {
    const exchange = new Exchange({ precisionMode });
    exchange.setMarkets(markets);
    expect(exchange.codes).toEqual(['BTC', 'ETH', 'EUR', 'USD']);
    expect(Object.keys(exchange.baseCurrencies!)).toEqual(['BTC', 'ETH']);
    return exchange.codes!.map((code) => exchange.currency(code).precision);
  };
  const described = new Exchange({ currencies: { BTC: { id: 'btc', code: 'BTC', name: 'Bitcoin' } } });
  described.setMarkets(markets);
  // The configured entry keeps its name and gains the precision found in the markets.
  expect(described.currency('BTC')).toMatchObject({ name: 'Bitcoin', precision: 1, networks: {} });
  expect(precisions()).toEqual([1, 4, 4, 1e-8]);
  expect(precisions(DECIMAL_PLACES)).toEqual([3, 4, 4, 8]);
});

test('markets that share an exchange id are told apart by type', async () => {
  const exchange = await loaded();
  expect(exchange.ids).toEqual(['BTCUSD', 'BTCUSDT']);
  // With several markets under one id, symbol takes the one of the default type, which is spot
  // unless the options say otherwise.
  expect(exchange.symbol('BTCUSDT')).toBe('BTC/USDT');
  expect((await loaded({ options: { defaultType: 'swap' } })).symbol('BTCUSDT')).toBe('BTC/USDT:USDT');
  expect(exchange.safeSymbol('BTCUSDT', undefined, undefined, 'swap')).toBe('BTC/USDT:USDT');
  // The given market is a swap, and its type decides between the two, though its own id is
  // another.
  expect(exchange.safeSymbol('BTCUSDT', exchange.market('BTC/USD:BTC'))).toBe('BTC/USDT:USDT');
  // safeMarket does not fall back to the default type; without a type or a market it refuses to
  // choose.
  expect(() => exchange.safeMarket('BTCUSDT')).toThrow(ArgumentsRequired);
});

test('an unknown id becomes a market of its own', async () => {
  const exchange = await loaded();
  const given = exchange.market('BTC/USDT');
  // Split at the delimiter, the id yields two currencies, and XBT is translated to its common code
  // BTC.
  expect(exchange.safeMarket('XBT_EUR', given, '_')).toMatchObject({
    symbol: 'BTC/EUR',
    baseId: 'XBT',
    quote: 'EUR',
  });
  // Three parts are no pair of currencies, so the id itself serves as the symbol, even though a
  // market was given.
  expect(exchange.safeSymbol('A_B_C', given, '_')).toBe('A_B_C');
  expect(exchange.safeMarket('XBTEUR', given)).toBe(given);
  // Every plain object inherits a property of this name, so a bare lookup by key would find
  // something that is no market.
  expect(exchange.safeMarket('constructor')).toMatchObject({ symbol: 'constructor', id: undefined });
});

test('what cannot be found is refused', async () => {
  const exchange = await loaded();
  expect(() => new Sample().market('BTC/USDT')).toThrow(new ExchangeError('sample markets not loaded'));
  expect(() => exchange.market('constructor')).toThrow(
    new BadSymbol('sample does not have market symbol constructor'),
  );
  expect(() => exchange.market(undefined)).toThrow(ArgumentsRequired);
  // A symbol in the form of an option leads to the creation of an expired market, which the base
  // class does not support.
  expect(() => exchange.market('BTC-240329-50000-C')).toThrow(
    new NotSupported('sample createExpiredOptionMarket () is not supported yet'),
  );
});

test('lists of symbols are checked for what an operation can take together', async () => {
  const exchange = await loaded();
  const all = ['BTC/USDT', 'BTC/USDT:USDT', 'BTC/USD:BTC'];
  // Ids and symbols may be mixed; the result holds symbols in the order given.
  expect(exchange.marketSymbols(['BTCUSD', 'BTC/USDT'])).toEqual(['BTC/USD:BTC', 'BTC/USDT']);
  expect(exchange.marketSymbols([])).toEqual([]);
  // The third argument tells whether the list may be left out.
  expect(() => exchange.marketSymbols(undefined, undefined, false)).toThrow(ArgumentsRequired);
  expect(() => exchange.marketSymbols(all, undefined, true, true)).toThrow(
    new BadRequest('sample symbols must be of the same type, either spot or swap.'),
  );
  // One swap is linear and the other inverse.
  expect(() => exchange.marketSymbols(all, undefined, true, false, true)).toThrow(/same subType/);
  expect(() => exchange.marketSymbols(all, 'swap')).toThrow(/same type swap\. If/);
});

test('symbols are listed by type, sub-type and status', async () => {
  const exchange = await loaded();
  // The inverse swap is inactive and left out, while the linear one, whose status is unknown, is
  // included.
  expect(exchange.getSymbolsForMarketType('swap')).toEqual(['BTC/USDT:USDT']);
  // The last two arguments admit known active markets and shut out those of unknown status, which
  // leaves the spot market.
  expect(exchange.getSymbolsForMarketType(undefined, undefined, true, false)).toEqual(['BTC/USDT']);
  expect(exchange.getSymbolsForMarketType('swap', 'inverse')).toEqual([]);
  expect(() => exchange.getSymbolsForMarketType('swap', 'both')).toThrow(
    'sample getSymbolsForMarketType() requires a subType argument, one of (linear, inverse, quanto)',
  );
});

test('another instance of the same exchange can take over the catalogue', async () => {
  // marketHelperProps names the options that have to move along with the markets. One that the
  // source lacks is not created in the taker.
  const source = await loaded({ options: { marketHelperProps: ['names', 'missing'], names: { a: 1 } } });
  const taker = new Sample().setMarketsFromExchange(source);
  // The very same object is shared, and loadMarkets finds it present, so nothing is fetched.
  expect(await taker.loadMarkets()).toBe(source.markets);
  expect([taker.loads, taker.options.names, 'missing' in taker.options]).toEqual([0, { a: 1 }, false]);
  // The base Exchange has another id than sample, and the markets fit only an exchange with the
  // same one.
  expect(() => new Exchange().setMarketsFromExchange(source)).toThrow(ArgumentsRequired);
  expect(() => source.setMarketsFromExchange(new Sample())).toThrow(/must have loaded markets first/);
});

test('trading limits are laid over their markets once', async () => {
  let calls = 0;
  class Limited extends Sample {
    override async fetchTradingLimits() {
      calls++;
      return { 'BTC/USDT': { limits: { amount: { max: 7 } } }, 'NEW/USDT': { limits: {} } };
    }
  }
  const exchange = new Limited({ has: { fetchTradingLimits: true } });
  // The second call is answered from what the first one stored, hence a single fetch.
  await exchange.loadTradingLimits();
  const markets = await exchange.loadTradingLimits();
  expect(calls).toBe(1);
  // The new max joins the limits already there; a symbol without a market does not become one.
  expect(markets['BTC/USDT']!.limits).toMatchObject({ amount: { max: 7 }, cost: { min: 5 } });
  expect(markets).not.toHaveProperty(['NEW/USDT']);
});

test('an empty list of accounts is an answer, not a reason to ask again', async () => {
  let calls = 0;
  class Accounts extends Sample {
    override async fetchAccounts() {
      // Empty on the first call only, so a needless second fetch would show up as an account.
      return calls++ ? [{ id: 'main', info: {} }] : [];
    }
  }
  const exchange = new Accounts();
  await exchange.loadAccounts();
  expect(await exchange.loadAccounts()).toEqual([]);
  await exchange.loadAccounts(true);
  expect(exchange.accountsById).toEqual({ main: { id: 'main', info: {} } });
});

test('accounts are named as the exchange names them', async () => {
  const exchange = await loaded({ options: { accountsByType: { funding: 'FUND' } } });
  // The type is compared in lower case, a symbol becomes its id, and what is unknown stays as it
  // is. The last name is inherited by plain objects and must not be taken for an entry.
  const names = ['Funding', 'BTC/USD:BTC', 'BTCUSDT', 'Other', 'constructor'];
  expect(names.map((name) => exchange.convertTypeToAccount(name))).toEqual([
    'FUND',
    'BTCUSD',
    'BTCUSDT',
    'Other',
    'constructor',
  ]);
  // No markets are loaded here, so the lookup has to cope with their absence.
  expect(new Sample().convertTypeToAccount('Other')).toBe('Other');
});

test('expiry texts change their form', () => {
  const exchange = new Exchange();
  expect(exchange.convertExpireDate('240329')).toBe('2024-03-29T00:00:00Z');
  expect(exchange.convertExpireDateToMarketIdDate('240329')).toBe('29MAR24');
  // A day of one digit is padded: 5DEC24 becomes 241205.
  expect(['29MAR24', '5DEC24'].map((date) => exchange.convertMarketIdExpireDate(date))).toEqual([
    '240329',
    '241205',
  ]);
});

test('a market found by its id has the fees of the exchange and the limits loaded later', async () => {
  const exchange = new Exchange({
    fees: { trading: { taker: 0.002 } },
    has: { fetchTradingLimits: true },
    // A function in the settings takes the place of the method, so no subclass is needed.
    fetchTradingLimits: async () => ({ 'BTC/USDT': { limits: { amount: { min: 3 } } } }),
  });
  exchange.setMarkets([exchange.buildMarket({ id: 'b', baseId: 'BTC', quoteId: 'USDT' })]);
  await exchange.loadTradingLimits();
  // The entry found by id has to be the completed market that the limits were laid over, not the
  // one first passed to setMarkets.
  expect(exchange.safeMarket('b')).toMatchObject({ taker: 0.002, limits: { amount: { min: 3 } } });
});
