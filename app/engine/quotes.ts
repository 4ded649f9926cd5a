import { fetchEurUsdtRate, fetchFurtherRates } from './exchangeRates.ts';
import { messageOf, withoutUnreadable } from './failures.ts';
import {
  coinRateFromQuotes,
  type DollarRates,
  eurRateFromQuotes,
  fiatRateFromQuotes,
  priceInUsd,
} from './pricing.ts';
import { quoteSourceFor } from './quoteSources.ts';
import type { BalanceSnapshot } from './records.ts';
import type { QuoteMap } from './tickers.ts';

/** The price of one unit of an asset. A price of 0 is not known. */
export interface AssetQuote {
  /** In capitals, whatever the balances write. */
  asset: string;
  priceUsd: number;
  priceEur: number;
  priceChf?: number;
  priceGbp?: number;
  changePct24h?: number;
  /** "exchange:" and the exchange whose tickers gave the price. */
  source: string;
  fetchedAt: string;
}

export interface ValuationResult {
  quotes: AssetQuote[];
  /** The exchanges whose prices could not be read. */
  failed: { exchange: string; message: string }[];
  /** Assets without a price, in capitals. */
  unpriced: string[];
}

/** Asset to exchange to the amount held there. */
type Holdings = Map<string, Map<string, number>>;

/** Prices everything that is held, each asset on the exchange that holds most of it. Never raises. */
export async function collectQuotes(snapshots: BalanceSnapshot[]): Promise<ValuationResult> {
  const holdings = sumHoldings(snapshots);
  const { sources, failed } = await loadSources(snapshots, holdings);
  const rates = await findRates([...sources.values()]);
  const fetchedAt = new Date().toISOString();

  const quotes: AssetQuote[] = [];
  const unpriced: string[] = [];
  for (const [asset, amounts] of holdings) {
    const holders = [...amounts].toSorted(([, a], [, b]) => b - a).map(([exchange]) => exchange);
    const quote = firstQuote(asset, holders, sources, rates);
    if (quote) quotes.push({ ...quote, fetchedAt });
    else unpriced.push(asset);
  }
  return { quotes, failed, unpriced };
}

const fiatPrices = { EUR: 'priceEur', CHF: 'priceChf', GBP: 'priceGbp' } as const;

/** Where nobody tells what a currency is worth, its prices follow from what it was worth last. */
function withLastRates(quotes: AssetQuote[], last: AssetQuote[]): AssetQuote[] {
  const fields = Object.values(fiatPrices);
  const rates = fields.map((field) => {
    const known = last.find((quote) => quote.priceUsd > 0 && quote[field]);
    return known ? known[field]! / known.priceUsd : 0;
  });
  return quotes.map((quote) => {
    const prices = fields.map((field, place) => [field, quote[field] || quote.priceUsd * rates[place]!]);
    return { ...quote, ...Object.fromEntries(prices) };
  });
}

/** Adds the last known prices: of coins whose exchange tells none now, and in currencies of which nobody tells the worth. */
export function withLastQuotes(
  { quotes, failed, unpriced }: ValuationResult,
  last: AssetQuote[],
  snapshots: BalanceSnapshot[],
): ValuationResult {
  const silent = new Set(failed.map(({ exchange }) => exchange));
  const affected = sumHoldings(snapshots.filter(({ exchange }) => silent.has(exchange)));
  const isKept = (asset: string) => affected.has(asset) || Object.hasOwn(fiatPrices, asset);
  const kept = last.filter(({ asset }) => unpriced.includes(asset) && isKept(asset));
  const stillUnpriced = unpriced.filter((asset) => kept.every((quote) => quote.asset !== asset));
  return { quotes: withLastRates([...quotes, ...kept], last), failed, unpriced: stillUnpriced };
}

function sumHoldings(snapshots: BalanceSnapshot[]): Holdings {
  const holdings: Holdings = new Map();
  for (const { exchange, balances } of snapshots) {
    for (const { asset, total } of balances) {
      const code = asset.toUpperCase();
      const amounts = holdings.get(code) ?? new Map<string, number>();
      holdings.set(code, amounts.set(exchange, (amounts.get(exchange) ?? 0) + Math.abs(total)));
    }
  }
  return holdings;
}

/** The prices of all exchanges at once; one that fails is only missing. */
async function loadSources(snapshots: BalanceSnapshot[], holdings: Holdings) {
  const exchanges = [...new Set(snapshots.map(({ exchange }) => exchange))];
  const results = await Promise.allSettled(
    exchanges.map(async (exchange) => {
      const assets = [...holdings].filter(([, amounts]) => amounts.has(exchange)).map(([asset]) => asset);
      return quoteSourceFor(exchange, assets);
    }),
  );
  const sources = new Map<string, QuoteMap>();
  const failed: ValuationResult['failed'] = [];
  for (const [index, exchange] of exchanges.entries()) {
    const result = results[index]!;
    if (result.status === 'fulfilled') sources.set(exchange, result.value);
    else {
      const message = withoutUnreadable(messageOf(result.reason ?? ''));
      failed.push({ exchange, message: message || 'unbekannter Fehler' });
    }
  }
  return { sources, failed };
}

/** From the tickers, else from the sources that know nothing but currencies. */
async function findRates(exchanges: QuoteMap[]): Promise<DollarRates> {
  const EUR = eurRateFromQuotes(exchanges);
  const CHF = fiatRateFromQuotes('CHF', exchanges);
  const GBP = fiatRateFromQuotes('GBP', exchanges);
  const [euro, further] = await Promise.all([
    EUR ? undefined : fetchEurUsdtRate(),
    CHF && GBP ? undefined : fetchFurtherRates(),
  ]);
  return {
    EUR: EUR ?? euro?.rate,
    CHF: CHF ?? further?.CHF,
    GBP: GBP ?? further?.GBP,
    BTC: coinRateFromQuotes('BTC', exchanges),
    ETH: coinRateFromQuotes('ETH', exchanges),
  };
}

function firstQuote(
  asset: string,
  holders: string[],
  sources: Map<string, QuoteMap>,
  rates: DollarRates,
): Omit<AssetQuote, 'fetchedAt'> | undefined {
  for (const exchange of holders) {
    const quotes = sources.get(exchange);
    const price = quotes && priceInUsd(asset, quotes, rates.EUR, rates);
    if (!price) continue;
    const { usd: priceUsd, changePct24h } = price;
    const priceIn = (fiat: 'EUR' | 'CHF' | 'GBP') =>
      quotes.get(`${asset}/${fiat}`)?.last ?? (rates[fiat] ? priceUsd / rates[fiat] : 0);
    return {
      asset,
      priceUsd,
      priceEur: priceIn('EUR'),
      priceChf: priceIn('CHF'),
      priceGbp: priceIn('GBP'),
      ...(changePct24h !== undefined && { changePct24h }),
      source: `exchange:${exchange}`,
    };
  }
  return undefined;
}
