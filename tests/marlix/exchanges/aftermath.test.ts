/*
 * Checks the requests and results of the aftermath adapter against scripted dialogues. What moves
 * funds or orders goes in two steps: a build request returns a digest, and a submit request
 * carries its signature, which `transaction()` scripts as a pair. The expected signature is
 * computed here with Node's own Ed25519, independently of the adapter. The first group of cases
 * loads its markets from `catalogue` where it needs them, the second is given one market
 * beforehand.
 */
import { createPrivateKey, sign } from 'node:crypto';
import { BadResponse, ExchangeError, InvalidAddress, NotSupported } from '../../../marlix/base/errors.ts';
import { aftermath } from '../../../marlix/exchanges/aftermath/index.ts';
import { reply, testAdapter } from '../harness.ts';

/** The first key pair of RFC 8032. */
const privateKey = '9d61b19deffd5a60ba844af492ec2cc44449c5697b326919703bac031cae7f60';
const publicKey = 'd75a980182b10ab7d54bfed3c964073a0ee172f3daa62325af021a68f707511a';
/**
 * Account `A` is the usual one. Cases that name `B` or `C` show that an account given with the
 * call goes before it.
 */
const credentials = { privateKey, walletAddress: '0xabc1', options: { publicKey, account: 'A' } };

const symbol = 'BTC/USD:USDC';
const market = { id: '0xbtc', symbol, precision: { amount: 0.1, price: 0.1 } };

const digest = Buffer.alloc(32, 7);
/**
 * Node takes no bare 32-byte seed in this format, so the hex prefix wraps it as a PKCS#8 structure
 * for Ed25519.
 */
const key = createPrivateKey({
  key: Buffer.from(`302e020100300506032b657004220420${privateKey}`, 'hex'),
  format: 'der',
  type: 'pkcs8',
});
/**
 * One zero byte, the 64-byte signature and the 32-byte public key, 97 bytes in all. Ed25519 does
 * its own hashing, hence the `null` for the algorithm.
 */
const signature = Buffer.concat([Buffer.of(0), sign(null, digest, key), Buffer.from(publicKey, 'hex')]);

/**
 * The submit entry expects the signature over the decoded digest, not over `transactionBytes`,
 * which must come back unchanged. `answer` is what the submit request returns.
 */
function transaction(kind: string, request: object, answer: unknown) {
  return {
    [`POST /api/marlix/build/${kind}`]: reply({
      expects: { body: { metadata: { sender: '0xabc1' }, ...request } },
      body: { transactionBytes: 'AAEC', signingDigest: digest.toString('base64') },
    }),
    [`POST /api/marlix/submit/${kind}`]: reply({
      expects: { body: { transactionBytes: 'AAEC', signatures: [signature.toString('base64')] } },
      body: answer,
    }),
  };
}

/**
 * USDC settles the only market, while BTC is known as a currency but settles none. The refused
 * withdrawal below depends on that difference.
 */
const catalogue = {
  'GET /api/marlix/currencies': {
    USDC: { id: '0xusdc', code: 'USDC', precision: 0.000001 },
    BTC: { id: 'BTC', code: 'BTC' },
  },
  'GET /api/marlix/markets': [
    {
      ...market,
      base: 'BTC',
      quote: 'USD',
      settle: 'USDC',
      contractSize: 1,
      limits: { leverage: { max: 50 } },
    },
  ],
};

