/*
 * Keeps the last balances, quotes, assets without a pair and the currency in `localStorage` and
 * hands them back later. Reads and writes go through `recall` and `remember`, which swallow
 * storage errors, so callers get an empty list or the default currency instead of an exception.
 * Lists are checked entry by entry when read, since the stored text may be damaged.
 */
import { type DisplayCurrency, displayCurrencies } from './formats.ts';
import type { AssetQuote } from './quotes.ts';
import type { BalanceSnapshot } from './records.ts';

/** What the page shows at its next start, before anything has answered. Without a working store it shows less. */
const keys = {
  balances: 'tl_letzte_bestaende',
  quotes: 'tl_letzte_kurse',
  withoutPair: 'tl_letzte_ohne_paar',
  currency: 'tallora_currency',
};

export const recallBalances = (): BalanceSnapshot[] => recallList(keys.balances, isSnapshot);

export function rememberBalances(balances: BalanceSnapshot[]): void {
  remember(keys.balances, balances.length ? JSON.stringify(balances) : undefined);
}

export const recallQuotes = (): AssetQuote[] => recallList(keys.quotes, isQuote);

export const rememberQuotes = (quotes: AssetQuote[]): void => remember(keys.quotes, JSON.stringify(quotes));

export const recallWithoutPair = (): string[] => recallList(keys.withoutPair, isText);

export const rememberWithoutPair = (assets: string[]): void =>
  remember(keys.withoutPair, assets.length ? JSON.stringify(assets) : undefined);

export function recallCurrency(): DisplayCurrency {
  const stored = recall(keys.currency);
  // Only a listed currency is taken over; a missing or unknown one gives EUR.
  return displayCurrencies.find((currency) => currency === stored) ?? 'EUR';
}

export const rememberCurrency = (currency: DisplayCurrency): void => remember(keys.currency, currency);

function recall(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

function remember(key: string, text: string | undefined): void {
  try {
    if (text === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
  } catch {
    // The next refresh brings everything again.
  }
}

/** Drops damaged entries: one of them would keep the app from opening, at every start. */
function recallList<Entry>(key: string, isWhole: (entry: any) => boolean): Entry[] {
  try {
    const list = JSON.parse(recall(key) ?? '');
    return Array.isArray(list) ? list.filter(isWhole) : [];
  } catch {
    return [];
  }
}

const isText = (value: unknown) => typeof value === 'string';
const isListOf = (value: unknown, isWhole: (entry: any) => boolean) =>
  Array.isArray(value) && value.every(isWhole);

/**
 * One bad row fails the whole snapshot, since a list with just that row left out would understate
 * the holdings. `errors` and `silentWallets` may be absent.
 */
const isSnapshot = (entry: any) =>
  isText(entry?.connectionId) &&
  isText(entry.exchange) &&
  !Number.isNaN(Date.parse(entry.fetchedAt)) &&
  isListOf(entry.balances, isRow) &&
  isListOf(entry.errors ?? [], isText) &&
  isListOf(entry.silentWallets ?? [], isText);

const isRow = (row: any) =>
  isText(row?.asset) &&
  Number.isFinite(row.total) &&
  (row.readAt === undefined || !Number.isNaN(Date.parse(row.readAt)));

/**
 * `JSON.stringify` writes NaN as null. In `priceUsd` or `priceEur` that drops the quote, while a
 * null or absent `priceChf` or `priceGbp` counts as 0 for this test only and is returned as it
 * was.
 */
const isQuote = (entry: any) =>
  isText(entry?.asset) &&
  [entry.priceUsd, entry.priceEur, entry.priceChf ?? 0, entry.priceGbp ?? 0].every(Number.isFinite);
