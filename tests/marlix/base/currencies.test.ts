import { expect, test } from 'vitest';
import { ArgumentsRequired, ExchangeError, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';

function exchangeWith(options: Dict, currencies: Dict = {}): Exchange {
  const exchange = new Exchange({ options });
  exchange.setMarkets([], currencies);
  return exchange;
}

const limits = (min: number, max: number) => ({ withdraw: { min, max }, deposit: { min } });

test('a currency is open and as cheap as its best network', () => {
  const exchange = new Exchange();
  const currency = exchange.safeCurrencyStructure({
    code: 'USDT',
    limits: { withdraw: { min: 3 } },
    networks: {
      ERC20: exchange.safeNetwork({ fee: '5', withdraw: true, precision: 0.01, limits: limits(10, 50) }),
      TRC20: exchange.safeNetwork({ fee: '10', withdraw: false, precision: 0.1, limits: limits(5, 90) }),
      SOL: { fee: 1, withdraw: false, info: undefined, limits: {} },
    },
  });
  expect(currency).toMatchObject({ code: 'USDT', withdraw: true, fee: 1, precision: 0.1, fees: {} });
  expect(currency.limits).toEqual({ withdraw: { min: 3, max: 90 }, deposit: { min: 5 } });
  const { limits: ofAmountsOnly } = exchange.safeCurrencyStructure({ limits: { amount: { min: 1 } } });
  expect(ofAmountsOnly).toEqual({ amount: { min: 1 }, withdraw: {}, deposit: {} });
});

test.each([
  [{ withdraw: false, deposit: true }, false],
  [{ deposit: true }, undefined],
  [{ withdraw: true, deposit: true }, true],
  [{ withdraw: true }, undefined],
  [{ withdraw: false, active: true }, true],
])('a network with %o has active %s', (network, active) => {
  expect(new Exchange().safeNetwork(network).active).toBe(active);
});

test('currencies are found by code and by id, also under the names of the exchange', () => {
  const btc = { id: 'XXBT', code: 'BTC' };
  const exchange = exchangeWith({}, { BTC: btc });
  expect([exchange.currency('BTC'), exchange.currency('XXBT'), exchange.safeCurrency('XXBT')]).toEqual([
    btc,
    btc,
    btc,
  ]);
  expect(exchange.safeCurrency('xbt')).toMatchObject({ id: 'xbt', code: 'BTC' });
  expect(exchange.safeCurrencyCode('constructor')).toBe('CONSTRUCTOR');
  expect(exchange.safeCurrencyCode(undefined, exchange.currency('BTC'))).toBe('BTC');
  expect(exchange.currencyIds(['BTC', 'ABC'])).toEqual(['XXBT', 'ABC']);
  expect(() => exchange.currency('constructor')).toThrow(
    new ExchangeError('Exchange does not have currency code constructor'),
  );
  expect(() => new Exchange().currency('BTC')).toThrow('Exchange currencies not loaded');
});

test('a leveraged token is told by its ending and by what it leverages', () => {
  const exchange = new Exchange();
  expect(exchange.isLeveragedCurrency('BTC3L')).toBe(true);
  expect(exchange.isLeveragedCurrency('JUP', true, { BTC: {} })).toBe(false);
  expect(exchange.isLeveragedCurrency('SUPERUP', true, { SUPER: {} })).toBe(true);
});

test('parameters may stand in the place of the tag', () => {
  const exchange = new Exchange();
  expect(exchange.handleWithdrawTagAndParams({ tag: '7', network: 'A' }, { network: 'B' })).toEqual([
    '7',
    { network: 'B' },
  ]);
  expect(exchange.handleWithdrawTagAndParams('7', { tag: '8' })).toEqual(['7', { tag: '8' }]);
});

const aliasCases: [string, string | undefined, boolean, string[]][] = [
  ['ERC20', 'ETH', false, ['ETH', 'ERC20']],
  ['ETH', 'USDT', false, ['ERC20', 'ETH']],
  ['ETH', undefined, false, ['ETH', 'ERC20']],
  ['ETH', undefined, true, ['ERC20', 'ETH']],
  ['BTC', undefined, true, ['BTC', 'BRC20']],
  ['SOL', 'USDT', false, ['SOL', 'SOL']],
];
test.each(aliasCases)(
  'the names of network %s for %s (default: %s) are %s',
  (code, currency, preferDefault, names) => {
    expect(new Exchange().prioritizedNetworkAliases(code, currency, preferDefault)).toEqual(names);
  },
);

test('network codes and ids translate into each other', () => {
  const networks = { ARB: { id: 'arbitrum-one' } };
  const exchange = exchangeWith(
    { networks: { ERC20: 'eth', TRX: 'tron', TRC20: 'trc' }, networksById: { 'eth-old': 'ERC20' } },
    { USDT: { id: 'usdt', code: 'USDT', networks }, BTC: { id: 'btc', code: 'BTC' } },
  );
  const ids = [
    ['ETH', 'USDT'],
    ['TRC20', 'USDT'],
    ['TRC20', 'TRX'],
    ['ARB', 'USDT'],
    ['ARB', 'BTC'],
    ['ARB'],
    ['X'],
  ];
  expect(ids.map(([code, currency]) => exchange.networkCodeToId(code, currency))).toEqual([
    'eth',
    'trc',
    'tron',
    'arbitrum-one',
    'ARB',
    'arbitrum-one',
    'X',
  ]);
  const codes = [['eth', 'ETH'], ['eth', 'USDT'], ['eth-old'], ['tron'], ['x'], [undefined]];
  expect(codes.map(([id, currency]) => exchange.networkIdToCode(id, currency))).toEqual([
    'ETH',
    'ERC20',
    'ERC20',
    'TRX',
    'x',
    undefined,
  ]);
});

test('a request names its network as the exchange does', () => {
  const exchange = exchangeWith({ networks: { ERC20: 'eth' } });
  expect(
    exchange.handleRequestNetwork({ network: 'ERC20', a: 1 }, { coin: 'usdt' }, 'chain', 'USDT'),
  ).toEqual([{ coin: 'usdt', chain: 'eth' }, { a: 1 }]);
  expect(() => exchange.handleRequestNetwork({}, {}, 'chain', 'USDT', true)).toThrow(
    new ArgumentsRequired('Exchange - "network" param is required for this request'),
  );
});

test('a network is known by the other one of its names, where the exchange has no other use for the given one', () => {
  const exchange = exchangeWith(
    { networks: { ARBITRUM: 'arb', BEP20: 'bsc' } },
    { DAI: { id: 'dai', code: 'DAI', networks: { MATIC: { id: 'm' } } } },
  );
  const names = ['ARBONE', 'ARBITRUM', 'BSC', 'POLYGON', 'MATIC', 'OP', 'AVAX', undefined];
  expect(names.map((network) => exchange.handleNetworkCodeAndParams({ network })[0])).toEqual([
    'ARBITRUM',
    'ARBITRUM',
    'BEP20',
    'MATIC',
    'MATIC',
    'OP',
    'AVAX',
    undefined,
  ]);
  Object.assign(exchange.currencies.DAI!.networks, { BSC: { id: 'b' } });
  expect(exchange.handleNetworkCodeAndParams({ networkCode: 'BSC' })[0]).toBe('BSC');
});

/** Networks by their codes, which are their ids as well. */
const list = (...networks: string[]) =>
  Object.fromEntries(networks.map((network) => [network, { id: network }]));

test('among entries by network, the wanted or the default network is chosen', () => {
  const options = { networks: { ERC20: 'eth', TRC20: 'tron' }, defaultNetworks: { USDT: 'TRC20' } };
  const exchange = exchangeWith(options);
  const byId = { eth: {}, tron: {} };
  expect(exchange.selectNetworkIdFromRawNetworks('USDT', 'ERC20', byId)).toBe('eth');
  expect(exchange.selectNetworkIdFromRawNetworks('USDT', undefined, byId)).toBe('tron');
  expect(exchange.selectNetworkCodeFromUnifiedNetworks('USDT', undefined, { TRC20: {} })).toBe('TRC20');
  // Without a choice, a coin comes on its own chain, or on the only one that it has.
  exchange.currencies = {
    SOL: {},
    PEPE: { networks: list('ERC20') },
    DAI: { networks: list('ERC20', 'BEP20') },
  } as any;
  expect(exchange.selectNetworkCodeFromUnifiedNetworks('SOL', undefined, list('BEP20', 'SOL'))).toBe('SOL');
  expect(exchange.selectNetworkIdFromRawNetworks('ETH', undefined, { BEP20: {}, ERC20: {} })).toBe('ERC20');
  expect(exchange.selectNetworkCodeFromUnifiedNetworks('PEPE', undefined, list('ERC20'))).toBe('ERC20');
  for (const token of ['DAI', 'UNKNOWN']) {
    expect(() => exchange.selectNetworkCodeFromUnifiedNetworks(token, undefined, list('ERC20'))).toThrow(
      'ERC20',
    );
  }
  const refusals: [string, string | undefined, Dict, string][] = [
    ['USDT', 'SOL', byId, 'SOL network was not found for USDT, use one of eth, tron'],
    ['USDT', 'SOL', {}, 'SOL network did not return any result for USDT'],
    ['USDT', undefined, {}, 'no networks were returned for USDT'],
    [
      'USDC',
      undefined,
      byId,
      'can not determine the default network, please pass param["network"] one from : eth, tron',
    ],
  ];
  for (const [code, network, entries, message] of refusals) {
    expect(() => exchange.selectNetworkIdFromRawNetworks(code, network, entries)).toThrow(
      new NotSupported(`Exchange - ${message}`),
    );
  }
});
