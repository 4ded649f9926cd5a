/*
 * Tests how held assets get their prices: which exchange's ticker is taken, how pairs in other
 * currencies are converted, and where a rate comes from when the tickers lack it. Exchanges are
 * fake classes put into the shared `exchangeAdapters` table, and web services are answered by
 * `playServices`; both must be in place before `collectQuotes` runs. The date stands still unless
 * a test moves it, which the checks on ticker age and on the six-hour interval rely on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fetchEurUsdtRate } from '../../../app/engine/exchangeRates.ts';
import { type AssetQuote, collectQuotes, withLastQuotes } from '../../../app/engine/quotes.ts';
import type { BalanceSnapshot } from '../../../app/engine/records.ts';
import { splitPairSymbol } from '../../../app/engine/tickers.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { exchangeAdapters } from '../../../server/exchangeAdapters.ts';
import { playServices } from './services.ts';

const hourMs = 60 * 60 * 1000;
/**
 * A copy, because the tests change the table itself; a second reference to it would be emptied
 * along with it.
 */
const originalAdapters = { ...exchangeAdapters };

beforeEach(() => {
  // Only `Date` is faked. Timers stay real, so code that waits for one still goes on.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2026, 0, 1) });
});
afterEach(() => {
  vi.useRealTimers();
  // The table is emptied and refilled in place, since other modules hold the same object. Deleting
  // first also drops entries that only a test had added.
  for (const exchange of Object.keys(exchangeAdapters)) delete exchangeAdapters[exchange];
  Object.assign(exchangeAdapters, originalAdapters);
});

/** Lets an exchange deliver these last prices, or fail. */
function playExchange(exchange: string, tickers: Record<string, object | number> | Error): void {
  class FakeExchange extends Exchange {
    override async loadMarkets(): Promise<any> {
      // The one market listed is inactive. That is why `OFF/USDT` gives no price below, although
      // its ticker says 1.
      return { 'OFF/USDT': { active: false } };
    }
    override async fetchTickers(): Promise<any> {
      if (tickers instanceof Error) throw tickers;
      // A bare number is short for a ticker with just a last price. An object passes unchanged, so
      // a test can add a timestamp or give `close` instead of `last`.
      const entries = Object.entries(tickers).map(([symbol, ticker]) => [
        symbol,
        typeof ticker === 'number' ? { last: ticker } : ticker,
      ]);
      return Object.fromEntries(entries);
    }
  }
  exchangeAdapters[exchange] = async () => FakeExchange;
}

function holding(exchange: string, amounts: Record<string, number>): BalanceSnapshot {
  const balances = Object.entries(amounts).map(([asset, total]) => {
    return { asset, free: total, locked: 0, total, walletType: 'spot' as const };
  });
  return { connectionId: exchange, exchange, fetchedAt: '', balances };
}

test('the exchange that holds most of an asset and can price it gives the price', async () => {
  playServices({});
  playExchange('kraken', { 'SOL/USDT': 100, 'SOL/EUR': 90, 'ADA/USD': 1, 'EUR/USD': 1.25 });
  playExchange('okx', { 'SOL/USDT': { last: 101, percentage: 2.5 } });
  playExchange('mexc', new Error('mexc is down'));
  // For SOL, okx beats kraken's 10 because the negative 12 counts by its size; with its sign, -12
  // + 8 would lose. The lower-case `sol` joins the same asset. ADA is held mostly on mexc, which
  // fails, then on okx, which has no ticker for it, so kraken prices it.
  const { quotes, failed, unpriced } = await collectQuotes([
    holding('kraken', { SOL: 10, ADA: 1 }),
    holding('okx', { SOL: -12, ADA: 5 }),
    holding('okx', { sol: 8 }),
    holding('mexc', { ADA: 100, XYZ: 1 }),
  ]);
  // The euro rate comes from kraken's EUR/USD of 1.25, even for the okx price: 101 / 1.25. SOL/EUR
  // at 90 is not used for it.
  expect(quotes).toMatchObject([
    { asset: 'SOL', priceUsd: 101, priceEur: 101 / 1.25, changePct24h: 2.5, source: 'exchange:okx' },
    { asset: 'ADA', priceUsd: 1, priceEur: 0.8, source: 'exchange:kraken' },
  ]);
  expect(failed).toEqual([{ exchange: 'mexc', message: 'mexc is down' }]);
  expect(unpriced).toEqual(['XYZ']);
});

