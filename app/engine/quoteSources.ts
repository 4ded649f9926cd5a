/*
 * Reads the current prices of one exchange into a map from pairs such as BTC/USDT to their quotes.
 * Binance is asked for the given assets, Bitget for its whole ticker list in one request, and any
 * other exchange through its adapter. A failure rejects the promise, which `collectQuotes` records
 * under `failed` while the other exchanges go on.
 */
import type { Dict } from '../../marlix/base/records.ts';
import { createAdapter } from './adapters.ts';
import { fetchBinanceQuotes } from './binanceQuotes.ts';
import { serviceUrl } from './serviceUrls.ts';
import { addQuote, type QuoteMap, splitPairSymbol } from './tickers.ts';
import { timedFetch } from './timedFetch.ts';

/** The prices of one exchange, at least those of the given assets. */
export function quoteSourceFor(exchange: string, assets: string[]): Promise<QuoteMap> {
  if (exchange === 'binance') return fetchBinanceQuotes(assets);
  return exchange === 'bitget' ? fetchBitgetQuotes() : fetchAdapterQuotes(exchange);
}

export async function fetchBitgetQuotes(): Promise<QuoteMap> {
  const response = await timedFetch(`${serviceUrl('bitget')}/api/v2/spot/market/tickers`);
  if (!response.ok) throw new Error(`Bitget-Kurse: HTTP ${response.status}`);
  const { data }: Dict = await response.json();
  const quotes: QuoteMap = new Map();
  // An answer without `data` gives an empty map, not an error.
  for (const { symbol, lastPr, change24h, ts } of data ?? []) {
    const pair = splitPairSymbol(symbol);
    if (!pair) continue;
    // Turns a fraction into percent: "0.025" becomes 2.5.
    const changePct24h = Number.parseFloat(change24h) * 100;
    addQuote(quotes, `${pair.base}/${pair.quote}`, Number(lastPr), changePct24h, Number(ts));
  }
  return quotes;
}

export async function fetchAdapterQuotes(exchange: string): Promise<QuoteMap> {
  const adapter = await createAdapter(exchange);
  if (!adapter) throw new Error(`${exchange}: keine MARLIX-Klasse`);
  const markets = await adapter.loadMarkets();
  const tickers = await adapter.fetchTickers();
  const quotes: QuoteMap = new Map();
  // Only `active === false` drops a market; one that is unlisted or has no such flag stays.
  for (const [symbol, ticker] of Object.entries(tickers)) {
    // A contract has a price of its own, which may be that of a thousand coins.
    if (markets[symbol]?.active === false || symbol.includes(':')) continue;
    const last = ticker.last ?? ticker.close;
    addQuote(quotes, symbol.toUpperCase(), Number(last), ticker.percentage, ticker.timestamp);
  }
  return quotes;
}
