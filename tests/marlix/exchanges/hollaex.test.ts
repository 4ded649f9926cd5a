/*
 * Checks the hollaex adapter through testAdapter, which takes cases made of a call, the requests
 * with their answers, and the expected outcome. The first group has no markets and loads them from
 * the constants; the second gets a single market and leaves that request out. The helper signed
 * works out the login headers for a request, using the same key, secret and time as the adapter
 * under test. The constants and the wallet are shared by several cases, so a change to them
 * touches more than one.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  InsufficientFunds,
  InvalidAddress,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { hollaex } from '../../../marlix/exchanges/hollaex/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [{ id: 'btc-usdt', symbol: 'BTC/USDT', baseId: 'btc', quoteId: 'usdt' }];
/**
 * In seconds, ten after now: with now at 1735787045, as in the candle case, the value is
 * 1735787055.
 */
const expires = Math.floor(now / 1000) + 10;
/**
 * The signed text is method, path with query, expiry and body, joined without a separator. A
 * request without a body adds nothing at the end.
 */
const signed = (request: string, body = '') => ({
  'api-key': 'key',
  'api-expires': String(expires),
  'api-signature': createHmac('sha256', 'secret')
    .update(request + expires + body)
    .digest('hex'),
});

/**
 * Fees come in three forms: one for the coin, a bare number by network, or an object by network.
 * Bitcoin has a fee but may not be withdrawn.
 */
const constants = {
  coins: {
    btc: { symbol: 'btc', type: 'blockchain', allow_withdrawal: false, withdrawal_fee: 0.001 },
    eth: { symbol: 'eth', allow_withdrawal: true, withdrawal_fees: { eth: 0.01 } },
    usdt: {
      symbol: 'usdt',
      allow_withdrawal: true,
      withdrawal_fee: 5,
      withdrawal_fees: {
        eth: { value: 20, symbol: 'usdt' },
        trx: { value: 1, symbol: 'usdt', active: true },
      },
    },
  },
  pairs: {
    'btc-usdt': { name: 'btc-usdt', pair_base: 'btc', pair_2: 'usdt', increment_size: 0.001, active: true },
  },
};

testAdapter(hollaex, credentials, undefined, {
  'markets and currencies come from the constants, and the balance is read by currency id': {
    // The properties are evaluated in order, and fetchBalance loads the markets on its way. Placed
    // before it, market and currency would have nothing to look in. The part in use is not sent
    // but worked out: 2 - 1.5 = 0.5.
    call: async (exchange) => ({
      balance: await exchange.fetchBalance(),
      market: exchange.market('BTC/USDT'),
      networks: exchange.currency('USDT').networks,
    }),
    dialogue: {
      'GET /v2/constants': constants,
      'GET /v2/user/balance': { btc_available: 1.5, btc_balance: 2, updated_at: '2025-01-01T00:00:00Z' },
    },
    headers: signed('GET/v2/user/balance'),
    returns: {
      balance: { BTC: { free: 1.5, used: 0.5, total: 2 }, timestamp: Date.UTC(2025, 0, 1) },
      market: { id: 'btc-usdt', active: true, precision: { amount: 0.001 } },
      networks: { ERC20: { id: 'eth', fee: 20 }, TRC20: { id: 'trx', fee: 1, active: true } },
    },
  },
  'withdrawal fees are told by network, and not for a coin that cannot leave': {
    // The 0.001 of bitcoin is withheld because withdrawal is off. For USDT the coin's own fee of 5
    // stays beside the fee of 1 on TRC20.
    call: (exchange) => exchange.fetchDepositWithdrawFees(),
    dialogue: { 'GET /v2/constants': constants },
    returns: {
      BTC: { withdraw: { fee: undefined } },
      ETH: { networks: { ETH: { withdraw: { fee: 0.01 } } } },
      USDT: { withdraw: { fee: 5 }, networks: { TRC20: { withdraw: { fee: 1, percentage: false } } } },
    },
  },
});

/**
 * Kept as text because the signature covers the exact characters, including the order of the keys.
 */
const orderBody =
  '{"symbol":"btc-usdt","side":"buy","size":1,"type":"limit","price":100,"stop":95.01,"meta":{"note":"n","post_only":true}}';
/**
 * A colon alone does not mark a tag: in rabc:123 a tag follows it, while in bitcoincash:qabc it
 * ends a prefix. Bitcoin has no address yet.
 */
const wallet = [
  { currency: 'usdt', network: 'eth', address: '0xabc' },
  { currency: 'usdt', network: 'trx', address: 'Tabc' },
  { currency: 'xrp', network: 'xrp', address: 'rabc:123' },
  { currency: 'bch', network: 'bch', address: 'bitcoincash:qabc' },
  { currency: 'btc', network: 'btc', address: null },
];

