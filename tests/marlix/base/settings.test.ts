/*
 * Fixes the order in which an exchange looks for a setting: the params of the call, then the
 * options of the operation, then those of the instance, then a fallback. The readers return the
 * value together with the params that remain, so the tests compare pairs. The rest covers features
 * merged from entries that extend each other, the checks of required arguments, and the choice
 * among named methods.
 */
import { expect, test } from 'vitest';
import { ArgumentsRequired, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';

/**
 * The id opens the messages of the errors that are expected further down.
 */
const create = (options: Dict = {}) => new Exchange({ id: 'venue', options });

test('an option is read from the params, then from its operation, then from the instance', () => {
  const exchange = create({
    fetchBalance: { type: 'funding' },
    fetchPositions: { defaultType: 'swap' },
    type: 'spot',
  });
  // The fallback 'none' would show up in a result if no source had been found.
  const read = (params: Dict | unknown[], method = 'fetchBalance') =>
    exchange.handleOptionAndParams(params, method, 'type', 'none');
  // An empty `type` counts as missing, so `defaultType` gives 'swap', and both leave the params.
  // `callerMethodName` replaces the operation passed in, so 'fetchPositions' is looked up instead
  // of 'fetchBalance'. 'fetchOrders' has no options of its own and falls through to the instance's
  // 'spot'; its params are a list and come back as they are.
  expect([
    read({ defaultType: 'swap', type: '', a: 1 }),
    read({ a: 1 }),
    read({ callerMethodName: 'fetchPositions', a: 1 }),
    read([1], 'fetchOrders'),
    exchange.handleOption('fetchOrders', 'limit', 5),
  ]).toEqual([['swap', { a: 1 }], ['funding', { a: 1 }], ['swap', { a: 1 }], ['spot', [1]], 5]);
});

test('of two names of an option the first wins and both leave the params', () => {
  const exchange = create({ b: 3, caller: { b: 4 } });
  const read = (params: Dict) => exchange.handleOptionAndParams2(params, 'any', 'a', 'b', 0);
  // With no params the instance gives 3, but the entry of the named caller goes before it and
  // gives 4.
  expect([read({ a: 1, b: 2 }), read({ b: 2 }), read({}), read({ callerMethodName: 'caller' })]).toEqual([
    [1, {}],
    [2, {}],
    [3, {}],
    [4, {}],
  ]);
  // The source weighs more than the name: the second name in the params beats the first name in
  // the options.
  expect(create({ a: 5 }).handleOptionAndParams2({ b: 2 }, 'any', 'a', 'b')).toEqual([2, {}]);
});

test('a single param leaves the others only when it was given', () => {
  const exchange = create();
  // 'many' is no integer, so the default 7 is returned and the text stays where it was. A given
  // `false` is a value and must not give way to the default `true`.
  expect([
    exchange.handleParamInteger({ limit: '5', a: 1 }, 'limit', 7),
    exchange.handleParamInteger({ limit: 'many', a: 1 }, 'limit', 7),
    exchange.handleParamBool2({ b: false }, 'a', 'b', true),
    exchange.handleParamString({}, 'a'),
  ]).toEqual([
    [5, { a: 1 }],
    [7, { limit: 'many', a: 1 }],
    [false, {}],
    [undefined, {}],
  ]);
});

test('the market type and sub-type of a call', () => {
  const spot = { type: 'spot' } as Market;
  const inverse = { type: 'swap', inverse: true } as Market;
  const exchange = create({ watchBalance: 'margin', fetchOrders: { type: 'future' }, defaultType: 'swap' });
  // Only the type is compared here; the remaining params are dropped.
  const typeOf = (...[method, market, params, fallback]: Parameters<Exchange['handleMarketTypeAndParams']>) =>
    exchange.handleMarketTypeAndParams(method, market, params, fallback)[0];
  // The param beats the market, and the market beats the options. A fallback passed by the caller
  // also goes before the options: 'watchBalance' gives 'spot' with it and 'margin' without. An
  // operation's option may be the type itself or a dictionary with a `type`. After these come the
  // instance's `defaultType`, and 'spot' when nothing is set.
  expect([
    typeOf('any', spot, { type: 'option' }),
    typeOf('any', spot),
    typeOf('watchBalance', undefined, {}, 'spot'),
    typeOf('watchBalance'),
    typeOf('fetchOrders'),
    typeOf('any'),
    create().handleMarketTypeAndParams('any')[0],
  ]).toEqual(['option', 'spot', 'spot', 'margin', 'future', 'swap', 'spot']);
  // The sub-type follows the same order, and `defaultSubType` leaves the params even when
  // `subType` decides.
  expect([
    exchange.handleSubTypeAndParams('any', inverse, { subType: 'linear', defaultSubType: 'inverse' }),
    exchange.handleSubTypeAndParams('any', inverse),
    exchange.handleSubTypeAndParams('any', undefined, {}, 'linear'),
  ]).toEqual([
    ['linear', {}],
    ['inverse', {}],
    ['linear', {}],
  ]);
});

test('features are worked out per market type, through the entries that they extend', () => {
  const createOrder = {
    timeInForce: { IOC: true },
    attachedStopLossTakeProfit: { price: true },
    leverage: true,
  };
  // `spot` overrides one field of the inherited `createOrder`, which must be merged and not
  // replaced, while `swap` keeps its entries one level deeper, by sub-type.
  const exchange = new Exchange({
    features: {
      default: { sandbox: true, createOrder, fetchOHLCV: { limit: 100 }, fetchOrders: undefined },
      spot: { extends: 'default', createOrder: { leverage: false } },
      swap: { linear: { extends: 'default' } },
    },
  });
  // Beside the inherited values, the attached stop entry appears under both `stopLoss` and
  // `takeProfit`, and `GTC`, `hedged` and `symbolRequired` are filled in although no entry gives
  // them.
  expect(exchange.features!.spot).toMatchObject({
    sandbox: true,
    createOrder: {
      timeInForce: { IOC: true, GTC: true },
      stopLoss: { price: true },
      takeProfit: { price: true },
      hedged: false,
      leverage: false,
      symbolRequired: true,
    },
  });
  // A dot in the last name goes one level deeper. An undeclared sub-type, a swap without a
  // sub-type and a method set to undefined all end at the fallback.
  const values = [
    exchange.featureValueByType('spot', undefined, 'createOrder', 'timeInForce.GTC'),
    exchange.featureValueByType('spot', undefined, 'createOrder', 'timeInForce.GTD', 'none'),
    exchange.featureValueByType('swap', 'linear', 'fetchOHLCV', 'limit'),
    exchange.featureValueByType('swap', 'linear', 'createOrder', 'leverage'),
    exchange.featureValueByType('swap', 'inverse', 'fetchOHLCV', 'limit', 7),
    exchange.featureValueByType('swap', undefined, 'fetchOHLCV', 'limit', 7),
    exchange.featureValueByType('spot', undefined, 'fetchOrders', undefined, 'none'),
  ];
  expect(values).toEqual([true, 'none', 100, true, 7, 7, 'none']);
});

test.each<[Error, (exchange: Exchange) => void]>([
  [
    new ArgumentsRequired('venue fetchOrders() requires a type argument, one of (spot, swap)'),
    (exchange) => exchange.checkRequiredArgument('fetchOrders', 'x', 'type', ['spot', 'swap']),
  ],
  [
    new ArgumentsRequired('venue fetchOrder() requires a symbol argument'),
    (exchange) => exchange.checkRequiredArgument('fetchOrder', undefined, 'symbol'),
  ],
  [
    new ArgumentsRequired('venue repay() requires a symbol argument for isolated margin'),
    (exchange) => exchange.checkRequiredMarginArgument('repay', undefined, 'isolated'),
  ],
  [
    new ArgumentsRequired('venue repay() cannot have a symbol argument for cross margin'),
    (exchange) => exchange.checkRequiredMarginArgument('repay', 'BTC/EUR', 'cross'),
  ],
  [
    new NotSupported('venue toString does not have a value in mapping'),
    (exchange) => exchange.getSupportedMapping('toString', { a: 1 }),
  ],
])('%s', (error, check) => {
  // 'x' is present but not among the allowed types, so it fails like a missing argument.
  // 'toString' must be sought among the mapping's own keys, as every plain object inherits a
  // function of that name.
  expect(() => check(create())).toThrow(error);
});

test('the setting `method` chooses among the given names and reaches no other member', () => {
  const exchange = create({ fetchTrades: { method: 'public_get_history' } });
  const choose = (params: Dict, operation: string, choice = {}) =>
    exchange.handleMethodAndParams(params, operation, ['publicGetLast', 'publicGetHistory'], choice);
  // A name in snake case matches its camel-case form. Without a setting the first name of the list
  // is taken, or `usual` if given; a setting outside the list gives `otherwise`.
  expect([
    choose({ a: 1 }, 'fetchTrades'),
    choose({ method: 'publicGetLast' }, 'fetchTrades'),
    choose({}, 'fetchTicker'),
    choose({}, 'fetchTicker', { usual: 'publicGetHistory' }),
    choose({ method: 'withdraw' }, 'fetchTicker', { otherwise: 'publicGetHistory' }),
  ]).toEqual([
    ['publicGetHistory', { a: 1 }],
    ['publicGetLast', {}],
    ['publicGetLast', {}],
    ['publicGetHistory', {}],
    ['publicGetHistory', {}],
  ]);
  expect(() => choose({ method: 'withdraw' }, 'fetchTicker')).toThrow(NotSupported);
});
