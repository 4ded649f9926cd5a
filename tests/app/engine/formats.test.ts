/*
 * Pins the German-style texts of the number, money and time formatters, and the geometry of the
 * ring's arcs. The table calls the formatters while it is being built, so one that throws stops
 * the file from loading instead of failing a single row.
 */
import { expect, test } from 'vitest';
import { arcPath, polarPoint } from '../../../app/engine/donut.ts';
import {
  formatAmount,
  formatMoment,
  formatMoney,
  formatPercent,
  formatPrice,
  formatTime,
} from '../../../app/engine/formats.ts';

/**
 * Built from local parts, so a formatter that reads local time gives 12:00 in whichever time zone
 * the tests run.
 */
const noon = new Date(2026, 0, 3, 12);

test.each([
  [formatMoney(1234.5, 'EUR'), '1.234,50 €'],
  [formatMoney(-1234.5, 'GBP'), '-1.234,50 £'],
  [formatMoney(1234.5, 'USD'), '$ 1.234,50'],
  [formatMoney(0, 'CHF'), 'CHF 0,00'],
  [formatMoney(undefined, 'EUR'), '—'],
  [formatPrice(1234.5, 'USD'), '$ 1.234,50'],
  [formatPrice(0.0000070712, 'EUR'), '0,00000707 €'],
  [formatAmount(1234.56789), '1.234,5679'],
  [formatAmount(0.0000123456), '0,00001235'],
  [formatAmount(-1.23456), '-1,23456'],
  [formatAmount(2), '2'],
  [formatAmount(Number.NaN), '—'],
  [formatTime(noon.toISOString(), noon), '12:00'],
  [formatTime(noon.toISOString(), new Date(2026, 0, 4)), '03.01.26, 12:00'],
  [formatMoment(noon.toISOString(), noon), 'von 12:00 Uhr'],
  [formatMoment(noon.toISOString(), new Date(2026, 0, 4)), 'vom 03.01.26, 12:00 Uhr'],
  [formatPercent(0), '+0,00%'],
  [formatPercent(12.345), '+12,35%'],
  [formatPercent(-1.234), '-1,23%'],
])('%s', (text, expected) => {
  expect(text).toBe(expected);
});

test('the ring starts at the top and runs clockwise', () => {
  expect(polarPoint(90, 90, 70, 0)).toEqual({ x: 90, y: 20 });
  // The path starts at the end angle, 90 degrees at (160, 90), and is drawn back to the top with
  // sweep flag 0. At 270 degrees the large-arc flag has to turn to 1, or the short way round would
  // be drawn.
  expect(arcPath(90, 90, 70, 0, 90)).toBe('M 160 90 A 70 70 0 0 0 90 20');
  expect(arcPath(90, 90, 70, 0, 270)).toMatch(/A 70 70 0 1 0 90 20$/);
});
