/*
 * Watches order books over a choice of channels and keeps the book of each channel under its own
 * stream. A limit or a depth picks the channel, whose row in the table gives the stream, the depth
 * and whether a login comes first. Frames find the same row again through the channel in their
 * `arg`, then replace the kept book or update it, with sequence numbers telling whether an update
 * fits.
 */
import { AuthenticationError, InvalidNonce } from '../../base/errors.ts';
import type { Dict, Int } from '../../base/records.ts';
import type { BookSnapshot } from '../../base/ws/bookUpdates.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { OkxStreamMarketData } from './marketData.ts';

/** Each channel has a book of its own. The small ones send it whole every time. */
const bookChannels = {
  'bbo-tbt': { stream: 'orderbook/bbo-tbt', depth: 1, isWhole: true, needsLogin: false },
  books5: { stream: 'orderbook/books5', depth: 5, isWhole: true, needsLogin: false },
  books: { stream: 'orderbook/books', depth: 400, isWhole: false, needsLogin: false },
  'books50-l2-tbt': { stream: 'orderbook/books50-l2-tbt', depth: 50, isWhole: false, needsLogin: true },
  'books-l2-tbt': { stream: 'orderbook/books-l2-tbt', depth: 400, isWhole: false, needsLogin: true },
} as const;

type BookChannel = keyof typeof bookChannels;

/**
 * Both `books` and `books-l2-tbt` have 400 levels; a limit of 400 takes the one without a login,
 * so the other is reached only through `depth`.
 */
const channelsByLimit: { [limit: number]: BookChannel } = {
  1: 'bbo-tbt',
  2: 'books5',
  3: 'books5',
  4: 'books5',
  5: 'books5',
  50: 'books50-l2-tbt',
  400: 'books',
};

/** Order books. An update names the one before it. */
export class OkxStreamBooks extends OkxStreamMarketData {
  /** A limit of 1 to 5, 50 or 400 chooses the channel; else the parameter or option `depth` names it. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const channel = this.bookChannel(limit, params);
    const { stream, needsLogin } = bookChannels[channel];
    if (needsLogin && !this.checkRequiredCredentials(false)) {
      throw new AuthenticationError(
        `${this.id} watchOrderBook/watchOrderBookForSymbols requires authentication for this depth. Add credentials or change the depth option to books or books5`,
      );
    }
    const subscribe = async (feeds: Feed[]) => {
      // The login goes to the public address, where the subscription follows, because each
      // connection logs in on its own.
      if (needsLogin) await this.authenticate({ access: 'public' });
      return this.subscribeMultiple('public', channel, feeds);
    };
    return this.watchBooks(stream, symbols, limit, subscribe, params);
  }

  /** Without the parameter `limit` or `depth` it ends whichever channels are subscribed. */
  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const limit = this.safeInteger(params, 'limit');
    // The option `depth` does not count as naming a channel here; a bare call takes the wildcard.
    const isNamed = (limit ?? params.depth) !== undefined;
    const stream = isNamed ? bookChannels[this.bookChannel(limit, params)].stream : 'orderbook/*';
    return this.unsubscribe(this.marketFeedsOf(stream, symbols));
  }

  private bookChannel(limit: Int, params: Dict): BookChannel {
    // A limit without a row, such as 20, is not rounded: like a missing limit, it falls through to
    // `depth`.
    const channel =
      channelsByLimit[limit ?? 0] ??
      this.handleOptionAndParams(params, 'watchOrderBook', 'depth', 'books')[0];
    this.checkChannel('watchOrderBook', channel, Object.keys(bookChannels));
    return channel;
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const { stream, depth, isWhole } = bookChannels[message.arg.channel as BookChannel];
    // Frames of whole books may lack an action and then count as snapshots; on the other channels
    // such a frame is dropped.
    const { action = isWhole ? 'snapshot' : undefined } = message;
    if (action !== 'snapshot' && action !== 'update') return;
    const { symbol } = this.marketOfFrame(message);
    for (const raw of this.safeRecords(message, 'data')) {
      const previous = this.safeInteger(raw, 'prevSeqId', -1);
      const update: BookSnapshot = {
        bids: raw.bids,
        asks: raw.asks,
        depth,
        timestamp: this.safeInteger(raw, 'ts'),
        nonce: isWhole ? undefined : this.safeInteger(raw, 'seqId'),
        // With the book at 10, a `prevSeqId` of 10 is next and 12 is a gap; -1, also used when the
        // field is absent, fits whatever came before.
        follows: (nonce) => (previous === -1 || previous === nonce ? 'next' : 'gap'),
      };
      this[action === 'snapshot' ? 'replaceBook' : 'updateBook'](client, stream, symbol, update);
    }
  }

  override brokenBookError() {
    return new InvalidNonce(`${this.id} watchOrderBook received invalid nonce`);
  }
}
