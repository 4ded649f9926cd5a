import type { Dict, Int } from '../../base/records.ts';
import type { BookUpdate } from '../../base/ws/bookUpdates.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { interleavedChecksum } from '../../protocols/streams/interleavedChecksum.ts';
import { channelOf } from './core.ts';
import { BitgetStreamMarketData } from './marketData.ts';

const INCREMENTAL = 'books';
const fixedDepths: Int[] = [1, 5, 15, 50];

const channelForLimit = (limit: Int) => (fixedDepths.includes(limit) ? `books${limit}` : INCREMENTAL);

/** The checksum is made of the texts as they came, zeros at the end included. */
const textOf = (level: string[]) => `${level[0]}:${level[1]}`;

/** Order books. Each channel has its own: those of a fixed depth send it whole every time. */
export class BitgetStreamBooks extends BitgetStreamMarketData {
  /** A limit of 1, 5, 15 or 50 has a channel of its own; any other cuts a copy of the whole book. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const methodName = 'watchOrderBookForSymbols';
    const channel = channelForLimit(limit);
    const [uta, query] = this.handleUtaAndParams(methodName, params);
    return this.watchBooks(`orderbook/${channel}`, symbols, limit, (feeds) =>
      this.watchPublic(methodName, uta, feeds, channel, uta ? { ...query, uta } : query),
    );
  }

  /** Without the parameter `limit` it ends whichever depths are subscribed. */
  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const limit = this.safeInteger(params, 'limit');
    const feeds = this.marketFeedsOf(
      `orderbook/${limit === undefined ? '*' : channelForLimit(limit)}`,
      symbol,
    );
    return this.unWatchChannel('watchOrderBook', feeds, this.omit(params, 'limit'));
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const raw = message.data?.[0];
    if (!raw) return;
    const channel = channelOf(message.arg);
    const stream = `orderbook/${channel}` as const;
    const { symbol } = this.marketOfFrame(message);
    const update: BookUpdate = {
      bids: raw.bids ?? raw.b,
      asks: raw.asks ?? raw.a,
      timestamp: this.safeInteger(raw, 'ts'),
      textOf: channel === INCREMENTAL ? textOf : undefined,
    };
    if (channel !== INCREMENTAL || message.action === 'snapshot') {
      this.replaceBook(client, stream, symbol, update);
      return;
    }
    const checksum = this.safeIntegerOmitZero(raw, 'checksum');
    if (checksum !== undefined && this.handleOption('watchOrderBook', 'checksum', true)) {
      update.isIntact = (book) => interleavedChecksum(book) === checksum;
    }
    this.updateBook(client, stream, symbol, update);
  }
}
