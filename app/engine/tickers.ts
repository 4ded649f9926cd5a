export interface PairQuote {
  last: number;
  changePct24h?: number;
}

/** One exchange's prices by pair, such as BTC/USDT; in capitals. */
export type QuoteMap = Map<string, PairQuote>;

const freshForMs = 48 * 60 * 60 * 1000;

/** A suffix stands before those that it ends with. */
const pairSuffixes = [
  'FDUSD',
  'USDT',
  'USDC',
  'BUSD',
  'TUSD',
  'EUR',
  'TRY',
  'GBP',
  'BRL',
  'JPY',
  'BTC',
  'ETH',
  'BNB',
];

/** Exchanges keep listing the last price of pairs that nobody trades any more. */
export function isFreshTicker(timestamp: number | undefined, now = Date.now()): boolean {
  return !timestamp || !Number.isFinite(timestamp) || now - timestamp <= freshForMs;
}

/** BTCUSDT is BTC in USDT. */
export function splitPairSymbol(symbol: string): { base: string; quote: string } | undefined {
  const quote = pairSuffixes.find((suffix) => symbol.endsWith(suffix) && symbol.length > suffix.length);
  return quote === undefined ? undefined : { base: symbol.slice(0, -quote.length), quote };
}

/** Enters a price unless it is unreadable or too old. */
export function addQuote(
  quotes: QuoteMap,
  pair: string,
  last: number,
  changePct24h: number | undefined,
  timestamp?: number,
): void {
  if (!Number.isFinite(last) || last <= 0 || !isFreshTicker(timestamp)) return;
  quotes.set(pair, { last, ...(Number.isFinite(changePct24h) && { changePct24h }) });
}