test('each kind of pair gives its price, and dead or foreign tickers give none', async () => {
  playServices({});
  const now = Date.now();
  // Nothing but these tickers can give a rate here. Symbols with a settlement part after the colon
  // are derivatives and must not count, so ONLYSWAP stays unpriced. The age limit lies between the
  // 47 and 49 hours of the two OLD tickers.
  playExchange('kraken', {
    'BTC/USDT': 50_000,
    'BTC/USDT:USDT': 49_000,
    'BTC/USDT:USDT-260130-90000-C': 7,
    'ONLYSWAP/USDT:USDT': 2,
    'BTC/EUR': 40_000,
    'stETH/USDT': 3000,
    'EURONLY/EUR': 10,
    'POUND/GBP': 5,
    'POUND/BTC': 0.001,
    'OLD/USDT': { last: 1, timestamp: now - 49 * hourMs },
    'OLD/BTC': { close: 0.0001, timestamp: now - 47 * hourMs },
    'OFF/USDT': 1,
    'ZERO/USDT': 0,
  });
  const held = {
    BTC: 1,
    stETH: 1,
    EURONLY: 1,
    POUND: 1,
    OLD: 1,
    EUR: 1,
    USDC: 1,
    OFF: 1,
    ZERO: 1,
    ONLYSWAP: 1,
  };
  const { quotes, unpriced } = await collectQuotes([holding('kraken', held)]);
  // BTC at 50,000 USDT and 40,000 EUR makes the euro 1.25, so EURONLY is 10 * 1.25 = 12.5. The
  // pound has no rate, so POUND goes through BTC: 0.001 * 50,000 = 50. OLD does too, as its USDT
  // ticker is too old: 0.0001 * 50,000 = 5.
  expect(Object.fromEntries(quotes.map(({ asset, priceUsd }) => [asset, priceUsd]))).toEqual({
    BTC: 50_000,
    STETH: 3000,
    EURONLY: 12.5,
    POUND: 50,
    OLD: 5,
    EUR: 1.25,
    USDC: 1,
  });
  // A currency without a known rate is given as 0, not left out.
  expect(quotes.find(({ asset }) => asset === 'EUR')).toMatchObject({
    priceEur: 1,
    priceChf: 0,
    priceGbp: 0,
  });
  expect(unpriced).toEqual(['OFF', 'ZERO', 'ONLYSWAP']);
});

const eurPrice = 'GET /proxy/binance/api/v3/ticker/price?symbol=EURUSDT';
const tetherInEur = 'GET /proxy/coingecko/api/v3/simple/price?ids=tether&vs_currencies=eur';
const tetherInOthers = 'GET /proxy/coingecko/api/v3/simple/price?ids=tether&vs_currencies=chf,gbp';

test('currencies that the tickers lack are converted by other sources, or not at all', async () => {
  playExchange('kraken', { 'SOL/USDT': 100, 'ONLY/EUR': 10, 'ONLY/BTC': 1, 'BTC/USDT': 50_000 });
  const snapshots = [holding('kraken', { SOL: 1, ONLY: 1 })];

  // One USDT is 1 / 1.25 = 0.8 euro, 0.8 francs and 0.75 pounds, which turns SOL's 100 into 80, 80
  // and 75. ONLY follows its euro pair, 10 * 1.25, and not its BTC pair, which would give 50,000.
  playServices({ [eurPrice]: { price: '1.25' }, [tetherInOthers]: { tether: { chf: 0.8, gbp: 0.5 * 1.5 } } });
  const [sol, only] = (await collectQuotes(snapshots)).quotes;
  expect(sol).toMatchObject({ priceUsd: 100, priceEur: 80, priceGbp: 75 });
  expect(sol?.priceChf).toBeCloseTo(80);
  expect(only).toMatchObject({ priceUsd: 12.5, priceEur: 10 });

  // Now no source tells the euro rate. ONLY goes unpriced rather than being priced by its BTC
  // pair, while SOL keeps its dollar price.
  playServices({});
  const { quotes, unpriced } = await collectQuotes(snapshots);
  expect(quotes).toMatchObject([{ asset: 'SOL', priceUsd: 100, priceEur: 0, priceChf: 0, priceGbp: 0 }]);
  expect(unpriced).toEqual(['ONLY']);
});

