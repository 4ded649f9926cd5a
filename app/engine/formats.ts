/*
 * Turns numbers and moments into text in German notation. The formatters are built once, when the
 * module loads, and shared by all calls. Money, amounts and percentages show a dash for a missing
 * value or NaN, whereas the price lookup answers 0 for an unknown price.
 */
import type { AssetQuote } from './quotes.ts';

/**
 * The type below is derived from this list, so a currency added here does not compile until
 * moneyForms has an entry for it.
 */
export const displayCurrencies = ['EUR', 'USD', 'CHF', 'GBP'] as const;
export type DisplayCurrency = (typeof displayCurrencies)[number];

const german = (minimumFractionDigits: number, maximumFractionDigits: number) =>
  new Intl.NumberFormat('de-DE', { minimumFractionDigits, maximumFractionDigits });

const twoDecimals = german(2, 2);
const upToOneDecimal = german(0, 1);
const upToFourDecimals = german(0, 4);
const upToEightDecimals = german(0, 8);
const firstThreeDigits = new Intl.NumberFormat('de-DE', { maximumSignificantDigits: 3 });

const moneyForms: Record<DisplayCurrency, (digits: string) => string> = {
  EUR: (digits) => `${digits} €`,
  GBP: (digits) => `${digits} £`,
  USD: (digits) => `$ ${digits}`,
  CHF: (digits) => `CHF ${digits}`,
};

export function formatMoney(value: number | null | undefined, currency: DisplayCurrency): string {
  return isNumber(value) ? moneyForms[currency](twoDecimals.format(value)) : '—';
}

/** Money, but two decimals would write the price of many a coin as zero. */
export function formatPrice(value: number, currency: DisplayCurrency): string {
  // From 0.005 on, two decimals round to at least 0,01. Below that, three significant digits
  // remain: 0.00012345 becomes "0,000123".
  return value < 0.005 ? moneyForms[currency](firstThreeDigits.format(value)) : formatMoney(value, currency);
}

export function formatAmount(value: number | null | undefined): string {
  if (!isNumber(value)) return '—';
  // 1.23456789 becomes "1,2346", while 0.00001234 keeps all its digits.
  return (value >= 1 ? upToFourDecimals : upToEightDecimals).format(value);
}

export function formatPercent(value: number | null | undefined): string {
  // Expects percent, not a fraction: 5 becomes "+5,00%". The formatter writes only the minus, so
  // the plus is added here.
  return isNumber(value) ? `${value >= 0 ? '+' : ''}${twoDecimals.format(value)}%` : '—';
}

const time = new Intl.DateTimeFormat('de-DE', { timeStyle: 'short' });
const dateAndTime = new Intl.DateTimeFormat('de-DE', { dateStyle: 'short', timeStyle: 'short' });

/**
 * Compares calendar days in the device's time zone, so a moment ten minutes ago can belong to
 * another day.
 */
const isSameDay = (moment: string, now: Date) => new Date(moment).toDateString() === now.toDateString();

/** "14:05"; of another day, "03.01.26, 14:05". */
export const formatTime = (moment: string, now = new Date()): string =>
  (isSameDay(moment, now) ? time : dateAndTime).format(new Date(moment));

/** "von 14:05 Uhr"; of another day, "vom 03.01.26, 14:05 Uhr". */
export const formatMoment = (moment: string, now = new Date()): string =>
  `${isSameDay(moment, now) ? 'von' : 'vom'} ${formatTime(moment, now)} Uhr`;

export const formatShare = (percent: number): string => `${upToOneDecimal.format(percent)}%`;

/** What one unit costs in the currency; 0 when that is not known. */
export function priceForCurrency(quote: AssetQuote | undefined, currency: DisplayCurrency): number {
  const prices = {
    EUR: quote?.priceEur,
    USD: quote?.priceUsd,
    CHF: quote?.priceChf,
    GBP: quote?.priceGbp,
  };
  return prices[currency] ?? 0;
}

/**
 * Zero passes, and so does Infinity.
 */
const isNumber = (value: number | null | undefined): value is number =>
  typeof value === 'number' && !Number.isNaN(value);
