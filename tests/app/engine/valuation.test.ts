/*
 * Values the balances of two exchanges with a few quotes and checks what is derived from them:
 * rows, total, daily change, sort order and spread. The rows in `assets` and the sum in `total`
 * are computed once and shared by several tests, so a changed balance or quote shifts many
 * expected numbers. The donut test uses numbers of its own.
 */
import { expect, test } from 'vitest';
import { donutSlices } from '../../../app/engine/donut.ts';
import type { AssetQuote } from '../../../app/engine/quotes.ts';
import type { BalanceSnapshot, WalletType } from '../../../app/engine/records.ts';
import {
  assetsWithoutPair,
  distribution,
  listedAssets,
  totalChange,
  totalValue,
  valueAssets,
} from '../../../app/engine/valuation.ts';

const quote = (asset: string, priceEur: number, changePct24h?: number): AssetQuote => ({
  asset,
  priceEur,
  priceUsd: 0,
  changePct24h,
  source: '',
  fetchedAt: '',
});

function snapshot(exchange: string, ...rows: [asset: string, total: number, walletType?: WalletType][]) {
  const balances = rows.map(([asset, total, walletType = 'spot']) => {
    return { asset, total, walletType, free: total, locked: 0 };
  });
  return { connectionId: exchange, exchange, fetchedAt: '', balances } satisfies BalanceSnapshot;
}

const snapshots = [
  snapshot('kraken', ['ADA', 0.4], ['BTC', 2], ['USDT', -100, 'margin'], ['XYZ', 5]),
  snapshot('okx', ['btc', 1], ['BTC', 1, 'earn'], ['ETH', 4]),
];
const quotes = [quote('BTC', 100, 10), quote('ETH', 50, -5), quote('USDT', 1), quote('ADA', 1)];
const assets = valueAssets(snapshots, quotes, 'EUR');
/**
 * BTC counts 2 + 1 + 1 = 4 over both spellings, the USDT debt takes off 100, and XYZ has no quote
 * and adds nothing: 500.4 in all.
 */
const total = 100 * 4 + 50 * 4 - 100 + 0.4;

test('all holdings of a code form one row, priced by the code in capitals', () => {
  expect(assets.map(({ asset, value }) => [asset, value])).toEqual([
    ['ADA', 0.4],
    ['BTC', 300],
    ['USDT', -100],
    ['XYZ', 0],
    ['btc', 100],
    ['ETH', 200],
  ]);
  expect(assets[1]).toMatchObject({ byWallet: { spot: 2, earn: 1 }, byExchange: { kraken: 2, okx: 1 } });
  expect(totalValue(assets)).toBeCloseTo(total);
});

test('the change is that of the whole portfolio since yesterday, debts included', () => {
  // Each value goes back by its own change, so 400 at +10% was 400 / 1.1. USDT and ADA have no
  // known change and count as they are.
  const before = 400 / 1.1 + 200 / 0.95 - 100 + 0.4;
  expect(totalChange(assets, total)).toBeCloseTo((total / before - 1) * 100);
  const changeOf = (...rows: [value: number, changePct24h?: number][]) => {
    const held = rows.map(([value, changePct24h]) => ({ ...assets[0]!, value, changePct24h }));
    return totalChange(held, totalValue(held)!);
  };
  // 500 after a fall of 50% was 1000, so the whole went from 1500 to 1000.
  expect(changeOf([500, -50], [500])).toBeCloseTo(-100 / 3);
  // A new count of the coin, or a stray trade.
  expect(changeOf([500, -99.9], [500, -100])).toBe(0);
  expect(changeOf([100], [-200])).toBe(0);
  // Today's sum is 40, but yesterday's was 50 - 60 = -10, and a negative base gives no usable
  // percentage.
  expect(changeOf([100, 100], [-60])).toBe(0);
});

test('the total is unknown only when nothing that is held has a price', () => {
  expect(totalValue([])).toBe(0);
  expect(totalValue(valueAssets(snapshots, quotes, 'GBP'))).toBeUndefined();
});

test.each([
  ['value', true, 'BTC ETH btc XYZ USDT'],
  ['value', false, 'BTC ETH btc ADA XYZ USDT'],
  ['name', false, 'ADA btc BTC ETH USDT XYZ'],
  ['change', true, 'BTC btc ETH USDT XYZ'],
] as const)('sorted by %s, dust hidden: %s', (sortKey, hidesDust, expected) => {
  // Only ADA at 0.4 is dust here: XYZ at 0 without a price and the debt of -100 stay listed. By
  // change, rows without one come last.
  expect(
    listedAssets(assets, sortKey, hidesDust)
      .map(({ asset }) => asset)
      .join(' '),
  ).toBe(expected);
});

test('the value spreads over wallets, debts included', () => {
  expect(distribution(assets, 'byWallet', total)).toEqual([
    { id: 'spot', value: 500.4, sharePct: expect.closeTo((500.4 / total) * 100) },
    { id: 'earn', value: 100, sharePct: expect.closeTo((100 / total) * 100) },
    { id: 'margin', value: -100, sharePct: expect.closeTo((-100 / total) * 100) },
  ]);
});

test('only an exchange whose prices came can lack a pair', () => {
  // Bitcoins lie on both exchanges.
  const result = { unpriced: ['XYZ', 'BTC', 'ETH'], failed: [{ exchange: 'okx', message: '' }] };
  // ETH lies only on okx, which failed, and okx might have had a price for BTC too.
  expect(assetsWithoutPair(result, snapshots)).toEqual(['XYZ']);
});

test('the donut ranks five slices and gathers the rest', () => {
  const slices = donutSlices(
    [5, 30, 10, 20, 15, 12, 8].map((value) => ({ label: `of ${value}`, value })),
    100,
  );
  expect(slices.map(({ label }) => label)).toEqual([
    'of 30',
    'of 20',
    'of 15',
    'of 12',
    'of 10',
    'Andere (2)',
  ]);
  // The running sums 30, 50, 65, 77, 87 and 100 become angles at 3.6 degrees per unit, so 77 ends
  // at 277.2.
  expect(slices.map(({ endAngle }) => Math.round(endAngle))).toEqual([108, 180, 234, 277, 313, 360]);
  expect(donutSlices([{ label: 'BTC', value: 1 }], 0)).toEqual([]);
});