const quoteOf = (asset: string, priceUsd: number, prices: Partial<AssetQuote> = {}): AssetQuote => ({
  asset,
  priceUsd,
  priceEur: priceUsd * 0.9,
  source: 'exchange:kraken',
  fetchedAt: '',
  ...prices,
});

test('a currency of which nobody tells the worth has its last one', () => {
  // Both last quotes imply 0.8 francs to the dollar, and 0.9 euro by the default in `quoteOf`. The
  // new BTC price of 200 thus becomes 160 and 180. No last quote has pounds, so these stay 0.
  const last = [quoteOf('BTC', 100, { priceChf: 80 }), quoteOf('CHF', 1.25, { priceChf: 1 })];
  const found = {
    quotes: [quoteOf('BTC', 200, { priceEur: 0, priceChf: 0 })],
    failed: [],
    unpriced: ['CHF', 'X'],
  };
  const { quotes, unpriced } = withLastQuotes(found, last, []);
  expect(quotes).toMatchObject([
    { asset: 'BTC', priceUsd: 200, priceEur: 180, priceChf: 160, priceGbp: 0 },
    { asset: 'CHF', priceUsd: 1.25, priceChf: 1 },
  ]);
  expect(unpriced).toEqual(['X']);
});

test('the first plausible rate of the euro is taken', async () => {
  const requests = playServices({ [eurPrice]: { price: '1.1623' } });
  expect(await fetchEurUsdtRate()).toEqual({ rate: 1.1623, source: 'Binance' });
  expect(requests).toHaveLength(1);
  // 2.5 is refused as implausible, so the second source is asked. It gives the euro price of one
  // tether, and 1 / 0.8 = 1.25.
  playServices({ [eurPrice]: { price: '2.5' }, [tetherInEur]: { tether: { eur: 0.8 } } });
  expect(await fetchEurUsdtRate()).toEqual({ rate: 1.25, source: 'CoinGecko' });
  // A body that is not JSON and a price of 0 both count as no answer: the result is undefined, not
  // an exception or an infinite rate.
  playServices({ [eurPrice]: new Response('<html>'), [tetherInEur]: { tether: { eur: 0 } } });
  expect(await fetchEurUsdtRate()).toBeUndefined();
});

const ticker = (symbol: string, lastPrice: string) => {
  return { symbol, lastPrice, priceChangePercent: '-1.5', closeTime: Date.now() };
};

test('Binance is asked for all its prices every six hours, and for the needed ones in between', async () => {
  const tickersPath = '/proxy/binance/api/v3/ticker/24hr';
  const pairs = [
    ticker('BTCUSDT', '50000'),
    ticker('SOLBTC', '0.002'),
    ticker('SOLETH', '1'),
    ticker('EURUSDT', '1.25'),
  ];
  // The key has no query, so the full request and the one with `symbols` get the same answer.
  const requests = playServices({ [`GET ${tickersPath}`]: pairs });
  const collect = async () => {
    const { quotes } = await collectQuotes([holding('binance', { SOL: 1, NEW: 1 })]);
    // SOL is priced through BTC: 0.002 * 50,000 = 100, and 100 / 1.25 = 80 euro. SOLETH is of no
    // use, as ETH has no price here.
    expect(quotes).toMatchObject([{ asset: 'SOL', priceUsd: 100, priceEur: 80, changePct24h: -1.5 }]);
    return requests.findLast(({ url }) => url.startsWith(tickersPath))?.url;
  };
  expect(await collect()).toBe(tickersPath);
  // The shorter request names only the pairs that the result needs, so SOLETH is missing. It
  // builds on what the first call learned, so the order of these calls matters.
  expect(await collect()).toBe(
    `${tickersPath}?symbols=${encodeURIComponent('["EURUSDT","BTCUSDT","SOLBTC"]')}`,
  );
  vi.setSystemTime(Date.now() + 6 * hourMs + 1);
  expect(await collect()).toBe(tickersPath);
});

// Endings can overlap: BTCFDUSD must be cut before FDUSD, not before USD. USDT alone would leave
// an empty base, so it is no pair.
test.each([
  ['BTCUSDT', 'BTC', 'USDT'],
  ['FDUSDUSDT', 'FDUSD', 'USDT'],
  ['BTCFDUSD', 'BTC', 'FDUSD'],
  ['USDTTRY', 'USDT', 'TRY'],
  ['USDT', undefined, undefined],
])('%s is a pair of %s and %s', (symbol, base, quote) => {
  expect(splitPairSymbol(symbol)).toEqual(base && { base, quote });
});
