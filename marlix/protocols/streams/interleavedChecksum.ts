// The checksum of a book whose bids and asks take turns: bitfinex and bitget.
import { crc32 } from '../../base/crypto/index.ts';
import type { OrderBook } from '../../base/ws/orderBook.ts';

const CHECKED_LEVELS = 25;

/** The signed CRC-32 of the texts of a book's best levels: a bid, an ask, the next bid and so on, joined by colons. */
export function interleavedChecksum({ bids, asks }: OrderBook): number {
  const texts: string[] = [];
  for (let place = 0; place < CHECKED_LEVELS; place++) {
    if (place < bids.length) texts.push(bids.texts[place]!);
    if (place < asks.length) texts.push(asks.texts[place]!);
  }
  return crc32(texts.join(':'), true);
}