testAdapter(hollaex, credentials, markets, {
  "a caller's meta does not undo post-only, and the body is signed": {
    // The caller's note and post_only end up in one meta object; if either replaced the other, a
    // part would be lost. The trigger of 95.011 is cut to 95.01. A partly filled order is still
    // open, with 1 - 0.25 = 0.75 remaining.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100, {
        postOnly: true,
        triggerPrice: 95.011,
        meta: { note: 'n' },
      }),
    dialogue: {
      'POST /v2/order': {
        id: 'o1',
        status: 'pfilled',
        size: 1,
        filled: 0.25,
        stop: 95.01,
        meta: { post_only: true },
      },
    },
    body: orderBody,
    headers: signed('POST/v2/order', orderBody),
    returns: {
      id: 'o1',
      symbol: 'BTC/USDT',
      status: 'open',
      remaining: 0.75,
      triggerPrice: 95.01,
      postOnly: true,
    },
  },
  'a cancel signs its query': {
    // The id travels in the query, so it is signed there and not as a body. The market eth-usdt is
    // not among those given, and its symbol is made from the id.
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'DELETE /v2/order?order_id=o1': { id: 'o1', symbol: 'eth-usdt', status: 'canceled' } },
    headers: signed('DELETE/v2/order?order_id=o1'),
    returns: { id: 'o1', symbol: 'ETH/USDT', status: 'canceled' },
  },
  'a list since a time begins with its oldest record, and ends at the other': {
    // The limit of 500 is lowered to 100 for a page. Ascending order matters with a start:
    // otherwise the page would hold the newest records and not the first ones since then.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT', 0, 500, { until: 1000 }),
    dialogue: {
      'GET /v2/orders?symbol=btc-usdt&limit=100&order=asc&start_date=1970-01-01T00%3A00%3A00.000Z&end_date=1970-01-01T00%3A00%3A01.000Z&open=false':
        { data: [] },
    },
    returns: [],
  },
  'candles reach 500 periods back from now': {
    // 500 candles of 60 seconds make 30000 seconds, the distance between from and to.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT'),
    dialogue: {
      'GET /v2/chart?symbol=btc-usdt&resolution=1m&from=1735757045&to=1735787045': [
        { time: '2025-01-02T03:00:00Z', open: 1, high: 4, low: 0.5, close: 2, volume: 7 },
      ],
    },
    returns: [[Date.UTC(2025, 0, 2, 3), 1, 4, 0.5, 2, 7]],
  },
  'a tag is told from the prefix of an address': {
    call: (exchange) => exchange.fetchDepositAddresses(),
    dialogue: { 'GET /v2/user': { wallet } },
    returns: { XRP: { address: 'rabc', tag: '123' }, BCH: { address: 'bitcoincash:qabc', tag: undefined } },
  },
  'a unified network finds its deposit address': {
    // ERC20 is translated to eth for the search, and the result keeps the exchange's name.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'ERC20' }),
    dialogue: { 'GET /v2/user': { wallet } },
    returns: { address: '0xabc', network: 'eth' },
  },
  'the address of another network is not given': {
    // USDT has addresses on eth and trx only, and neither may stand in for the one asked for.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'MATIC' }),
    dialogue: { 'GET /v2/user': { wallet } },
    throws: new InvalidAddress(),
  },
  'a withdrawal carries its tag behind the address and is known by its transaction': {
    // Address and tag form one text, Tabc:7. The answer has neither a status nor a fee currency,
    // so they become pending and the withdrawn coin.
    call: (exchange) => exchange.withdraw('USDT', 10, 'Tabc', '7', { network: 'TRC20' }),
    dialogue: { 'POST /v2/user/withdrawal': { transaction_id: 't1', amount: 10, fee: 1 } },
    body: { currency: 'usdt', amount: 10, address: 'Tabc:7', network: 'trx' },
    returns: { id: 't1', status: 'pending', fee: { currency: 'USDT', cost: 1 } },
  },
  'a withdrawal is found by its own id, too, and one that never was is not on its way': {
    // The id is first tried as a transaction. When that finds nothing, the latest records are
    // searched by their own id: 1000 is the second of them, with t1 as its transaction. For 1002
    // there is no match, and the status stays undefined where a guess of pending would mislead.
    call: async (exchange) => [
      await exchange.fetchWithdrawal('1000', 'USDT'),
      await exchange.fetchWithdrawal('1002', 'USDT'),
    ],
    dialogue: {
      'GET /v2/user/withdrawals?transaction_id=1000&currency=usdt': { count: 0, data: [] },
      'GET /v2/user/withdrawals?transaction_id=1002&currency=usdt': { count: 0, data: [] },
      'GET /v2/user/withdrawals?currency=usdt&limit=100': {
        data: [
          { id: 1001, transaction_id: 't2', currency: 'usdt', status: false },
          { id: 1000, transaction_id: 't1', currency: 'usdt', status: true },
        ],
      },
    },
    returns: [
      { id: '1000', txid: 't1', status: 'ok' },
      { id: undefined, status: undefined },
    ],
  },
  'a withdrawal needs a network': {
    // The network is demanded before anything is sent, as the empty dialogue shows.
    call: (exchange) => exchange.withdraw('USDT', 10, 'Tabc'),
    dialogue: {},
    throws: new ArgumentsRequired('hollaex withdraw() requires a network parameter'),
  },
  'the text of an error counts before its status': {
    // Status 400 says little, so the words Insufficient balance decide the class.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /v2/user/balance': reply({ status: 400, body: { message: 'Insufficient balance to pay' } }),
    },
    throws: new InsufficientFunds('hollaex {"message":"Insufficient balance to pay"}'),
  },
  'an unknown text leaves it to the status': {
    // No known phrase matches here, and 429 is the standard status for too many requests.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v2/user/balance': reply({ status: 429, body: { message: 'Slow down' } }) },
    throws: new RateLimitExceeded(),
  },
});
