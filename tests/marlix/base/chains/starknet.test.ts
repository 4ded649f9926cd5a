/*
 * Checks account derivation, typed data hashes, signatures, selectors and Poseidon hashes against
 * fixed values. One exchange is loaded once at the top and serves nearly all tests; a fresh one,
 * not loaded, shows that signing needs that step first. The domain, request type and message are
 * shared, and the refusal cases alter one part of them at a time.
 */
import { expect, test } from 'vitest';
import { StarknetExchange } from '../../../../marlix/base/chains/starknet.ts';
import { BadRequest, NotSupported } from '../../../../marlix/base/errors.ts';

// The expected values are those of starknet 8.
const exchange = new StarknetExchange({ id: 'venue' });
// Awaited before the tests are registered, since each of them but the last check needs the loaded
// library.
await exchange.loadStarknet();

const account = {
  privateKey: '168c52345ab03d6d4161064d25ee710c2b8c2ce87de84dd1718a4bb1c50e1da',
  publicKey: '0xd3be880cf472c7426a305fd3e6c72c159e054c8a07f35e64f28e40ddfdf86d',
  address: '0x36acf3292623f00579aeb2f158fb005688e2499ae7ec1a7f12a9905e8a25c78',
};
const domain = { name: 'Venue', chainId: 'PRIVATE_SN_TEST', version: 1 };
const Request = ['path', 'body', 'timestamp', 'size', 'market'].map((name) => ({ name, type: 'felt' }));
const message = { path: '/v1/auth', body: '', timestamp: 1700000000, size: '150000000', market: '0x425443' };

test('an Ethereum signature gives the keys and the address of an account', () => {
  expect(
    exchange.retrieveStarkAccount(
      '0x2f87df310fa978ed6f7ab44002ca127688ae778e73f7dbb87cc031855b75cc8f473240de81330a99c7f45014dbee62f84fc7150299fd4457ba5edbe2e16c2f6c1b',
      '0x033434ad846cdd5f23eb73ff09fe6fddd568284a0fb7d1be20ee482f044dabe2',
      '0x3530cc4759d78042f1b543bf797f5f3d647cde0388c33734cf91b7f7b9314a9',
    ),
  ).toEqual(account);
  // Deriving the account also registers its private key for redaction, so this line has to follow
  // the call above.
  expect(exchange.redact(`derived ${account.privateKey}`)).toBe('derived ***');
});

test('typed data is hashed for the account and signed', () => {
  const hash = exchange.starknetEncodeStructuredData(domain, { Request }, message, account.address);
  expect(hash).toBe('0x5a5679fc8af5bde0d2f24b7d273651ac99809963c0bee48284f15a6df47745f');
  // The signature is JSON text holding two decimal numbers, not hex.
  const signature =
    '["3488792882561778851256562037375982792258284067117518959296174260447387355181","3021008950093604864956938570894083691777619243570967238376276330406740023637"]';
  expect(exchange.starknetSign(hash, account.privateKey)).toBe(signature);
  // Here the hash comes without "0x" and the key with it, the reverse of the call above. Equal
  // results show that the prefix does not matter and that signing is deterministic.
  expect(exchange.extendedStarknetSign(hash.slice(2), `0x${account.privateKey}`)).toBe(signature);
});

test('selectors, and the Poseidon hash with a negative amount', () => {
  expect(exchange.extendedStarknetGetSelectorFromName('"AssetId"("value":"felt")')).toBe(
    '0x38b3398ed9e01f0ff960b70fe53fc2a73a54a89c43336552a3c7c568c5edefd',
  );
  // Bigints, decimal text and hex text may be mixed. Negative amounts are accepted here, unlike in
  // typed data.
  expect(exchange.extendedStarknetComputePoseidonHashOnElements([1n, '2', '0xff', -5])).toBe(
    '0x38ae7b333052acf925dc4fdfceed8000d8c12135bf5e41d531ec378228f69f8',
  );
});

test('what is no felt is not hashed, and nothing is signed before the load', () => {
  // Text fits a felt only as up to 31 ASCII characters, so 32 letters or an umlaut fail. 2^252
  // lies above the Starknet prime, which is slightly more than 2^251.
  for (const size of [undefined, -1, '-1', 1.5, 'x'.repeat(32), 'ü', 2n ** 252n]) {
    const odd = { ...message, size };
    expect(() => exchange.starknetEncodeStructuredData(domain, { Request }, odd, '0x1')).toThrow(BadRequest);
  }
  expect(() => exchange.extendedStarknetComputePoseidonHashOnElements([2n ** 252n])).toThrow(BadRequest);
  // Even an empty second type is refused, and the message opens with the id given to the exchange.
  expect(() => exchange.starknetEncodeStructuredData(domain, { Request, Other: [] }, message, '0x1')).toThrow(
    new NotSupported('venue starknetEncodeStructuredData only support single type'),
  );
  expect(() => new StarknetExchange().starknetSign('0x1', '0x1')).toThrow(NotSupported);
});
