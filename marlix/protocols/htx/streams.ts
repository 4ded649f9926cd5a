// Public streams on channels that are named "market.<id>.<kind>": htx and bittrade.
import { BadResponse, NetworkError } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { Dict, OrderBook } from '../../base/records.ts';
import { safeDict, safeInteger, safeRecords } from '../../base/support/index.ts';
import type { BookUpdate } from '../../base/ws/bookUpdates.ts';
import type { BookSource, CandleFeed, MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic } from '../../base/ws/topicTable.ts';

// Frames come gzipped as { ch, ts, tick }. A spot book begins with a snapshot that is asked for on the same socket.

export const channelOptions = { tradesLimit: 1000, OHLCVLimit: 1000, api: 'api', ws: { gunzip: true } };

export const TICKER_CHANNEL = 'market.{marketId}.detail';
export const TRADE_CHANNEL = 'market.{marketId}.trade.detail';

const handlersByKind = {
  depth: 'handleOrderBook',
  mbp: 'handleOrderBook',
  detail: 'handleTicker',
  bbo: 'handleTicker',
  ticker: 'handleTicker',
  trade: 'handleTrades',
  kline: 'handleOHLCV',
} as const;

type Handlers = {
  [name in (typeof handlersByKind)[keyof typeof handlersByKind]]: (
    client: StreamClient,
    message: Dict,
    topic: MarketTopic,
  ) => void;
};

/** A feed with the channel that serves it. */
export type MarketTopic = MarketFeed & HeldTopic;

export const topicOn = (template: string, feed: MarketFeed): MarketTopic => ({
  ...feed,
  name: template.replace('{marketId}', feed.market.id),
});

export function candleTopic(exchange: Exchange, feed: CandleFeed): MarketTopic {
  const interval = exchange.safeString(exchange.timeframes, feed.timeframe, feed.timeframe);
  return { ...topicOn(`market.{marketId}.kline.${interval}`, feed), only: feed.timeframe };
}

/** The book of a pair; `attempts` says how often its snapshot is asked for. */
export function spotBookTopic(
  exchange: Exchange,
  url: string,
  feed: MarketFeed,
  depth: number,
  attempts: NonNullable<BookSource['attempts']>,
): MarketTopic {
  const topic = topicOn(`market.{marketId}.mbp.${depth}`, feed);
  return { ...topic, depth, snapshot: { load: () => requestSnapshot(exchange, url, topic), attempts } };
}

async function requestSnapshot(exchange: Exchange, url: string, topic: MarketTopic): Promise<OrderBook> {
  const answer = await exchange.ask(url, (id) => ({ req: topic.name, id }));
  const nonce = safeInteger(answer.data, 'seqNum');
  if (nonce === undefined) {
    throw new BadResponse(`${exchange.id} got an answer that is no order book: ${exchange.json(answer)}`);
  }
  return { ...exchange.parseOrderBook(answer.data, topic.symbol, safeInteger(answer, 'ts')), nonce };
}

export function subscribeChannel(exchange: Exchange, url: string, topic: MarketTopic, params: Dict) {
  return exchange.subscribeTopics(url, [topic], (_added, id) => ({ sub: topic.name, id, ...params }));
}

/** Hands the frame of a channel that is subscribed to its handler. */
export function dispatchChannel(handlers: Handlers, client: StreamClient, message: Dict): void {
  const topic: MarketTopic | undefined = client.subscriptions[message.ch];
  if (!topic || !safeDict(message, 'tick')) return;
  const handler = handlersByKind[topic.name.split('.')[2] as keyof typeof handlersByKind];
  if (handler) handlers[handler](client, message, topic);
}

export function keepTicker(exchange: Exchange, client: StreamClient, message: Dict, topic: MarketTopic) {
  const timestamp = safeInteger(message, 'ts');
  const ticker = exchange.parseTicker(message.tick, topic.market);
  exchange.keepLatest(client, 'ticker', [
    { ...ticker, symbol: topic.symbol, timestamp, datetime: exchange.iso8601(timestamp) },
  ]);
}

export function keepTrades(exchange: Exchange, client: StreamClient, { tick }: Dict, topic: MarketTopic) {
  const trades = safeRecords(tick, 'data').map((raw) => exchange.parseTrade(raw, topic.market));
  exchange.keepRecords(client, 'trades', trades);
}

export function keepCandle(exchange: Exchange, client: StreamClient, { tick }: Dict, topic: MarketTopic) {
  const candle = exchange.parseOHLCV(tick, topic.market);
  exchange.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, [candle]);
}

/** Each update names the one before it. With `mayOverlap` one that began before the book's nonce applies too. */
export function spotBookUpdate({ tick, ts }: Dict, { mayOverlap = false } = {}): BookUpdate {
  const previous = safeInteger(tick, 'prevSeqNum');
  const last = safeInteger(tick, 'seqNum');
  const follows = (nonce: number) => {
    if (previous === undefined || last === undefined) return 'stale';
    if (previous > nonce) return 'gap';
    return (mayOverlap ? last > nonce : previous === nonce) ? 'next' : 'stale';
  };
  return { bids: tick.bids, asks: tick.asks, timestamp: ts, last, follows };
}

/** The exchange pings, and wants its number back; each kind of connection has its own form for that. */
export function answerPing(exchange: Exchange, client: StreamClient, message: Dict): void {
  client.send(pongTo(message)).catch((error) => {
    client.onError(new NetworkError(`${exchange.id} pong failed ${exchange.exceptionMessage(error)}`));
  });
}

function pongTo(message: Dict): Dict {
  if (message.ping !== undefined) return { pong: safeInteger(message, 'ping') };
  if (message.action === 'ping') return { action: 'pong', data: { ts: safeInteger(message.data, 'ts') } };
  return { op: 'pong', ts: safeInteger(message, 'ts') };
}
