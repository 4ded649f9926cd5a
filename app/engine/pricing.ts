import type { PairQuote, QuoteMap } from './tickers.ts';

/** The order in which an asset's pairs are tried. */
export const quoteOrder = ['USDT', 'USDC', 'USD', 'FDUSD', 'EUR', 'GBP', 'CHF', 'BTC', 'ETH'];
const stablecoins = new Set(['USDT', 'USDC', 'USD', 'FDUSD', 'BUSD', 'DAI', 'TUSD', 'USDP']);

export type Fiat = 'EUR' | 'CHF' | 'GBP';

/** US dollars for one unit of a currency or coin, where known. */
export type DollarRates = Partial<Record<Fiat | 'BTC' | 'ETH', number>>;

/** From the currency's own pairs, else from the price of a bitcoin in both. */
export function fiatRateFromQuotes(fiat: Fiat, exchanges: QuoteMap[]): number | undefined {
  const direct = firstPair(exchanges, fiat, ['USDT', 'USD', 'USDC']);
  if (direct) return direct.last;
  for (const quotes of exchanges) {
    const inDollars = quotes.get('BTC/USDT') ?? quotes.get('BTC/USD');
    const inFiat = quotes.get(`BTC/${fiat}`);
    if (inDollars && inFiat) return inDollars.last / inFiat.last;
  }
  return undefined;
}

/** US dollars for one euro. */
export const eurRateFromQuotes = (exchanges: QuoteMap[]): number | undefined =>
  fiatRateFromQuotes('EUR', exchanges);

export const coinRateFromQuotes = (coin: 'BTC' | 'ETH', exchanges: QuoteMap[]): number | undefined =>
  firstPair(exchanges, coin, ['USDT', 'USD', 'USDC'])?.last;

function firstPair(exchanges: QuoteMap[], base: string, quoteCurrencies: string[]): PairQuote | undefined {
  for (const quotes of exchanges) {
    const pair = quoteCurrencies.find((quote) => quotes.has(`${base}/${quote}`));
    if (pair) return quotes.get(`${base}/${pair}`);
  }
  return undefined;
}

export interface DollarPrice {
  usd: number;
  changePct24h?: number;
}

/** What one unit of the asset costs on one exchange. */
export function priceInUsd(
  asset: string,
  quotes: QuoteMap,
  eurRate: number | undefined,
  crossRates: Omit<DollarRates, 'EUR'>,
): DollarPrice | undefined {
  if (stablecoins.has(asset)) return inDollars(quotes.get(`${asset}/USDT`) ?? { last: 1 }, 1);
  const rates: DollarRates = { ...crossRates, EUR: eurRate };
  if (asset === 'EUR' || asset === 'CHF' || asset === 'GBP') {
    const usd = rates[asset];
    return usd ? { usd } : undefined;
  }
  for (const currency of quoteOrder) {
    const quote = quotes.get(`${asset}/${currency}`);
    if (!quote || currency === 'GBP' || currency === 'CHF') continue;
    const rate = stablecoins.has(currency) ? 1 : rates[currency as keyof DollarRates];
    if (rate) return inDollars(quote, rate);
    if (currency === 'EUR') return undefined;
  }
  return undefined;
}

const inDollars = ({ last, ...change }: PairQuote, rate: number): DollarPrice => ({
  usd: last * rate,
  ...change,
});
