/*
 * Plays scripted bitbns replies to the adapter and compares the requests it sends and the results
 * it returns. Each dialogue includes the market catalogue, because no markets are passed in and
 * they must be loaded before a symbol can be resolved. The cases centre on how a market is named,
 * which differs between endpoints, and on replies whose success has to be read from several
 * fields.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadResponse,
  InsufficientFunds,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { bitbns } from '../../../marlix/exchanges/bitbns.ts';
import { now, testAdapter } from '../harness.ts';

/**
 * The body is embedded as a string, not as an object, and the signature is taken over the base64
 * text, so key order and spacing must match exactly.
 */
const payload = Buffer.from(`{"timeStamp_nonce":"${now}","body":"{}"}`).toString('base64');
/**
 * These count decimal places: 3 for amounts, 1 for prices.
 */
const precision = { amount: 3, price: 1 };
/**
 * The INR market has the bare coin as its id, the USDT market the coin and quote joined.
 */
const catalogue = {
  'GET https://bitbns.com/order/fetchMarkets': [
    { id: 'BTC', base: 'BTC', quote: 'INR', precision },
    { id: 'BTCUSDT', base: 'BTC', quote: 'USDT', precision },
  ],
};

testAdapter(bitbns, { apiKey: 'key', secret: 'secret' }, undefined, {
  'the balance has the currency in its keys, and calls rupees "Money"': {
    // Currencies are found by stripping the key prefixes, and Money is mapped to INR. The totals
    // are sums: 5 + 1 = 6.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...catalogue,
      'POST /api/trade/v1/currentCoinBalance/EVERYTHING': {
        code: 200,
        data: { availableorderMoney: 5, inorderMoney: 1, availableorderBTC: 2, inorderBTC: 0 },
      },
    },
    body: '{}',
    headers: {
      'x-bitbns-apikey': 'key',
      'x-bitbns-payload': payload,
      'x-bitbns-signature': createHmac('sha512', 'secret').update(payload).digest('hex'),
    },
    returns: { INR: { free: 5, used: 1, total: 6 }, BTC: { total: 2 } },
  },
  'a limit order names its market in the body': {
    // The amount is truncated, 0.12349 to 0.123, and prices are rounded: 100.06 to 100.1, and the
    // stop price 99.04 to 99, sent as t_rate.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 0.12349, 100.06, {
        triggerPrice: '',
        stopPrice: 99.04,
      }),
    dialogue: { ...catalogue, 'POST /api/trade/v2/orders': { code: 200, id: 7, status: 1 } },
    body: { side: 'SELL', symbol: 'BTC_USDT', quantity: '0.123', rate: '100.1', t_rate: '99' },
    returns: { id: '7', status: 'open' },
  },
  'and is not sent without its price': {
    // Just the catalogue is scripted, so the check must come before the order is sent.
    call: (exchange) => exchange.createOrder('BTC/INR', 'limit', 'buy', 1),
    dialogue: catalogue,
    throws: new ArgumentsRequired(),
  },
  'a market order names the coin in the path, and its market beside it': {
    // Code 416 in the reply selects InsufficientFunds.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 1),
    dialogue: { ...catalogue, 'POST /api/trade/v1/placeMarketOrderQnty/BTC': { code: 416, data: '' } },
    body: { side: 'BUY', quantity: '1', market: 'USDT' },
    throws: new InsufficientFunds(),
  },
  'and cannot wait for a price': {
    // Refusing is needed, as dropping the trigger would sell at once.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'market', 'sell', 1, undefined, { triggerPrice: 90 }),
    dialogue: catalogue,
    throws: new NotSupported(),
  },
  'a cancel says in its side what kind of order is meant': {
    // The side joins the quote in lower case and the action: usdt + cancelStopLossOrder, the
    // latter chosen by trigger.
    call: (exchange) => exchange.cancelOrder('7', 'BTC/USDT', { trigger: true }),
    dialogue: {
      ...catalogue,
      'POST /api/trade/v2/cancel': { code: 200, status: 1, data: 'Successfully cancelled the order' },
    },
    body: { entry_id: '7', symbol: 'BTC_USDT', side: 'usdtcancelStopLossOrder' },
    returns: { status: 'canceled' },
  },
  'and is not done without the word of success': {
    // A status of 0 must not be reported as canceled, or a live order would be forgotten.
    call: (exchange) => exchange.cancelOrder('7', 'BTC/INR'),
    dialogue: { ...catalogue, 'POST /api/trade/v2/cancel': { status: 0, data: null } },
    throws: new BadResponse(),
  },
  'a filled order is closed, and own trades count the smallest units': {
    // The filled amount sits under the coin's own name, btc. In the trade, crypto is the amount
    // and amount is the cost, both divided by factor: 50,000,000 / 100,000,000 = 0.5 and
    // 500,000,000 / 100,000,000 = 5, which agrees with 0.5 at a rate of 10.
    call: async (exchange) => [
      await exchange.fetchOrder('7', 'BTC/INR'),
      ...(await exchange.fetchMyTrades('BTC/INR')),
    ],
    dialogue: {
      ...catalogue,
      'POST /api/trade/v1/orderStatus/BTC': { data: [{ entry_id: 7, status: 2, type: 1, btc: 0.5 }] },
      'POST /api/trade/v1/listExecutedOrders/BTC': {
        data: [
          {
            id: '1',
            type: 'BTC Sell order executed',
            amount: 500_000_000,
            crypto: 50_000_000,
            factor: 100_000_000,
            rate: 10,
            fee: 1,
          },
        ],
      },
    },
    returns: [
      { status: 'closed', side: 'sell', filled: 0.5 },
      { side: 'sell', amount: 0.5, cost: 5, fee: { currency: 'INR' } },
    ],
  },
});
