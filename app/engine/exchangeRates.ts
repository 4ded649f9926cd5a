/*
 * Reads through the relay what a euro, a franc and a pound cost in USDT. The euro's sources are
 * asked one after another until one gives a plausible rate; franc and pound share a single
 * request. A failed request leaves its rates out instead of raising.
 */
import type { Dict } from '../../marlix/base/records.ts';
import type { Fiat } from './pricing.ts';
import { relayUrl } from './serviceUrls.ts';
import { timedFetch } from './timedFetch.ts';

export interface EurUsdtRate {
  /** USDT for one euro. */
  rate: number;
  source: string;
}

const timeoutMs = 10_000;
const tetherPrices = 'coingecko/api/v3/simple/price?ids=tether&vs_currencies=';

const rateSources: Record<string, () => Promise<number>> = {
  Binance: async () => Number((await readJson('binance/api/v3/ticker/price?symbol=EURUSDT')).price),
  // The answer is euros per USDT, so it is inverted: 0.8 becomes 1.25 USDT per euro.
  CoinGecko: async () => 1 / Number((await readJson(`${tetherPrices}eur`)).tether.eur),
};

/** The first plausible answer; nothing when no source gives one. */
export async function fetchEurUsdtRate(): Promise<EurUsdtRate | undefined> {
  for (const [source, readRate] of Object.entries(rateSources)) {
    const rate = await readRate().catch(() => undefined);
    if (isPlausible(rate)) return { rate, source };
  }
  return undefined;
}

/** USDT for one franc and one pound, where known. */
export async function fetchFurtherRates(): Promise<Partial<Record<Fiat, number>>> {
  const { tether }: Dict = await readJson(`${tetherPrices}chf,gbp`).catch(() => ({}));
  // A missing price becomes NaN and a price of 0 Infinity; isPlausible drops both, for each
  // currency separately.
  const CHF = 1 / Number(tether?.chf);
  const GBP = 1 / Number(tether?.gbp);
  return { ...(isPlausible(CHF) && { CHF }), ...(isPlausible(GBP) && { GBP }) };
}

const isPlausible = (rate: number | undefined): rate is number => !!rate && rate > 0.5 && rate < 2;

async function readJson(path: string): Promise<Dict> {
  const response = await timedFetch(relayUrl(path), {}, timeoutMs);
  return response.json();
}
