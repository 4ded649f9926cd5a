import { Precise } from '../../base/precise.ts';
import type { Dict, Int } from '../../base/records.ts';
import type { BookUpdate } from '../../base/ws/bookUpdates.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { interleavedChecksum } from '../../protocols/streams/interleavedChecksum.ts';
import { channelOf } from './core.ts';
import { BitgetStreamMarketData } from './marketData.ts';

const INCREMENTAL = 'books';
const fixedDepths: Int[] = [1, 5];

const channelForLimit = (limit: Int) => (fixedDepths.includes(limit) ? `books${limit}` : INCREMENTAL);

/** The checksum is made of the texts as they came, zeros at the end included. */
const textOf = (level: string[]) => `${level[0]}:${level[1]}`;

/** Order books. Each channel has its own: those of a fixed depth send it whole every time. */
export class BitgetStreamBooks extends BitgetStreamMarketData {
  /** A limit of 1 or 5 has a channel of its own; any other cuts a copy of the whole book. */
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

  /** An update repeats the number of the one before it as `pseq`; after a restart of the exchange they begin anew. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const channel = channelOf(message.arg);
    const stream = `orderbook/${channel}` as const;
    const { symbol } = this.marketOfFrame(message);
    const isWhole = channel !== INCREMENTAL || message.action === 'snapshot';
    for (const raw of this.safeRecords(message, 'data')) {
      const update: BookUpdate = {
        bids: raw.bids ?? raw.b,
        asks: raw.asks ?? raw.a,
        timestamp: this.safeInteger(raw, 'ts'),
        textOf: channel === INCREMENTAL ? textOf : undefined,
      };
      // The numbers are too long for the book's nonce.
      const topic = this.topicOf(client, stream, symbol);
      const hasGap = !isWhole && Precise.stringGt(this.safeString(raw, 'pseq'), topic?.lastSeq);
      if (topic) topic.lastSeq = this.safeString(raw, 'seq');
      const checksum = isWhole ? undefined : this.safeIntegerOmitZero(raw, 'checksum');
      const isChecked = hasGap || checksum !== undefined;
      if (isChecked && this.handleOption('watchOrderBook', 'checksum', true)) {
        update.isIntact = (book) =>
          !hasGap && (checksum === undefined || interleavedChecksum(book) === checksum);
      }
      this[isWhole ? 'replaceBook' : 'updateBook'](client, stream, symbol, update);
    }
  }
}
