// Streams with quotes by topic, and the events of an account at a listen key: toobit and hashkey.
import type { Exchange } from '../../base/exchange.ts';
import type { Dict, Market } from '../../base/records.ts';
import type { BookUpdate } from '../../base/ws/bookUpdates.ts';
import type { Deferred } from '../../base/ws/deferred.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';

// Quotes and events have a connection each. The adapter adds its own members and finishes each record.

/** Subscribes one topic for these markets. The message names them all, also those that are subscribed already. */
export function subscribeQuotes(
  exchange: Exchange,
  url: string,
  feeds: MarketFeed[],
  topic: string,
  params: Dict,
): Deferred {
  const snapshot = topic === 'depth' ? ('always' as const) : undefined;
  const topics = feeds.map((feed) => ({ ...feed, name: `${topic} ${feed.market.id}`, snapshot }));
  return exchange.subscribeTopics(url, topics, () => {
    const symbol = feeds.map(({ market }) => market.id).join(',');
    return exchange.deepExtend({ symbol, topic, event: 'sub' }, params);
  });
}

export const bookTerms = (exchange: Exchange, raw: Dict): BookUpdate => ({
  bids: raw.b,
  asks: raw.a,
  timestamp: exchange.safeInteger(raw, 't'),
});

/** The currencies of a balance event, by code. */
export function balanceEntries(exchange: Exchange, event: Dict, { withInfo = false } = {}): Dict {
  const entries: Dict = {};
  for (const raw of exchange.safeRecords(event, 'B')) {
    const code = exchange.safeCurrencyCode(exchange.safeString(raw, 'a'));
    const amounts = { free: exchange.safeString(raw, 'f'), used: exchange.safeString(raw, 'l') };
    if (code) entries[code] = withInfo ? { ...amounts, info: raw } : amounts;
  }
  return entries;
}

export const orderEventTerms = (exchange: Exchange, raw: Dict, market: Market): Dict => ({
  id: exchange.safeString(raw, 'i'),
  clientOrderId: exchange.safeString(raw, 'c'),
  timestamp: exchange.safeInteger(raw, 'O'),
  symbol: market.symbol,
  amount: exchange.safeString(raw, 'q'),
  filled: exchange.safeString(raw, 'z'),
  info: raw,
});

export const tradeEventTerms = (exchange: Exchange, raw: Dict, market: Market): Dict => ({
  order: exchange.safeString(raw, 'o'),
  timestamp: exchange.safeInteger(raw, 't'),
  symbol: market.symbol,
  price: exchange.safeString(raw, 'p'),
  amount: exchange.safeString(raw, 'q'),
  info: raw,
});

export const positionEventTerms = (exchange: Exchange, raw: Dict, market?: Market): Dict => ({
  symbol: exchange.safeSymbol(exchange.safeString(raw, 's'), market),
  timestamp: exchange.safeInteger(raw, 'E'),
  side: exchange.safeStringLower(raw, 'S'),
  contracts: exchange.safeNumber(raw, 'P'),
  entryPrice: exchange.safeNumber(raw, 'p'),
  liquidationPrice: exchange.safeNumberOmitZero(raw, 'f'),
  unrealizedPnl: exchange.safeNumber(raw, 'up'),
  realizedPnl: exchange.safeNumber(raw, 'r'),
  marginMode: exchange.safeStringLower(raw, 'mt'),
  maintenanceMargin: exchange.safeNumber(raw, 'mm'),
  info: raw,
});
