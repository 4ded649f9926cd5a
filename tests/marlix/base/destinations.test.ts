import { expect, test } from 'vitest';
import { BadRequest, InvalidAddress, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Currencies, Dict } from '../../../marlix/base/records.ts';

const exchange = new Exchange({
  id: 'venue',
  options: {
    networks: { TRC20: 'trx', BEP2: 'BNB', BNB: 'bsc', ARBONE: 'Arbitrum One' },
    networksById: { 'Arbitrum (bridged)': 'ARBONE' },
  },
});
exchange.setMarkets([], {
  ETH: { id: 'eth', code: 'ETH', networks: { ETH: {} } },
  USDT: { id: 'usdt', code: 'USDT', networks: { ERC20: {}, TRC20: {} } },
  XRP: { id: 'xrp', code: 'XRP', networks: {} },
} as unknown as Currencies);

type Withdrawal = Parameters<Exchange['prepareWithdrawal']>;
const both = { tag: true, network: true };

test.each<[string, Withdrawal, Dict]>([
  [
    'tag and network are read and leave the parameters',
    ['USDT', 'Tabc', undefined, { tag: '7', networkCode: 'TRX', a: 1 }, both],
    { memo: '7', network: 'TRX', networkId: 'trx', query: { a: 1 } },
  ],
  [
    'parameters may stand for the tag',
    ['USDT', 'Tabc', { tag: '7', a: 1 }, {}, both],
    { memo: '7', query: { a: 1 } },
  ],
  ['a tag may be a number, even 0', ['XRP', 'rAbc', 0 as any, { tag: 0 }, both], { memo: '0', query: {} }],
  [
    'an empty tag does not hide the parameter',
    ['XRP', 'rAbc', '', { tag: '7' }, both],
    { memo: '7', query: {} },
  ],
  ['empty texts are nothing to refuse', ['XRP', 'rAbc', '', { tag: '', network: '' }], { query: {} }],
  [
    'the only network needs no sending',
    ['ETH', '0xabc', '', { network: 'erc20' }, { network: 'sole' }],
    { query: {} },
  ],
  [
    'nor does a fixed one',
    ['USDT', '0xabc', '', { network: 'ARBONE' }, { network: ['ARBONE'] }],
    { query: {} },
  ],
  ['a bank account has no address', ['USDT', '', '', {}, { address: false }], { query: {} }],
])('a withdrawal: %s', async (_name, withdrawal, terms) => {
  const currency = exchange.currency(withdrawal[0]);
  expect(await exchange.prepareWithdrawal(...withdrawal)).toEqual({ currency, ...terms });
});

test.each<[string, Withdrawal, typeof Error | Function]>([
  ['an address that is no text', ['XRP', 12 as any, '', {}, both], InvalidAddress],
  ['a tag that cannot be sent', ['XRP', 'rAbc', { tag: 7 }, {}, { network: true }], NotSupported],
  ['two tags', ['XRP', 'rAbc', '7', { tag: '8' }, both], BadRequest],
  [
    'a network that cannot be sent',
    ['ETH', '0xabc', '', { networkCode: 'ETH' }, { tag: true }],
    NotSupported,
  ],
  [
    'another than the only network',
    ['ETH', '0xabc', '', { network: 'BASE' }, { network: 'sole' }],
    NotSupported,
  ],
  ['one of several networks', ['USDT', '0xabc', '', { network: 'ERC20' }, { network: 'sole' }], NotSupported],
  [
    'a network where none is listed',
    ['XRP', 'rAbc', '', { network: 'XRP' }, { network: 'sole' }],
    NotSupported,
  ],
])('a withdrawal is refused for %s', async (_name, withdrawal, ErrorType) => {
  await expect(exchange.prepareWithdrawal(...withdrawal)).rejects.toBeInstanceOf(ErrorType);
});

test('only a hexadecimal wallet is the same in another letter case', () => {
  exchange.checkOwnAddress('0xAB12', 'ab12');
  exchange.checkOwnAddress('', 'ab12');
  for (const [address, wallet] of [['0xab13', '0xab12'], ['Sol9x', 'SoL9x'], ['0xab12']]) {
    expect(() => exchange.checkOwnAddress(address, wallet)).toThrow(InvalidAddress);
  }
});

test.each([
  ['eth', 'ERC20', true],
  ['TRX', 'trc20', true],
  ['Arbitrum One', 'arbone', true],
  ['Arbitrum (bridged)', 'ARBONE', true],
  ['base', 'BASE', true],
  ['BNB', 'BEP2', false],
  ['ERC20', 'TRC20', false],
  [undefined, undefined, false],
])('%s and %s are one network: %s', (one, other, isSame) => {
  expect(exchange.isSameNetwork(one, other, 'USDT')).toBe(isSame);
});

test('an address that names no network passes as the answer to a request for one, but is not picked for it', () => {
  const address = { currency: 'USDT', address: 'Tabc', info: {} };
  expect(exchange.checkDepositNetwork(address, 'TRC20')).toBe(address);
  expect(() => exchange.pickDepositAddress([address], 'USDT', 'TRC20')).toThrow(InvalidAddress);
  expect(() => exchange.checkDepositNetwork({ ...address, network: 'ERC20' }, 'TRC20')).toThrow(
    InvalidAddress,
  );
});
