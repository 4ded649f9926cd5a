import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { CosmosExchange } from '../../../../marlix/base/chains/cosmos.ts';
import { BadRequest, NotSupported } from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';

// The expected values: keys by ethers 6, the envelope by cosmjs-types, the messages in it by protobufjs.
const account = { account_number: '42', pub_key: { key: 'Ak9OKtmcNNYLm6YoPJQxqEGK+GcyEpYfl6d7Y3f80Fti' } };
const own = { owner: 'dydx1own', number: 0 };
const other = { owner: 'dydx1other', number: 1 };
const orderId = { subaccountId: own, clientId: '123456789', orderFlags: 32, clobPairId: '1' };
const withdrawal = {
  typeUrl: '/dydxprotocol.sending.MsgWithdrawFromSubaccount',
  value: { sender: own, recipient: 'dydx1other', assetId: 0, quantums: 1500000 },
};

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

async function loaded() {
  const exchange = new CosmosExchange({ nonce: () => 1_700_000_000_000 });
  await exchange.loadDydxProtos();
  return exchange;
}

test('keys come from a mnemonic, or from key material taken as its entropy', async () => {
  const exchange = new CosmosExchange();
  const mnemonic = `${'abandon '.repeat(11)}about`;
  expect(await exchange.retrieveDydxCredentials(mnemonic)).toEqual({
    privateKey: exchange.base16ToBinary('c4a48e2fce1481cd3294b4490f6678090ea98d3d0e5cd984558ab0968741b104'),
    publicKey: exchange.base64ToBinary(account.pub_key.key),
    mnemonic,
  });
  expect(await exchange.retrieveDydxCredentials('0123456789abcdef'.repeat(4))).toEqual({
    privateKey: exchange.base16ToBinary('62bdba835d26becf9024ddfd68ebc0af63f8c9c3507c06184d1e06b1ac14958d'),
    publicKey: expect.any(Uint8Array),
  });
});

test.each<[type: string, value: Dict, hash: string]>([
  [
    'clob.MsgPlaceOrder',
    {
      order: {
        orderId,
        side: 2,
        quantums: 10000000n,
        subticks: 2200000000n,
        goodTilBlock: undefined,
        goodTilBlockTime: 1702592000,
        timeInForce: 2,
        reduceOnly: true,
        clientMetadata: 1,
        conditionType: 1,
        conditionalOrderTriggerSubticks: '9007199254740993',
        orderRouterAddress: 'dydx1router',
      },
    },
    '4a89a651fe2f01a23d15a8e6c52cff8ef67afc75f8c8db0e30695bc4cd55c418',
  ],
  [
    'clob.MsgPlaceOrder',
    {
      order: {
        orderId: { subaccountId: own, clientId: 7, orderFlags: 0, clobPairId: '0' },
        side: 1,
        quantums: 1n,
        subticks: 1n,
        goodTilBlock: 120,
        reduceOnly: false,
        conditionalOrderTriggerSubticks: 0n,
        orderRouterAddress: '',
      },
    },
    'd06fb86b5aa588c52280805b76de96a525298d2434c8604a8c2e121c4f81d59e',
  ],
  [
    'clob.MsgCancelOrder',
    { orderId, goodTilBlockTime: 1702592000 },
    '9016398eb31a11cf731143a75a81494e4dc10ad4f3ad7396f7fc9c0b4984f24d',
  ],
  [
    'clob.MsgCancelOrder',
    { orderId, goodTilBlock: 120 },
    'b3264ba5563ad7c30e4122010e9a4ff1339f644b19356aa9cd0729e544e1c71f',
  ],
  [
    'clob.MsgBatchCancel',
    {
      subaccountId: other,
      shortTermCancels: [{ clobPairId: 1, clientIds: [0, '4000000000'] }],
      goodTilBlock: 120,
    },
    '9374d77f6ccefc17d13994abefdc0d904d3e8473bad9398bb446f2e6b7fd3f9f',
  ],
  [
    'sending.MsgCreateTransfer',
    { transfer: { sender: own, recipient: other, assetId: 0, amount: 1500000 } },
    '589ed88fd28b15dc025b9c8611b2a85575a6b23aef0dc9fa922af0a2b048d3d6',
  ],
  [
    'sending.MsgDepositToSubaccount',
    { sender: 'dydx1own', recipient: other, assetId: 0, quantums: 1500000 },
    'f138e6205d32aff5b57b63bbd14f11eb0781cf5f8543e6329de04a73d8f4ce2e',
  ],
])('the sign document of %s (%#)', async (type, value, hash) => {
  const message = { typeUrl: `/dydxprotocol.${type}`, value };
  expect((await loaded()).encodeDydxTxForSigning(message, '', 'dydx-mainnet-1', account)[0]).toBe(hash);
});

test('a withdrawal is simulated, then signed with its memo, fee and authenticator', async () => {
  const exchange = await loaded();
  expect(sha256(exchange.encodeDydxTxForSimulation(withdrawal, '0', '5', account.pub_key))).toBe(
    'cd0d5d807a12798fb2611c1c3347bfd5992c078248a863cc482ecd615ca29d5b',
  );
  const fee = { amount: [{ amount: '4000', denom: 'uusdc' }], gasLimit: 160000 };
  const encode = () => exchange.encodeDydxTxForSigning(withdrawal, '0', 'dydx-mainnet-1', account, [3], fee);
  const [hash, signDoc] = encode();
  expect(hash).toBe('960d18931df8219eb797b2dede9b91ed42ba2663f519c2f7fbac0bd6470779de');
  expect(sha256(exchange.encodeDydxTxRaw(signDoc, 'ab'.repeat(64)))).toBe(
    'a0478678315e7465feb7c353849628c9ef6b7e980a3c233269d48c7f885871aa',
  );
  // in the same millisecond, yet with another sequence
  expect(encode()[0]).not.toBe(hash);
});

test('nothing is encoded with a value that does not fit, without a key or before the load', async () => {
  const exchange = await loaded();
  const cancel = (clientId: unknown, typeUrl = '/dydxprotocol.clob.MsgCancelOrder') =>
    exchange.encodeDydxTxForSigning({ typeUrl, value: { orderId: { clientId } } }, '', 'chain', account);
  for (const id of [2 ** 32, -1, 'order-1', '']) expect(() => cancel(id)).toThrow(BadRequest);
  for (const text of ['1.5', '-1', String(2n ** 64n)])
    expect(() => exchange.toDydxLong(text)).toThrow(BadRequest);
  expect(() => cancel(1, '/other.Message')).toThrow(NotSupported);
  expect(() => exchange.encodeDydxTxForSigning(withdrawal, '', 'chain', {})).toThrow(
    'Public key cannot be undefined',
  );
  expect(() => new CosmosExchange().encodeDydxTxForSigning(withdrawal, '', 'chain', account)).toThrow(
    'Exchange requires protobuf to encode messages',
  );
});
