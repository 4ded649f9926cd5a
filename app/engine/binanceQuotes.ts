import type { Dict } from '../../marlix/base/records.ts';
import { quoteOrder } from './pricing.ts';
import { serviceUrl } from './serviceUrls.ts';
import { addQuote, type QuoteMap, splitPairSymbol } from './tickers.ts';
import { timedFetch } from './timedFetch.ts';

const pairsKnownForMs = 6 * 60 * 60 * 1000;
const referencePairs = ['EUR/USDT', 'BTC/USDT', 'ETH/USDT', 'USDC/USDT'];

/** Binance's symbols by pair. The list of all tickers is large: while this is fresh, only a few are asked for. */
const binancePairCache = { symbols: new Map<string, string>(), filledAt: -Infinity };

export async function fetchBinanceQuotes(assets: string[]): Promise<QuoteMap> {
  const isFullLoad = Date.now() - binancePairCache.filledAt > pairsKnownForMs;
  const symbols = isFullLoad ? [] : neededSymbols(assets);
  const query = symbols.length > 1 ? `?symbols=${encodeURIComponent(JSON.stringify(symbols))}` : '';
  const response = await timedFetch(`${serviceUrl('binance')}/api/v3/ticker/24hr${query}`);
  // One pair that Binance has removed since makes it refuse all of them: the next run reads the whole list again.
  if (response.status === 400) binancePairCache.filledAt = -Infinity;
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
    binancePairCache.symbols = new Map([...quotes.keys()].map((pair) => [pair, pair.replace('/', '')]));
    binancePairCache.filledAt = Date.now();
  }
  return quotes;
}

function neededSymbols(assets: string[]): string[] {
  const { symbols } = binancePairCache;
  const pairs = assets.map((asset) =>
    quoteOrder.map((quote) => `${asset}/${quote}`).find((pair) => symbols.has(pair)),
  );
  const needed = [...referencePairs, ...pairs].map((pair) => symbols.get(pair ?? ''));
  return [...new Set(needed.filter((symbol) => symbol !== undefined))];
}
