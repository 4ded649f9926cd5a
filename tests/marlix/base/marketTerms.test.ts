/*
 * Checks the symbol, type and flags that buildMarket derives from a market's ids and contract
 * terms.
 */
import { expect, test } from 'vitest';
import { Exchange } from '../../../marlix/base/exchange.ts';

/**
 * Months count from 0, so this is 31 January 2025, or 250131 in a symbol.
 */
const expiry = Date.UTC(2025, 0, 31, 8);

// Settling in the base makes a contract inverse, in the quote linear. EUR is neither, so that row
// states linear itself.
test.each([
  [{}, { symbol: 'BTC/USD', type: 'spot', contract: false, linear: undefined }],
  [{ settleId: 'XBT' }, { symbol: 'BTC/USD:BTC', type: 'swap', inverse: true, linear: false }],
  [
    { settleId: 'USD', expiry },
    { symbol: 'BTC/USD:USD-250131', future: true, linear: true },
  ],
  [
    { settleId: 'USD', expiry, type: 'swap' },
    { symbol: 'BTC/USD:USD', swap: true, future: false, expiry },
  ],
  [
    { settleId: 'USD', expiry, strike: 60000, optionType: 'put' },
    { symbol: 'BTC/USD:USD-250131-60000-P', option: true, expiryDatetime: '2025-01-31T08:00:00.000Z' },
  ],
  [
    { settleId: 'EUR', linear: true, symbol: 'odd' },
    { symbol: 'odd', linear: true, inverse: false },
  ],
])('a market of the terms %j', (terms, expected) => {
  const market = new Exchange().buildMarket({ id: 'x', baseId: 'XBT', quoteId: 'USD', ...terms });
  expect(market).toMatchObject(expected);
});
