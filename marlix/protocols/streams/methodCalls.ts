// Streams that are asked for with { id, method, params } and push a list `params`: p2b and whitebit.
import type { Exchange } from '../../base/exchange.ts';
import type { Dict, Int, Strings, Ticker } from '../../base/records.ts';
import type { Feed, MarketFeed, Stream } from '../../base/ws/feeds.ts';
import { urlApart } from '../../base/ws/readableUrl.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';

/** A subscription that names all the markets of its kind each time. */
interface MarketSet {
  method: string;
  /** Methods with the same name here share their markets. */
  name?: string;
  /** The ids stand in a list of their own inside `params`. */
  isNested?: boolean;
  /** Where it is not the usual one. */
  url?: string;
}

const nameOf = (method: string, marketId = '') => `${method} ${marketId}`;

/** Calls the method with these values, unless all the feeds are running. */
export function subscribeByMethod(
  exchange: Exchange,
  feeds: (Feed & { depth?: Int })[],
  method: string,
  values: unknown[],
  params: Dict,
  url: string = exchange.urls.api.ws,
) {
  const topics = feeds.map((feed) => ({ ...feed, name: nameOf(method, feed.market?.id) }));
  return exchange.subscribeTopics(url, topics, (_added, id) => ({
    id,
    method,
    params: values,
    ...params,
  }));
}

/** The same on a connection of its own, where the next call of the method would end this subscription. */
export function subscribeApart(
  exchange: Exchange,
  feed: MarketFeed,
  method: string,
  values: unknown[],
  params: Dict,
) {
  return subscribeByMethod(
    exchange,
    [feed],
    method,
    values,
    params,
    urlApart(exchange.urls.api.ws, feed.hash),
  );
}

/** Adds the feeds' markets to the set, and sends all that it holds. */
export function joinMarketSet(exchange: Exchange, feeds: MarketFeed[], set: MarketSet, params: Dict) {
  const { method, name: setName = method, isNested, url = exchange.urls.api.ws } = set;
  const topics = feeds.map((feed) => ({ ...feed, setName, name: nameOf(method, feed.market.id) }));
  return exchange.subscribeTopics(url, topics, (_added, id, all) => {
    const ids = new Set(all.filter((topic) => topic.setName === setName).map(({ market }) => market!.id));
    return { id, method, params: isNested ? [[...ids]] : [...ids], ...params };
  });
}

/** After the next ticker of any of the symbols, all that are kept of them. */
export async function watchTickersOfSet(
  exchange: Exchange,
  stream: Stream<'ticker'>,
  symbols: Strings,
  set: MarketSet,
  params: Dict,
) {
  await exchange.watchLatestForSymbols(stream, symbols, (feeds) =>
    joinMarketSet(exchange, feeds, set, params),
  );
  return exchange.filterByArrayTickers<Ticker>(exchange.tickers, 'symbol', exchange.marketSymbols(symbols));
}

/** Each row names its market; its timeframe is the one that `method` has subscribed on this connection. */
export function keepCandleRows(exchange: Exchange, client: StreamClient, method: string, rows: unknown[]) {
  for (const row of rows) {
    const topic = client.subscriptions[nameOf(method, exchange.safeString(row, 7))];
    if (topic === undefined) continue;
    const candle = exchange.parseOHLCV(row, topic.market);
    exchange.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, [candle]);
  }
}

export function keepPushedTrades(exchange: Exchange, client: StreamClient, [marketId, trades]: any[]) {
  exchange.keepRecords(client, 'trades', exchange.parseTrades(trades, exchange.safeMarket(marketId)));
}
