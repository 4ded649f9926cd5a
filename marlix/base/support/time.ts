import { NotSupported } from '../errors.ts';
import { ROUND_DOWN, ROUND_UP } from '../precision.ts';

export const now = (): number => Date.now();
export const milliseconds = now;
export const seconds = (): number => Math.floor(now() / 1000);
export const microseconds = (): number => now() * 1000;

/** A stream brings many records in one second, and writing a date is the dearest part of a book's update. */
const lastSecond = { time: -1, text: '' };

/** The UTC text with milliseconds; nothing for what is no time. */
export function iso8601(timestamp: number | string | undefined): string | undefined {
  const time = typeof timestamp === 'string' ? Number.parseInt(timestamp, 10) : timestamp;
  if (typeof time !== 'number' || !(time >= 0 && time <= 8.64e15)) return undefined;
  const whole = Math.floor(time);
  const ms = whole % 1000;
  if (whole - ms !== lastSecond.time) {
    lastSecond.time = whole - ms;
    lastSecond.text = new Date(whole).toISOString().slice(0, -4);
  }
  return `${lastSecond.text}${ms < 10 ? '00' : ms < 100 ? '0' : ''}${ms}Z`;
}

const negativeOffset = /:\d\d(?:\.\d+)?\s*-\d\d:?\d\d$/;

/** Reads a date and time; without an offset it is taken as UTC. */
export function parse8601(text: unknown): number | undefined {
  if (typeof text !== 'string' || !text.includes('-') || !text.includes(':')) return undefined;
  const hasOffset = text.includes('+') || text.endsWith('Z') || negativeOffset.test(text);
  const time = Date.parse(hasOffset ? text : `${text.replace(/\s(\d\d:)/, 'T$1')}Z`);
  return Number.isNaN(time) ? undefined : time;
}

/** Also reads the date form of response headers. */
export function parseDate(text: unknown): number | undefined {
  return typeof text === 'string' && text.includes('GMT') ? Date.parse(text) : parse8601(text);
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

export function ymd(timestamp: number, infix = '', fullYear = true): string {
  const date = new Date(timestamp);
  const year = date.getUTCFullYear();
  return [
    fullYear ? year : year - 2000,
    twoDigits(date.getUTCMonth() + 1),
    twoDigits(date.getUTCDate()),
  ].join(infix);
}

export const yyyymmdd = (timestamp: number, infix = '-'): string => ymd(timestamp, infix);
export const yymmdd = (timestamp: number, infix = ''): string => ymd(timestamp, infix, false);

export function mdy(timestamp: number, infix = '-'): string {
  const [year, month, day] = ymd(timestamp, '-').split('-');
  return [month, day, year].join(infix);
}

export const ymdhms = (timestamp: number, infix = ' '): string =>
  ymd(timestamp, '-') + infix + new Date(timestamp).toISOString().slice(11, 19);

const hour = 3600;
const day = 24 * hour;
const unitSeconds: { [unit: string]: number } = {
  y: 365 * day,
  M: 30 * day,
  w: 7 * day,
  d: day,
  h: hour,
  m: 60,
  s: 1,
};

/** The seconds of a timeframe such as "1h"; "M" is a month, "m" a minute. */
export function parseTimeframe(timeframe: string): number {
  const unit = timeframe.slice(-1);
  const length = Object.hasOwn(unitSeconds, unit) ? unitSeconds[unit] : undefined;
  if (length === undefined) throw new NotSupported(`timeframe unit ${unit} is not supported`);
  return Number.parseFloat(timeframe) * length;
}

/** The start of the candle that holds the time, or with ROUND_UP of the one after it. */
export function roundTimeframe(timeframe: string, timestamp: number, direction: number = ROUND_DOWN): number {
  const length = parseTimeframe(timeframe) * 1000;
  return timestamp - (timestamp % length) + (direction === ROUND_UP ? length : 0);
}

/** The timeframe in the largest unit that divides it; nothing but whole seconds has one. */
export function timeframeFromMilliseconds(ms: number): string {
  if (!(ms > 0)) return '';
  const unit = ['w', 'd', 'h', 'm', 's'].find((letter) => ms % (unitSeconds[letter]! * 1000) === 0);
  return unit ? `${ms / (unitSeconds[unit]! * 1000)}${unit}` : '';
}

/** A time-based identifier with fixed clock sequence and node, without dashes. */
export function uuidv1(): string {
  const ticksSince1582 = BigInt(microseconds()) * 10n + 122192928000000000n;
  const text = ticksSince1582.toString(16);
  return `${text.slice(7, 15)}${text.slice(3, 7)}1${text.slice(0, 3)}9696${'f'.repeat(12)}`;
}
