import type { BaseError } from '../errors.ts';
import type { Dict, Int, Market, OrderBook, Str } from '../records.ts';

/** Records that are kept symbol by symbol. */
export type MarketKind = 'trades' | 'ohlcv' | 'orderbook' | LatestKind;
/** Of these only the newest record of a symbol is kept. */
export type LatestKind = 'ticker' | 'bidsasks' | 'markPrice' | 'fundingRate';
/** These are kept in one list for all symbols. */
export type ListKind = 'orders' | 'triggerOrders' | 'myTrades' | 'liquidations' | 'myLiquidations';
export type StreamKind = MarketKind | ListKind | 'positions' | 'balance';

const accountKinds = new Set<StreamKind>([
  'orders',
  'triggerOrders',
  'myTrades',
  'myLiquidations',
  'positions',
  'balance',
]);

/** Whether a stream tells of the account: what it brings must reach the program, however busy that is. */
export const isOfAccount = (stream: Stream | undefined): boolean =>
  stream !== undefined && accountKinds.has(kindOf(stream));

/**
 * A kind of records, and behind a slash what tells two streams of that kind apart: "balance/spot", "orderbook/books5".
 * A call and the handler of its frames name the same stream; the hashes follow from that.
 */
export type Stream<Kind extends StreamKind = StreamKind> = Kind | `${Kind}/${string}`;

/** What a call waits for: a stream, for one symbol or for all. */
export interface Feed {
  hash: string;
  stream: Stream;
  symbol: Str;
  market: Market | undefined;
}

export interface MarketFeed extends Feed {
  symbol: string;
  market: Market;
}

export interface CandleFeed extends MarketFeed {
  timeframe: string;
}

/** Where a book's first state comes from when the subscription does not begin with it. */
export interface BookSource {
  /** So many updates are parked first. Without this it loads at the confirmation or the first update. */
  delay?: Int;
  limit?: Int;
  /**
   * So many levels a side has that was cut: with fewer it is whole. Infinity where all of them come; where it is not
   * known, the length of a list must tell.
   */
  levels?: Int;
  params?: Dict;
  /** In place of `fetchOrderBook`. A REST request in it must get these `params`: they end it with the book. */
  load?: (params: Dict) => PromiseLike<OrderBook>;
  /**
   * The exchange's own rule for snapshots that are too old for the parked updates: how many are asked for, how far
   * apart, and what the waiters get in the end. A request that fails is then not repeated.
   */
  attempts?: { most: number; spacingMs?: number; error: () => BaseError };
}

/** What is subscribed for a feed. An adapter's further members are kept with it, until it is unsubscribed. */
export interface Topic extends Partial<Feed> {
  hash: string;
  timeframe?: string;
  /** As the exchange calls it. Feeds with the same name share one subscription. */
  name: string;
  /** What the name can carry only one of on a connection, such as a timeframe or an account. */
  only?: string | number;
  /** The levels that the stream keeps of a book; deeper ones are dropped for good. */
  depth?: Int;
  /**
   * With this a book's updates are parked until its snapshot is there: loaded, or "pushed" by the stream. "always":
   * every frame gives the whole book, so one that joins a running channel needs no subscription of its own.
   */
  snapshot?: BookSource | 'pushed' | 'always';
}

export function kindOf<Kind extends StreamKind>(stream: Stream<Kind>): Kind {
  const slash = stream.indexOf('/');
  return (slash < 0 ? stream : stream.slice(0, slash)) as Kind;
}

export function variantOf(stream: Stream): Str {
  const slash = stream.indexOf('/');
  return slash < 0 ? undefined : stream.slice(slash + 1);
}

/** By stream and symbol. Looking up a text that was just joined takes ten times as long as one that is known. */
const hashes = new Map<Stream, Map<string, string>>();
const MOST_HASHES = 20_000;

export function hashOf(stream: Stream, symbol?: Str, timeframe?: Str): string {
  if (symbol === undefined) return stream;
  if (timeframe !== undefined) return `${stream}:${symbol}:${timeframe}`;
  let known = hashes.get(stream);
  if (known === undefined || known.size > MOST_HASHES) hashes.set(stream, (known = new Map()));
  let hash = known.get(symbol);
  if (hash === undefined) known.set(symbol, (hash = `${stream}:${symbol}`));
  return hash;
}

/** The key of a stream's candles among those of their symbol. */
export function candlesKey(stream: Stream, timeframe: string): string {
  const variant = variantOf(stream);
  return variant === undefined ? timeframe : `${timeframe}/${variant}`;
}

/** Whether ending the feed ends the topic's: no symbol stands for all, and "kind/*" for every stream of the kind. */
export function covers({ hash, stream, symbol, timeframe }: Ending, topic: Topic): boolean {
  if (hash === topic.hash) return true;
  if (stream === undefined || topic.stream === undefined) return false;
  const isSameStream =
    variantOf(stream) === '*' ? kindOf(stream) === kindOf(topic.stream) : stream === topic.stream;
  return isSameStream && (symbol === undefined || (symbol === topic.symbol && timeframe === topic.timeframe));
}

/** A feed that is to end; one of an adapter's own is known by its hash alone. */
export type Ending = Pick<Topic, 'hash' | 'stream' | 'symbol' | 'timeframe'>;
