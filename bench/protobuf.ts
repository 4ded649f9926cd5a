/*
 * Compares the decoding of binary mexc frames with JSON.parse of the same frames as text. Both
 * forms are prepared before any time is taken, so encoding is not counted. Each round reads all
 * 2,000 texts, then all 2,000 binaries, and the median of the rounds is reported.
 */
import { mexc } from '../marlix/pro/mexc/index.ts';
import { PushDataV3ApiWrapper } from '../marlix/protobuf/mexc/index.ts';
import { processorTime } from './support/processorTime.ts';

/** Ten trades as mexc pushes them. No two frames are alike, so that no cache of texts helps either side. */
function tradesFrame(_: unknown, frame: number) {
  const deals = Array.from({ length: 10 }, (__, trade) => ({
    price: (93000 + ((frame * 37 + trade) % 5000) / 100).toFixed(2),
    quantity: (((frame * 7919 + trade * 104729) % 99991) / 1e6).toFixed(8),
    tradeType: 1 + (trade % 2),
    time: String(1_736_409_765_051 + frame * 100 + trade * 7),
  }));
  const eventType = 'spot@public.aggre.deals.v3.api.pb@100ms';
  // The frame is sent at the time of its last trade, 63 ms after its first; the next frame starts
  // 37 ms later.
  const sendTime = deals[9]!.time;
  return {
    channel: `${eventType}@BTCUSDT`,
    symbol: 'BTCUSDT',
    sendTime,
    publicAggreDeals: { deals, eventType },
  };
}

function microseconds<Input>(inputs: Input[], read: (input: Input) => unknown): number {
  const started = processorTime();
  for (const input of inputs) read(input);
  return processorTime() - started;
}

export async function run() {
  const exchange = new mexc();
  const frames = Array.from({ length: 2000 }, tradesFrame);
  const texts = frames.map((frame) => JSON.stringify(frame));
  const binaries = frames.map((frame) => PushDataV3ApiWrapper.encode(frame).finish());
  const ratios = Array.from({ length: 41 }, () => {
    const yardstick = microseconds(texts, JSON.parse);
    return microseconds(binaries, (bytes) => exchange.decodeProtoMsg(bytes)) / yardstick;
  });
  // The middle of 41 sorted ratios; another number of rounds needs another index.
  const ratio = ratios.toSorted((a, b) => a - b)[20]!;
  return [{ name: 'decoding a mexc frame of ten trades, in JSON.parse', ratio, limit: 2, atMost: true }];
}
