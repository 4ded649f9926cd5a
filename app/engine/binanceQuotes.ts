import type { Dict } from '../../marlix/base/records.ts';
import { quoteOrder } from './pricing.ts';
import { serviceUrl } from './serviceUrls.ts';
import { addQuote, type QuoteMap, splitPairSymbol } from './tickers.ts';
import { timedFetch } from './timedFetch.ts';

const pairsKnownForMs = 6 * 60 * 60 * 1000;
const referencePairs = ['EUR/USDT', 'BTC/USDT', 'ETH/USDT', 'USDC/USDT'];

/** The pairs that Binance trades. The list of all tickers is large: while this is fresh, only a few are asked for. */
let knownPairs = new Set<string>();
let pairsReadAt = -Infinity;

export async function fetchBinanceQuotes(assets: string[]): Promise<QuoteMap> {
  const isFullLoad = Date.now() - pairsReadAt > pairsKnownForMs;
  const symbols = isFullLoad ? [] : neededPairs(assets).map((pair) => pair.replace('/', ''));
  const query = symbols.length > 1 ? `?symbols=${encodeURIComponent(JSON.stringify(symbols))}` : '';
  const response = await timedFetch(`${serviceUrl('binance')}/api/v3/ticker/24hr${query}`);
  // One pair that Binance has removed since makes it refuse all of them: the next run reads the whole list again.
  if (response.status === 400) pairsReadAt = -Infinity;
  if (!response.ok) throw new Error(`Binance-Kurse: HTTP ${response.status}`);
  const tickers: Dict[] = await response.json();

  const quotes: QuoteMap = new Map();
  for (const { symbol, lastPrice, priceChangePercent, closeTime } of tickers) {
    const pair = splitPairSymbol(symbol);
    if (!pair) continue;
    const changePct24h = Number.parseFloat(priceChangePercent);
    addQuote(quotes, `${pair.base}/${pair.quote}`, Number(lastPrice), changePct24h, closeTime);
  }
  if (isFullLoad) {
    knownPairs = new Set(quotes.keys());
    pairsReadAt = Date.now();
  }
  return quotes;
}

function neededPairs(assets: string[]): string[] {
  const pairs = assets.map((asset) =>
    quoteOrder.map((quote) => `${asset}/${quote}`).find((pair) => knownPairs.has(pair)),
  );
  const known = [...referencePairs, ...pairs].filter((pair) => pair !== undefined && knownPairs.has(pair));
  return [...new Set(known as string[])];
}
