/** The average price of a volume. */
export const vwap = (baseVolume: number | undefined, quoteVolume: number | undefined): number | undefined =>
  baseVolume !== undefined && quoteVolume !== undefined && baseVolume > 0
    ? quoteVolume / baseVolume
    : undefined;

type Level = readonly (string | number)[];

/** One level per price with the amounts summed; levels without an amount are dropped. */
export function aggregate(levels: readonly Level[]): [price: number, amount: number][] {
  const amounts = new Map<number, number>();
  for (const level of levels) {
    const amount = Number(level[1]);
    if (amount > 0) amounts.set(Number(level[0]), (amounts.get(Number(level[0])) ?? 0) + amount);
  }
  return [...amounts];
}
