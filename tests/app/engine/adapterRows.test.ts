/*
 * Fetches snapshots from a simulated world of exchanges and compares their rows, in exact order,
 * with what the account's owner really has. Each case lays its changes over the account the world
 * holds for one exchange, builds a connection from that account and lets the engine read it. The
 * cases cover loans, a separate account for deposits and the suffixes in kraken's coin names.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { AssetBalance } from '../../../app/engine/records.ts';
import { fetchConnectionSnapshot } from '../../../app/engine/snapshots.ts';
import { connectionOf, startWorldForEngine } from '../../world/engine.ts';
import type { Account } from '../../world/state.ts';

const noWallets = { spot: {}, funding: {}, futures: {}, earn: {}, margin: {} };

/** 4000 of the dollars are borrowed, and more of the ether than is there. */
const debtor = {
  wallets: { ...noWallets, spot: { BTC: [1, 0.5], USDT: 10_000, ETH: 1 } },
  borrowed: { USDT: 4000, ETH: 3 },
} satisfies Partial<Account>;

/**
 * What is left of the debtor after the loans: 10,000 - 4000 = 6000 USDT. For ETH, 1 - 3 = -2 goes
 * under locked, so free stays at 0 and free plus locked still gives the total.
 */
const ownMoney = (walletType: AssetBalance['walletType']): AssetBalance[] => [
  { asset: 'BTC', free: 1, locked: 0.5, total: 1.5, walletType },
  { asset: 'USDT', free: 6000, locked: 0, total: 6000, walletType },
  { asset: 'ETH', free: 0, locked: -2, total: -2, walletType },
];

const row = (asset: string, total: number, walletType: AssetBalance['walletType']) => ({
  asset,
  free: total,
  locked: 0,
  total,
  walletType,
});

/** Deposits arrive in an account of their own. */
const depositor = {
  wallets: { ...noWallets, spot: { BTC: 1 }, funding: { BTC: [2, 0.5], EUR: 3 } },
} satisfies Partial<Account>;

/**
 * BTC keeps two rows, 1 and 2.5, because only rows from the deposit account carry a wallet name.
 */
const deposited = (walletType: AssetBalance['walletType']): AssetBalance[] => [
  row('BTC', 1, walletType),
  { asset: 'BTC', free: 2, locked: 0.5, total: 2.5, walletType: 'funding', wallet: 'Funding' },
  { ...row('EUR', 3, 'funding'), wallet: 'Funding' },
];

// For coinbase both wallets end in one row, 1 + 2 = 3 BTC. For kraken the suffix picks the wallet
// type, and an ending such as .T that is not split off stays in the coin's name.
test.each<[exchange: string, account: Partial<Account>, rows: AssetBalance[]]>([
  ['bybit', debtor, ownMoney('futures')],
  ['gateio', { ...debtor, isUnified: true }, ownMoney('spot')],
  ['coinbase', { wallets: { ...noWallets, spot: { BTC: 1 }, funding: { BTC: 2 } } }, [row('BTC', 3, 'spot')]],
  ['bybit', depositor, deposited('futures')],
  ['okx', depositor, deposited('spot')],
  ['kucoin', depositor, deposited('spot')],
  [
    'kraken',
    {
      wallets: {
        ...noWallets,
        spot: {
          BTC: 1,
          'DOT28.S': 2,
          'XBT14.S': 3,
          'C98.S': 4,
          'SOL.B': 5,
          'USD.M': 6,
          'EUR.HOLD': 7,
          'ETH.T': 8,
        },
        earn: { BTC: 0.3 },
      },
    },
    [
      row('BTC', 1, 'spot'),
      row('DOT', 2, 'earn'),
      row('BTC', 3, 'earn'),
      row('C98', 4, 'earn'),
      row('SOL', 5, 'earn'),
      row('USD', 6, 'earn'),
      row('EUR', 7, 'spot'),
      row('ETH.T', 8, 'spot'),
      row('BTC', 0.3, 'earn'),
    ],
  ],
])('%s: the rows are what the user owns, by coin', async (exchange, changes, rows) => {
  const world = await startWorldForEngine();
  onTestFinished(() => world.close());
  const { accounts, prices } = world.state;
  prices.C98 = 0.05;
  // Changed in place, so that the world itself answers with the new wallets.
  const account = Object.assign(accounts[exchange]!, changes);
  const snapshot = await fetchConnectionSnapshot(connectionOf(account));
  expect(snapshot.errors).toBeUndefined();
  expect(snapshot.balances).toEqual(rows);
});
