import { expect, test } from 'vitest';
import { EthereumExchange } from '../../../../marlix/base/chains/ethereum.ts';
import { AuthenticationError, BadRequest } from '../../../../marlix/base/errors.ts';

// The expected values are those of ethers 6, and the example of EIP-712.
const exchange = new EthereumExchange();
const key = '0123456789abcdef'.repeat(4);
const bob = '0xbBbBBBBbbBBBbbbBbbBbbbbBBbBbbbbBbBbbBBbB';

const members = (declaration: string) =>
  declaration.split(',').map((member) => {
    const [type = '', ...words] = member.split(' ');
    return { type, name: words.join(' ') };
  });

test('a key gives its address and its signatures, with or without "0x"', () => {
  for (const spelling of [key, `0x${key}`]) {
    expect(exchange.ethGetAddressFromPrivateKey(spelling)).toBe('0xfcad0b19bb29d4674531d6f115237e16afce377c');
    expect(exchange.ethSignHash(exchange.ethHashPersonalMessage('Grüße'), spelling)).toBe(
      '0x2f87df310fa978ed6f7ab44002ca127688ae778e73f7dbb87cc031855b75cc8f473240de81330a99c7f45014dbee62f84fc7150299fd4457ba5edbe2e16c2f6c1b',
    );
  }
  expect(exchange.ethSignHashInParts(exchange.ethHashPersonalMessage('1314'), key)).toEqual({
    r: '00bb9ed62de95afa63bac1e102e2dc4dfbd505c6afa505da6c9683b9a1fd9d33',
    s: '558632ca7ca9c97c776129031e56956cb9d598f85f9ae7ef8f1675700081b91e',
    v: 28,
  });
  expect(() => exchange.ethSignHash(key, undefined)).toThrow(AuthenticationError);
});

test('the ABI gives each static value one word', () => {
  const bytes = exchange.ethAbiEncode(
    ['address', 'uint', 'int', 'int64', 'bool', 'bytes32', 'bytes2'],
    [bob, '39614081257132168796771975168', -5n * 10n ** 18n, 7, true, new Uint8Array(32).fill(9), '0xbeef'],
  );
  expect(exchange.ethHash(bytes)).toBe('0xb989c08170624eb0c4212d73860013ac59725458de4b8ce0c73194948bbc1266');
  expect(() => exchange.ethAbiEncode(['uint'], [1, 2])).toThrow(BadRequest);
  expect(() => exchange.ethAbiEncode(['string'], ['not static'])).toThrow(BadRequest);
});

test('typed data: the Ether Mail of the standard', () => {
  const verifyingContract = '0xCcCCccccCCCCcCCCCCCcCcCccCcCCCcCcccccccC';
  const bytes = exchange.ethEncodeStructuredData(
    { name: 'Ether Mail', version: '1', chainId: 1, verifyingContract },
    { Person: members('string name,address wallet'), Mail: members('Person from,Person to,string contents') },
    {
      from: { name: 'Cow', wallet: '0xCD2a3d9F938E13CD947Ec05AbC7FE734Df8DD826' },
      to: { name: 'Bob', wallet: bob },
      contents: 'Hello, Bob!',
    },
  );
  expect(exchange.ethHash(bytes)).toBe('0xbe609aee343fb3c4b28e1df9e632fca64fcfaede20f02e86244efddf30957bd2');
});

test('typed data: lists of structs, negative integers, a partial domain, values without a member', () => {
  const asset = { id: `0x${'11'.repeat(32)}` };
  const bytes = exchange.ethEncodeStructuredData(
    { chainId: '1', name: 'Venue', version: undefined },
    {
      Leg: members('Asset asset,int64 size'),
      'Venue:Order': members(
        'Leg[] legs,uint8[2] flags,string target chain,bytes data,bool isMarket,Leg[] exits',
      ),
      Asset: members('bytes32 id'),
    },
    {
      legs: [
        { asset, size: -3 },
        { asset, size: '1700000000000000001' },
      ],
      flags: [0, 255],
      'target chain': 'Zürich',
      data: '0xbeef',
      isMarket: false,
      exits: [],
      unsigned: 1,
    },
  );
  expect(exchange.binaryToBase16(bytes)).toBe(
    '19013b4c45a8d5cf781b227e99a672e9dd6f98dc53edf238cf94a1de1c65875f31f521c73c8a17e7ccfb9e8b773d077e0888e3d0e02d538cf5aee70b5a5d261088e5',
  );
});

test.each<[type: string, value: unknown]>([
  ['uint8', 256],
  ['uint64', -1],
  ['int8', 128],
  ['uint64', '1.5'],
  ['uint64', ''],
  ['uint256', 2 ** 60],
  ['address', `${bob}00`],
  ['bytes32', '0xbeef'],
  ['bytes', 'text'],
  ['bool', 'false'],
  ['string', 5],
  ['string', undefined],
  ['uint8[2]', [1]],
  ['Unknown', {}],
])('typed data refuses as %s the value %j', (type, value) => {
  const types = { Action: [{ name: 'value', type }] };
  expect(() => exchange.ethEncodeStructuredData({ name: 'Venue' }, types, { value })).toThrow(BadRequest);
});
