import type { Dict, Int } from '../../base/records.ts';
import type { Stream } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { channelOf, typeOf, USUAL_DEPTH } from './core.ts';
import { BitmartStreamMarketData } from './marketData.ts';

const depths = [100, 50, 20, 10, 5];
const BID_WAY = 1;

const depthOf = (channel: string): Int => depths.find((depth) => channel.includes(String(depth)));

const channelFor = (type: string, depth: string) =>
  type === 'swap' && depth === USUAL_DEPTH ? 'depth50' : depth;

/** Order books, one for each channel. The channel sets their depth: `limit` only cuts what the caller gets. */
export class BitmartStreamBooks extends BitmartStreamMarketData {
  /** The option `depth` of this operation names the channel, such as "depth5". */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('watchOrderBook', this.market(symbol), params);
    const depth = this.safeString(this.options.watchOrderBook, 'depth', USUAL_DEPTH);
    return this.watchChannel([symbol], limit, channelFor(type, depth), type, query);
  }

  /** The parameter or option `depth` names the channel. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [wanted, type, rest] = this.getParamsForMultipleSub('watchOrderBookForSymbols', symbols, params);
    const [depth, query] = this.handleOptionAndParams(rest, 'watchOrderBookForSymbols', 'depth', USUAL_DEPTH);
    return this.watchChannel(wanted, limit, channelFor(type, depth), type, query);
  }

  private watchChannel(symbols: string[], limit: Int, channel: string, type: string, params: Dict) {
    return this.watchBooks(`orderbook/${channel}`, symbols, limit, (feeds) =>
      this.subscribeMultiple(feeds, channel, type, params),
    );
  }

  /** Without the parameter `depth` it ends whichever channels are subscribed. */
  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const methodName = 'unWatchOrderBookForSymbols';
    const [wanted, type, rest] = this.getParamsForMultipleSub(methodName, symbols, params);
    const [depth, query] = this.handleOptionAndParams(rest, methodName, 'depth', '*');
    return this.unsubscribe(this.feedsOf(`orderbook/${channelFor(type, depth)}`, wanted), query);
  }

  /** The changes of a pair's book are numbered one by one. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const channel = channelOf(message);
    const stream = `orderbook/${channel}` as const;
    for (const raw of this.entriesOfFrame(message)) {
      const { symbol } = this.marketOfEntry(raw, typeOf(message));
      const terms = { depth: depthOf(channel), timestamp: this.safeInteger(raw, 'ms_t') };
      if (typeOf(message) === 'swap') {
        const sides = this.sidesWith(client, stream, symbol, raw);
        if (sides) this.replaceBook(client, stream, symbol, { ...sides, ...terms, keys: ['price', 'vol'] });
      } else {
        const step = raw.type === 'snapshot' || !channel.includes('increase') ? 'replaceBook' : 'updateBook';
        const version = this.safeInteger(raw, 'version');
        this[step](client, stream, symbol, {
          bids: raw.bids,
          asks: raw.asks,
          ...terms,
          first: version,
          last: version,
        });
      }
    }
  }

  /** A contract's frame is all of one side. The last of each stays with the topic; this gives them once both have levels. */
  private sidesWith(client: StreamClient, stream: Stream, symbol: string, raw: Dict): Dict | undefined {
    const topic = this.topicOf(client, stream, symbol);
    if (!topic) return undefined;
    const side = this.safeInteger(raw, 'way') === BID_WAY ? 'bids' : 'asks';
    topic.sides = { ...topic.sides, [side]: this.safeList(raw, 'depths') };
    return topic.sides.bids?.length && topic.sides.asks?.length ? topic.sides : undefined;
  }
}
