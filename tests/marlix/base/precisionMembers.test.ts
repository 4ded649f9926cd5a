/*
 * Pins down how an Exchange turns numbers into the decimal text that orders carry. exchangeWith
 * builds a fresh instance with one market and two currencies, so that a test can choose its own
 * steps and modes; the later tests use a bare instance for scaled integers and the cost of market
 * orders. Results are compared as text, where an exponent or a digit lost to binary arithmetic
 * would show.
 */
import { expect, test } from 'vitest';
import { BadSymbol, InvalidOrder } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { DECIMAL_PLACES, PAD_WITH_ZERO, ROUND } from '../../../marlix/base/precision.ts';
import type { Currencies, Dict, Market } from '../../../marlix/base/records.ts';

/**
 * The settings reach the constructor, while the precision belongs to the market. The currencies
 * cover a network with its own step, a network without one, and a currency without any.
 */
function exchangeWith(precision: Dict, settings: Dict = {}): Exchange {
  const exchange = new Exchange(settings);
  const market = { id: 'btceur', symbol: 'BTC/EUR', base: 'BTC', quote: 'EUR', spot: true, precision };
  const currencies = {
    USDT: { id: 'usdt', code: 'USDT', precision: 0.01, networks: { TRC20: { precision: 0.1 }, SOL: {} } },
    EUR: { id: 'eur', code: 'EUR' },
  };
  exchange.setMarkets([market as unknown as Market], currencies as unknown as Currencies);
  return exchange;
}

test('prices are rounded, amounts, costs and fees brought to the steps of the market', () => {
  const exchange = exchangeWith({ price: 0.01, amount: 0.001 });
  expect(exchange.priceToPrecision('BTC/EUR', 1.239)).toBe('1.24');
  expect(exchange.amountToPrecision('BTC/EUR', '0.0019')).toBe('0.001');
  expect(exchange.costToPrecision('BTC/EUR', 5.999)).toBe('5.99');
  expect(exchange.feeToPrecision('BTC/EUR', 0.001)).toBe('0');
  expect(exchange.priceToPrecision('BTC/EUR', undefined)).toBeUndefined();
  expect(exchangeWith({}).amountToPrecision('BTC/EUR', 1e-7)).toBe('0.0000001');
});

test('what rounds to zero is refused, padded or not', () => {
  const exchange = exchangeWith({ price: 0.01, amount: 1e-7 });
  expect(() => exchange.priceToPrecision('BTC/EUR', 0.004)).toThrow(
    new InvalidOrder('Exchange price of BTC/EUR must be greater than minimum price precision of 0.01'),
  );
  expect(() => exchange.amountToPrecision('BTC/EUR', 1e-8)).toThrow(
    new InvalidOrder('Exchange amount of BTC/EUR must be greater than minimum amount precision of 0.0000001'),
  );
  expect(() => exchange.priceToPrecision('BTC/XYZ', 1)).toThrow(BadSymbol);
  // In this mode the 2 means two decimal places, not a step of 2. With padding, 0.001 is cut to
  // 0.00, so the check for zero has to go by value and not by the text 0.
  const padding = exchangeWith({ amount: 2 }, { precisionMode: DECIMAL_PLACES, paddingMode: PAD_WITH_ZERO });
  expect(padding.amountToPrecision('BTC/EUR', 1.5)).toBe('1.50');
  expect(() => padding.amountToPrecision('BTC/EUR', 0.001)).toThrow(InvalidOrder);
});

test('an amount of a currency is cut as its network says, then the currency, or stays as it is', () => {
  const exchange = exchangeWith({});
  // The step of TRC20 is 0.1, so 1.256 becomes 1.2; SOL has none and falls back to the 0.01 of
  // USDT.
  const amounts = [['USDT'], ['USDT', 'TRC20'], ['USDT', 'SOL'], ['EUR'], ['XYZ']] as [string, string?][];
  expect(amounts.map(([code, network]) => exchange.currencyToPrecision(code, 1.256, network))).toEqual([
    '1.25',
    '1.2',
    '1.25',
    '1.256',
    '1.256',
  ]);
  // The option is read at the time of the call, so the change works on an existing instance.
  exchange.options.currencyToPrecisionRoundingMode = ROUND;
  expect(exchange.currencyToPrecision('USDT', 1.256)).toBe('1.26');
});

// Digits beyond the scale are cut towards zero: -1.29 times ten is -12.9 and gives -12, where
// rounding down would give -13.
test.each([
  ['0.57', 4, '5700'],
  [0.1234567, 6, '123456'],
  ['-1.29', 1, '-12'],
  [1e21, 2, `1${'0'.repeat(23)}`],
  ['12300', -2, '123'],
])('%s x 10^%s is %s', (value, places, expected) => {
  expect(new Exchange().scaledInteger(value, places)).toBe(expected);
});

const option = 'createMarketBuyOrderRequiresPrice';
// The second result is what remains of the params once the keys that were used up, such as cost or
// the option, are taken out. A given cost of 30 wins over 2 times 50.
test.each<[string, any[], any[]]>([
  ['amount times price', [0.1, 0.2, { a: 1 }], ['0.02', { a: 1 }]],
  ['a given cost before all', [2, 50, { cost: 30 }], ['30', {}]],
  ['a cost under another name', [2, 50, { quoteQty: '7' }, { costKeys: ['cost', 'quoteQty'] }], ['7', {}]],
  ['the amount itself', [2, 50, { [option]: false }], ['2', {}]],
  ['the amount where no price is required', [2, undefined, {}, { requiresPrice: false }], ['2', {}]],
])('a market buy costs %s', (_, [amount, price, params, terms], expected) => {
  expect(new Exchange().marketBuyCost(amount, price, params, terms)).toEqual(expected);
});

test('a price makes a cost of a purchase, never of a sale', () => {
  const exchange = new Exchange();
  expect(exchange.marketOrderCost('buy', 2, 50)).toBe('100');
  expect(exchange.marketOrderCost('buy', 2)).toBe(undefined);
  expect(exchange.marketOrderCost('sell', 2, 50)).toBe(undefined);
  expect(exchange.marketOrderCost('sell', 2, 50, '70')).toBe('70');
});

test('a market buy without price and cost is refused', () => {
  expect(() => new Exchange().marketBuyCost(2, undefined)).toThrow(
    new InvalidOrder(
      'Exchange createOrder() requires the price argument for market buy orders to calculate the total cost to spend (amount * price), alternatively set the createMarketBuyOrderRequiresPrice option or param to false and pass the cost to spend in the amount argument',
    ),
  );
});
