import type { OrderBook } from '../../marlix/base/records.ts';

/** So many bids, each with a size of 1, from the price 1000 down. */
export const bidsDown = (count: number): string[] =>
  Array.from({ length: count }, (_, place) => `${1000 - place} 1`);

/** How many bids there are once a snapshot has changed, and the first and last price. */
export async function bidsAfterChange(watch: () => Promise<OrderBook>): Promise<number[]> {
  await watch();
  const { bids } = await watch();
  return [bids.length, bids[0]![0], bids.at(-1)![0]] as number[];
}
