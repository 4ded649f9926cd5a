import { type DisplayCurrency, priceForCurrency } from './formats.ts';
import type { AssetQuote, ValuationResult } from './quotes.ts';
import type { BalanceSnapshot } from './records.ts';

type Amounts = Record<string, number>;

/** All that is held of one asset, in the display currency. */
export interface ValuedAsset {
  asset: string;
  total: number;
  /** 0 when it is not known. */
  price: number;
  value: number;
  changePct24h?: number;
  byWallet: Amounts;
  byExchange: Amounts;
}

export interface DistributionEntry {
  id: string;
  value: number;
  sharePct: number;
}

export function valueAssets(
  snapshots: BalanceSnapshot[],
  quotes: AssetQuote[],
  currency: DisplayCurrency,
): ValuedAsset[] {
  const quotesByAsset = new Map(quotes.map((quote) => [quote.asset, quote]));
  const assets = new Map<string, ValuedAsset>();
  for (const { exchange, balances } of snapshots) {
    for (const { asset, total, walletType = 'other' } of balances) {
      const quote = quotesByAsset.get(asset.toUpperCase());
      const price = priceForCurrency(quote, currency);
      const changePct24h = quote?.changePct24h;
      const row = assets.get(asset) ?? {
        asset,
        total: 0,
        price,
        value: 0,
        changePct24h,
        byWallet: {},
        byExchange: {},
      };
      row.total += total;
      row.value = row.total * price;
      row.byWallet[walletType] = (row.byWallet[walletType] ?? 0) + total;
      row.byExchange[exchange] = (row.byExchange[exchange] ?? 0) + total;
      assets.set(asset, row);
    }
  }
  return [...assets.values()];
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);

/** Nothing when something is held and none of it has a price. */
export function totalValue(assets: ValuedAsset[]): number | undefined {
  if (assets.length > 0 && assets.every(({ price }) => price <= 0)) return undefined;
  return sum(assets.map(({ value }) => value));
}

/** Who loses that much has seen a stray trade, or is counted anew. */
const incredibleChange = -99;

/** How the value of what is held changed within a day, in percent. */
export function totalChange(assets: ValuedAsset[], total: number): number {
  const valueBefore = ({ value, changePct24h = 0 }: ValuedAsset) =>
    changePct24h > incredibleChange ? value / (1 + changePct24h / 100) : value;
  const before = sum(assets.map(valueBefore));
  return total > 0 && before > 0 ? (total / before - 1) * 100 : 0;
}

const comparisons = {
  value: (a: ValuedAsset, b: ValuedAsset) => b.value - a.value,
  name: (a: ValuedAsset, b: ValuedAsset) => a.asset.localeCompare(b.asset),
  change: (a: ValuedAsset, b: ValuedAsset) => (b.changePct24h ?? -999) - (a.changePct24h ?? -999),
};
export type SortKey = keyof typeof comparisons;

/** The rows of the list. What has no price is never dust. */
export function listedAssets(assets: ValuedAsset[], sortKey: SortKey, hidesDust: boolean): ValuedAsset[] {
  return assets
    .filter(({ value, price, total }) => !hidesDust || Math.abs(value) >= 1 || (price <= 0 && total !== 0))
    .toSorted(comparisons[sortKey]);
}

/** How the value spreads over wallets or exchanges, the largest first. */
export function distribution(
  assets: ValuedAsset[],
  amounts: 'byWallet' | 'byExchange',
  total: number,
): DistributionEntry[] {
  const values: Amounts = {};
  for (const asset of assets) {
    for (const [id, amount] of Object.entries(asset[amounts])) {
      values[id] = (values[id] ?? 0) + amount * asset.price;
    }
  }
  return Object.entries(values)
    .filter(([, value]) => Math.abs(value) >= 0.005)
    .toSorted(([, a], [, b]) => b - a)
    .map(([id, value]) => ({ id, value, sharePct: total > 0 ? (value / total) * 100 : 0 }));
}

/** The assets that no pair prices. Where an exchange's prices are missing, nobody knows whether it has one. */
export function assetsWithoutPair(
  { unpriced, failed }: Omit<ValuationResult, 'quotes'>,
  snapshots: BalanceSnapshot[],
): string[] {
  const silent = new Set(failed.map(({ exchange }) => exchange));
  const unsure = snapshots.filter(({ exchange }) => silent.has(exchange));
  const held = new Set(unsure.flatMap(({ balances }) => balances.map(({ asset }) => asset.toUpperCase())));
  return unpriced.filter((asset) => !held.has(asset));
}
