/*
 * Runs the coinspot adapter against scripted answers and checks what it sends, returns and throws.
 * A case makes its calls in call, while dialogue maps a request to the answer it gets. The clock
 * of the harness stands still, so nonces and signatures are known in advance.
 */
import { createHmac } from 'node:crypto';
import { ArgumentsRequired, BadResponse, ExchangeError, NotSupported } from '../../../marlix/base/errors.ts';
import { coinspot } from '../../../marlix/exchanges/coinspot.ts';
import { now, testAdapter } from '../harness.ts';

/**
 * The nonce counts seconds, while now is in milliseconds.
 */
const second = Math.floor(now / 1000);
/**
 * The signature covers this exact text, so the order of the keys and the digits of the numbers
 * matter.
 */
const orderBody = `{"nonce":${second},"cointype":"btc","amount":0.123456789,"rate":100.126}`;

testAdapter(coinspot, { apiKey: 'key', secret: 'secret' }, undefined, {
  'markets are fixed; a price serves all AUD markets of its coin': {
    // The eos price fills both EOS/AUD and A/AUD. The price of new belongs to none of the 17
    // markets and is dropped.
    call: async (exchange) => [Object.keys(await exchange.fetchTickers()), exchange.symbols?.length],
    dialogue: {
      'GET https://www.coinspot.com.au/pubapi/latest': {
        prices: { btc: { last: '9' }, eos: { last: '1' }, new: { last: '2' } },
      },
    },
    returns: [['BTC/AUD', 'EOS/AUD', 'A/AUD'], 17],
  },
  'the second version stands before the path; public requests have no query': {
    // cointype moves into the path; other has no place there and is left out.
    call: (exchange) => exchange.v2PublicGetLatestCointype({ cointype: 'btc', other: 1 }),
    dialogue: { 'GET /pubapi/v2/latest/btc': {} },
  },
  'an order goes out unrounded, and its body is signed': {
    call: (exchange) => exchange.createOrder('BTC/AUD', 'limit', 'sell', 0.123456789, 100.126),
    dialogue: { 'POST /api/my/sell': { status: 'ok', id: 'o1' } },
    body: orderBody,
    headers: { key: 'key', sign: createHmac('sha512', 'secret').update(orderBody).digest('hex') },
    returns: { id: 'o1' },
  },
  'an order against USDT would be one against AUD': {
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'sell', 1, 100),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the side chooses the endpoint of a cancel; nonces grow within a second': {
    // Both calls fall into one second, so the second nonce has to be second + 1 to stay unique.
    call: async (exchange) => {
      await exchange.cancelOrder('o1', undefined, { side: 'buy' });
      await exchange.cancelOrder('o2', undefined, { side: 'sell' });
    },
    dialogue: { 'POST /api/my/buy/cancel': { status: 'ok' }, 'POST /api/my/sell/cancel': { status: 'ok' } },
    body: { nonce: second + 1, id: 'o2' },
  },
  'it is required': {
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: {},
    throws: new ArgumentsRequired('coinspot cancelOrder() requires a side parameter, "buy" or "sell"'),
  },
  'a balance by coin': {
    // The coin code drk comes out as DASH.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /api/my/balances': { balance: { btc: 3, drk: 1 } } },
    returns: { total: { BTC: 3, DASH: 1 } },
  },
  'that of a read-only key is a list': {
    settings: { options: { fetchBalance: 'private_post_ro_my_balances' } },
    // The option names the endpoint method, whose answer is a list of objects with one coin each.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'POST /api/ro/my/balances': { balances: [{ BTC: { balance: 3 } }, { AUD: { balance: 1 } }] },
    },
    returns: { total: { BTC: 3, AUD: 1 } },
  },
  'an answer with neither is no empty balance': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /api/my/balances': { status: 'ok' } },
    throws: new BadResponse(),
  },
  'an own trade tells its total, and its fee in two parts': {
    // The purchase in ETH/AUD is filtered out. The price is derived as 100 / 4 = 25, and the fee
    // is 0.9 + 0.09 = 0.99.
    call: (exchange) => exchange.fetchMyTrades('BTC/AUD', now),
    dialogue: {
      'POST /api/ro/my/transactions': {
        buyorders: [{ market: 'ETH/AUD', created: '2025-01-03T00:00:00Z' }],
        sellorders: [
          {
            market: 'BTC/AUD',
            created: '2025-01-03T00:00:00Z',
            total: 100,
            amount: 4,
            audfeeExGst: 0.9,
            audGst: 0.09,
          },
        ],
      },
    },
    body: { nonce: second, startdate: '2025-01-02' },
    returns: [{ side: 'sell', price: 25, cost: 100, fee: { cost: 0.99, currency: 'AUD' } }],
  },
  'an error is told by the status field': {
    // The error lies in the body alone, and the message quotes that body whole.
    call: (exchange) => exchange.fetchOrderBook('BTC/AUD'),
    dialogue: { 'POST /api/orders': { status: 'error', message: 'No' } },
    throws: new ExchangeError('coinspot {"status":"error","message":"No"}'),
  },
});