testAdapter(aftermath, credentials, undefined, {
  'positions and their markets hold numbers': {
    // Account number 0 must survive as a real value although it is falsy. The short position of -2
    // is returned as 2 contracts, and the percentage is 5 / 20 = 25.
    call: async (exchange) => [
      await exchange.fetchPosition(symbol, { accountNumber: 0 }),
      exchange.market(symbol),
    ],
    dialogue: {
      ...catalogue,
      'POST /api/marlix/positions': [
        { symbol, contracts: -2, unrealizedPnl: 5, initialMargin: 20, timestamp: 7 },
      ],
    },
    body: { accountNumber: 0 },
    returns: [
      { contracts: 2, contractSize: 1, unrealizedPnl: 5, percentage: 25, timestamp: 7 },
      { precision: { amount: 0.1 }, limits: { leverage: { max: 50 } } },
    ],
  },
  "margin keeps the decimals of its currency, and goes to the call's account rather than the usual one": {
    // The market's amount step of 0.1 would not let 10.25 through; the step of USDC, 0.000001,
    // does.
    call: (exchange) => exchange.addMargin(symbol, 10.25, { accountId: 'B' }),
    dialogue: {
      ...catalogue,
      ...transaction('allocate', { accountId: 'B', chId: '0xbtc', amount: 10.25 }, {}),
    },
  },
  'a withdrawal goes to the own wallet': {
    // The address differs from the configured wallet in case alone and still counts as the same.
    call: (exchange) => exchange.withdraw('USDC', 5, '0xABC1'),
    dialogue: {
      ...catalogue,
      ...transaction('withdraw', { accountId: 'A', amount: 5 }, { id: 'w1', tx_id: 'x' }),
    },
    returns: { id: 'w1', txid: 'x', addressFrom: 'A', amount: 5 },
  },
  'and to no other': {
    // The empty dialogue shows that the refusal comes before any request, even one for markets.
    call: (exchange) => exchange.withdraw('USDC', 5, '0xabc2'),
    dialogue: {},
    throws: new InvalidAddress(),
  },
  'an amount of a coin that settles nothing is not withdrawn in collateral': {
    // The catalogue is read to learn what settles where, but no transaction is built.
    call: (exchange) => exchange.withdraw('BTC', 5, '0xabc1'),
    dialogue: catalogue,
    throws: new NotSupported('aftermath withdraw() cannot move BTC: no market settles in it'),
  },
  'a transfer without an id is not done': {
    // Both steps are carried out here. It is the empty answer to the submit request that makes the
    // call fail instead of returning a transfer without an id.
    call: (exchange) => exchange.transfer('USDC', 5, 'wallet', 'C'),
    dialogue: { ...catalogue, ...transaction('deposit', { accountId: 'C', amount: 5 }, {}) },
    throws: new BadResponse(),
  },
  'a balance needs no markets': {
    call: (exchange) => exchange.fetchBalance({ defaultAccount: '7' }),
    dialogue: { 'POST /api/marlix/balance': { balances: { USDC: { free: 1.5, used: 2 } }, timestamp: 7 } },
    body: { account: '7' },
    returns: { USDC: { free: 1.5, used: 2, total: 3.5 }, timestamp: 7 },
  },
  'the word "Error" makes an answer a refusal': {
    // The answer comes with status 200, so only its text can give the refusal away.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /api/marlix/balance': { message: 'Error: no such account' } },
    throws: new ExchangeError('{"message":"Error: no such account"}'),
  },
});

testAdapter(aftermath, credentials, [market], {
  'candles until a time begin as long before it as the limit reaches': {
    // Two candles of 60,000 ms before 600,000 give a `since` of 480,000.
    call: (exchange) => exchange.fetchOHLCV(symbol, '1m', undefined, 2, { until: 600_000 }),
    dialogue: {
      'POST /api/marlix/OHLCV': [
        [480_000, 1, 1, 1, 1, 1],
        [540_000, 1, 1, 1, 1, 1],
      ],
    },
    body: { chId: '0xbtc', timeframe: '1m', since: 480_000, limit: 2 },
    returns: [
      [480_000, 1, 1, 1, 1, 1],
      [540_000, 1, 1, 1, 1, 1],
    ],
  },
  "an order is built by the venue for the call's account, signed and submitted": {
    // The amount is cut, not rounded, to the step of 0.1: 2.09 becomes 2, and the price 100.54
    // becomes 100.5. What remains is 2 - 0.5 = 1.5.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'sell', 2.09, 100.54, { accountId: 'B', reduceOnly: true }),
    dialogue: transaction(
      'createOrders',
      {
        accountId: 'B',
        orders: [{ chId: '0xbtc', type: 'limit', side: 'sell', amount: 2, price: 100.5, reduceOnly: true }],
        deallocateFreeCollateral: false,
      },
      [{ id: 'o1', symbol, amount: 2, filled: 0.5, status: 'open' }],
    ),
    returns: { id: 'o1', remaining: 1.5 },
  },
  "an order of a batch does not trade on the batch's account in place of its own": {
    // One build request names a single account for all its orders, so an order with an account of
    // its own is refused before anything is sent.
    call: (exchange) =>
      exchange.createOrders([{ symbol, type: 'market', side: 'buy', amount: 1, params: { account: 'B' } }]),
    dialogue: {},
    throws: new NotSupported(),
  },
  'nothing is submitted without a digest to sign': {
    // The dialogue has no submit entry: the call has to stop once the build answer lacks
    // `signingDigest`.
    call: (exchange) => exchange.cancelOrder('o1', symbol),
    dialogue: { 'POST /api/marlix/build/cancelOrders': { transactionBytes: 'AAEC' } },
    throws: new BadResponse(),
  },
  'a key in Bech32 is refused': {
    call: (exchange) => exchange.signTxEd25519({}),
    settings: { privateKey: 'suiprivkey1qq' },
    dialogue: {},
    throws: new NotSupported(),
  },
});
