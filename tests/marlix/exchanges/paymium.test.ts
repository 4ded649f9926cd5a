/*
 * Checks the paymium adapter against scripted replies, with much of the weight on what gets
 * signed. The expected signature is worked out here with node:crypto, from the same key and secret
 * that the adapter receives, and so does not depend on the adapter's own code. Cases with an empty
 * dialogue must fail before anything is sent.
 */
import { createHmac } from 'node:crypto';
import { ExchangeError, InvalidAddress, NotSupported, OrderNotFound } from '../../../marlix/base/errors.ts';
import { paymium } from '../../../marlix/exchanges/paymium.ts';
import { now, reply, testAdapter } from '../harness.ts';

const nonce = String(Math.floor(now / 1000));
/**
 * The text is the path below the base address, followed directly by the query or body. The nonce
 * goes in front of it and also into its own header, and both must be the same.
 */
const signed = (text: string) => ({
  'api-key': 'key',
  'api-nonce': nonce,
  'api-signature': createHmac('sha256', 'secret')
    .update(`${nonce}https://paymium.com/api/v1/${text}`)
    .digest('hex'),
});
/**
 * Kept as text because the signature covers the exact characters: another order of fields would
 * change it. The price goes out unrounded.
 */
const orderBody = '{"type":"LimitOrder","currency":"eur","direction":"buy","amount":2,"price":10.126}';
const addresses = {
  'GET /api/v1/user/addresses': [
    { address: '1abc', currency: 'BTC' },
    { address: '0xabc', currency: 'ETH' },
  ],
};

testAdapter(paymium, { apiKey: 'key', secret: 'secret' }, undefined, {
  'the one market needs no request; a balance has fields by currency': {
    // The markets are spread after the awaited balance, once the adapter has loaded them. The
    // total is the sum of both fields: 1.5 + 0.5 = 2.
    call: async (exchange) => ({ balance: await exchange.fetchBalance(), ...exchange.markets }),
    dialogue: { 'GET https://paymium.com/api/v1/user': { balance_btc: '1.5', locked_btc: '0.5' } },
    headers: signed('user'),
    returns: {
      'BTC/EUR': { id: 'eur', spot: true, maker: -0.001 },
      balance: { BTC: { free: 1.5, used: 0.5, total: 2 } },
    },
  },
  'a body is signed behind the whole address': {
    call: (exchange) => exchange.createOrder('BTC/EUR', 'limit', 'buy', 2, 10.126),
    dialogue: { 'POST /api/v1/user/orders': { uuid: 'o1' } },
    body: orderBody,
    headers: signed(`user/orders${orderBody}`),
    returns: { id: 'o1' },
  },
  'a market order leaves out its price': {
    call: (exchange) => exchange.createOrder('BTC/EUR', 'market', 'sell', 2, 10),
    dialogue: { 'POST /api/v1/user/orders': { uuid: 'o1' } },
    body: { type: 'MarketOrder', currency: 'eur', direction: 'sell', amount: 2 },
  },
  'a purchase at the market may name what it spends in place of its amount': {
    // The cost replaces the amount entirely, so the 0 is not sent.
    call: (exchange) => exchange.createOrder('BTC/EUR', 'market', 'buy', 0, undefined, { cost: 50 }),
    dialogue: { 'POST /api/v1/user/orders': { uuid: 'o1' } },
    body: { type: 'MarketOrder', currency: 'eur', direction: 'buy', currency_amount: 50 },
  },
  'a sale may not': {
    call: (exchange) => exchange.createOrder('BTC/EUR', 'market', 'sell', 2, undefined, { cost: 50 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a query is signed without its question mark, and a cancel needs no answer': {
    // The space is signed in its encoded form, as in the address. A 204 has no body, which must
    // not count as a failure.
    call: (exchange) => exchange.cancelOrder('o1', undefined, { reason: 'a b' }),
    dialogue: { 'DELETE /api/v1/user/orders/o1?reason=a%20b': reply({ status: 204 }) },
    headers: signed('user/orders/o1reason=a%20b'),
  },
  'an order that is gone cannot be cancelled': {
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'DELETE /api/v1/user/orders/o1': reply({ status: 404 }) },
    throws: new OrderNotFound(),
  },
  'a trade names its amount after the coin': {
    // The time arrives in seconds, and the cost is worked out as 0.2 * 10.
    call: (exchange) => exchange.fetchTrades('BTC/EUR'),
    dialogue: { 'GET /api/v1/data/eur/trades': [{ traded_btc: '0.2', price: '10', created_at_int: 1 }] },
    returns: [{ amount: 0.2, cost: 2, timestamp: 1000 }],
  },
  'a currency finds its own deposit address': {
    call: (exchange) => exchange.fetchDepositAddress('BTC'),
    dialogue: addresses,
    returns: { currency: 'BTC', address: '1abc' },
  },
  'and never that of another': {
    // Neither entry is in EUR, and falling back on the first would send money to a BTC address.
    call: (exchange) => exchange.fetchDepositAddress('EUR'),
    dialogue: addresses,
    throws: new InvalidAddress(),
  },
  'nor is a new one of another currency returned': {
    // The request does go out; it is the currency in the reply that gets the address refused.
    call: (exchange) => exchange.createDepositAddress('ETH'),
    dialogue: { 'POST /api/v1/user/addresses': { address: '1abc', currency: 'BTC' } },
    body: '{"currency":"ETH"}',
    headers: signed('user/addresses{"currency":"ETH"}'),
    throws: new InvalidAddress(),
  },
  'an address can be looked up itself': {
    // A text that is no known currency is looked up as an address, by its own path.
    call: (exchange) => exchange.fetchDepositAddress('1abc'),
    dialogue: { 'GET /api/v1/user/addresses/1abc': { address: '1abc', currency: 'BTC' } },
    returns: { currency: 'BTC' },
  },
  'a transfer goes to an e-mail address': {
    // JavaScript would print this amount as 1.5e-7, so it has to be sent as a plain decimal
    // string.
    call: (exchange) => exchange.transfer('BTC', 0.00000015, '', 'friend@example.org'),
    dialogue: {
      'POST /api/v1/user/email_transfers': { uuid: 't1', state: 'executed', amount: '0.00000015' },
    },
    body: { currency: 'btc', amount: '0.00000015', email: 'friend@example.org' },
    returns: { id: 't1', currency: 'BTC', status: 'ok' },
  },
  'and nowhere else': {
    call: (exchange) => exchange.transfer('BTC', 1, 'main', 'savings'),
    dialogue: {},
    throws: new ExchangeError('paymium transfer() only allows transfers to an email address'),
  },
  'an error may come with the status 200': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /api/v1/user': { errors: ['Invalid nonce'] } },
    throws: new ExchangeError('paymium {"errors":["Invalid nonce"]}'),
  },
});
