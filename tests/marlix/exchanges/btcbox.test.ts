/*
 * Runs the btcbox adapter against scripted HTTP replies and checks what it sends, returns and
 * throws. The routes in `dialogue` answer the requests that `call` causes. The first run starts
 * without markets, so the adapter has to build them from replies; the second is given two, so
 * symbols resolve at once. Expected signatures are computed here from the same secret and the
 * harness's fixed `now`.
 */
import { createHash, createHmac } from 'node:crypto';
import {
  BadResponse,
  DDoSProtection,
  ExchangeError,
  InsufficientFunds,
} from '../../../marlix/base/errors.ts';
import { btcbox } from '../../../marlix/exchanges/btcbox.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'btc', symbol: 'BTC/JPY', baseId: 'btc', quoteId: 'jpy' },
  { id: 'eth', symbol: 'ETH/JPY', baseId: 'eth', quoteId: 'jpy' },
];
const tickers = { BTC_JPY: { last: 100 }, ETH_JPY: { last: 5 } };

/**
 * The HMAC key is the hex text of the MD5 digest, not the secret itself or the raw digest bytes.
 * The form is signed exactly as it is sent, so moving a field changes the signature.
 */
function signed(form: string) {
  const key = createHash('md5').update('secret').digest('hex');
  return `${form}&signature=${createHmac('sha256', key).update(form).digest('hex')}`;
}

testAdapter(btcbox, credentials, undefined, {
  'markets are the pairs of the tickers, with the terms of the website': {
    // BTC_JPY has a ticker but no entry in coinInfo, so it comes out inactive with a taker rate of
    // 0.0005. ETH has an entry, and its `pricedecimal` of 3 becomes a price step of 0.001.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET /api/v1/tickers': tickers,
      'GET /ajax/coin/coinInfo': { data: { eth: { trade: { enable: 1, pricedecimal: 3 } } } },
    },
    returns: {
      'ETH/JPY': { id: 'eth', active: true, taker: 0.001, precision: { price: 0.001 } },
      'BTC/JPY': { id: 'btc', active: false, taker: 0.0005 },
    },
  },
  'they load without the website too': {
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET /api/v1/tickers': tickers,
      'GET /ajax/coin/coinInfo': inTurn('<html>', '<html>', '<html>'),
    },
    returns: { 'ETH/JPY': { active: false } },
  },
});

testAdapter(btcbox, credentials, markets, {
  'a ticker finds its market by base and quote': {
    call: async (exchange) => Object.values(await exchange.fetchTickers(['ETH/JPY'])),
    dialogue: { 'GET /api/v1/tickers': tickers },
    returns: [{ symbol: 'ETH/JPY', last: 5 }],
  },
  'requests are signed with the digest of the secret, and their nonce grows': {
    // The nonce has to differ even when both requests fall on the same millisecond: the first
    // sends `now`, the second `now + 1`. The amount must be written out as 0.0000001, since
    // JavaScript would print 1e-7.
    call: async (exchange) => [
      await exchange.fetchBalance(),
      await exchange.createOrder('ETH/JPY', 'limit', 'sell', 1e-7, 5),
    ],
    dialogue: {
      'POST /api/v1/balance': reply({
        expects: { body: signed(`key=key&nonce=${now}`) },
        body: { eth_balance: 2, eth_lock: 1 },
      }),
      'POST /api/v1/trade_add': { result: true, id: '7' },
    },
    body: signed(`key=key&nonce=${now + 1}&amount=0.0000001&price=5&type=sell&coin=eth`),
    returns: [{ ETH: { free: 2, used: 1, total: 3 } }, { id: '7', symbol: 'ETH/JPY' }],
  },
  'an order tells the time of Japan, and is closed when nothing is left': {
    // Japan is nine hours ahead of UTC, so 03:04:05 on the 2nd is 18:04:05 on the 1st. Filled is 2
    // - 0 = 2. Without a symbol the request falls back to coin=btc.
    call: (exchange) => exchange.fetchOrder('7'),
    dialogue: {
      'POST /api/v1/trade_view': {
        id: 7,
        datetime: '2025-01-02 03:04:05',
        amount_original: 2,
        amount_outstanding: 0,
      },
    },
    body: /&id=7&coin=btc&/,
    returns: { datetime: '2025-01-01T18:04:05.000Z', status: 'closed', filled: 2 },
  },
  'a refusal raises the class of its code': {
    call: (exchange) => exchange.createOrder('ETH/JPY', 'limit', 'buy', 1, 5),
    dialogue: { 'POST /api/v1/trade_add': { result: false, code: 200 } },
    throws: new InsufficientFunds('btcbox {"result":false,"code":200}'),
  },
  'so does one under a status that tells nothing by itself': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /api/v1/balance': reply({ status: 402, body: { result: false, code: 402 } }) },
    throws: new DDoSProtection(),
  },
  'plain text is a failure': {
    call: (exchange) => exchange.fetchOpenOrders('ETH/JPY'),
    dialogue: { 'POST /api/v1/trade_list': ' busy\n' },
    throws: new ExchangeError('btcbox busy'),
  },
  'an order that is answered with nothing may have been placed': {
    // The reply is blank once trimmed, so it neither confirms nor refuses the order; BadResponse
    // keeps this apart from the plain refusal above.
    call: (exchange) => exchange.createOrder('ETH/JPY', 'limit', 'buy', 1, 5),
    dialogue: { 'POST /api/v1/trade_add': '\n' },
    throws: new BadResponse(),
  },
});
