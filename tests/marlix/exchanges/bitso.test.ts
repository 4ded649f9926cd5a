/*
 * Checks the bitso adapter against written dialogues. A case makes a call, lists under method and
 * address the answers to its requests, and states the result or the error. The first group is
 * given no markets and reads them from an answer; the second starts with XRP/MXN. Where the
 * dialogue is empty, the refusal has to come before a request is sent.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  ExchangeError,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { bitso } from '../../../marlix/exchanges/bitso/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [{ id: 'xrp_mxn', symbol: 'XRP/MXN', baseId: 'xrp', quoteId: 'mxn' }];
const ok = (payload: unknown) => ({ success: true, payload });
/**
 * The signed text joins nonce, method, path with query, and body without separators. The nonce,
 * which is now with three zeros behind it, must be the same in the header and in the hash.
 */
const signed = (text: string) => ({
  authorization: `Bitso key:${now}000:${createHmac('sha256', 'secret').update(`${now}000${text}`).digest('hex')}`,
});

/**
 * These are percentages, so '0.65' becomes 0.0065, while the rates in a tier are fractions already
 * and '0.004' stays 0.004.
 */
const flat_rate = { taker: '0.65', maker: '0.5' };
/**
 * The order of the keys matters, as the signature covers this exact text. The price 10.126 of the
 * call is rounded to 10.13 here.
 */
const orderBody =
  '{"book":"xrp_mxn","side":"buy","type":"limit","major":"2","price":"10.13","origin_id":"mine","time_in_force":"fillorkill"}';

testAdapter(bitso, credentials, undefined, {
  'the first tier replaces the flat percentages; steps come from the options': {
    // Members of an object literal are evaluated in order, so exchange.markets is read only after
    // the balance has been awaited. XRP/MXN has no tier and keeps its flat rate; without a
    // tick_size its price step is 0.01, while BTC/MXN takes the 10 it is given.
    call: async (exchange) => ({ balance: await exchange.fetchBalance(), ...exchange.markets }),
    dialogue: {
      'GET https://bitso.com/api/v3/available_books': ok([
        { book: 'xrp_mxn', minimum_value: '10', fees: { flat_rate, structure: [] } },
        {
          book: 'btc_mxn',
          tick_size: '10',
          fees: { flat_rate, structure: [{ volume: '5', taker: '0.004', maker: '0.003' }] },
        },
      ]),
      'GET /api/v3/balance': ok({ balances: [{ currency: 'btc', available: '2', locked: '1', total: '3' }] }),
    },
    returns: {
      'XRP/MXN': {
        taker: 0.0065,
        precision: { amount: 0.000001, price: 0.01 },
        limits: { cost: { min: 10 } },
      },
      'BTC/MXN': { maker: 0.003, tiers: { taker: [[5, 0.004]] }, precision: { amount: 1e-8, price: 10 } },
      balance: { BTC: { free: 2, used: 1, total: 3 } },
    },
  },
});

testAdapter(bitso, credentials, markets, {
  'the body of an order is signed': {
    call: (exchange) =>
      exchange.createOrder('XRP/MXN', 'limit', 'buy', 2, 10.126, {
        time_in_force: 'fillorkill',
        clientOrderId: 'mine',
      }),
    dialogue: { 'POST /api/v3/orders': ok({ oid: 'o1' }) },
    body: orderBody,
    headers: signed(`POST/api/v3/orders${orderBody}`),
    returns: { id: 'o1' },
  },
  'an own type must not lose its price': {
    call: (exchange) => exchange.createOrder('XRP/MXN', 'stop', 'buy', 2, 10),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a query is signed; own trades tell their role, and their amounts lose the sign': {
    // The query belongs to the signed text. The side equals maker_side, which makes this account
    // the maker; '-2' becomes 2 and the fee '-0.1' becomes 0.1.
    call: (exchange) => exchange.fetchMyTrades('XRP/MXN', undefined, undefined, { marker: '123' }),
    dialogue: {
      'GET /api/v3/user_trades?book=xrp_mxn&limit=25&marker=123': ok([
        {
          book: 'xrp_mxn',
          side: 'sell',
          maker_side: 'sell',
          major: '-2',
          minor: '20',
          fees_amount: '-0.1',
          fees_currency: 'mxn',
        },
      ]),
    },
    headers: signed('GET/api/v3/user_trades?book=xrp_mxn&limit=25&marker=123'),
    returns: [
      { side: 'sell', takerOrMaker: 'maker', amount: 2, cost: 20, fee: { cost: 0.1, currency: 'MXN' } },
    ],
  },
  'a history cannot start at a time alone': {
    // Refusing keeps the caller from taking a list that ignored the start time for one that began
    // there.
    call: (exchange) => exchange.fetchOpenOrders('XRP/MXN', 1),
    dialogue: {},
    throws: new ExchangeError(),
  },
  'a limit of candles reaches back from now': {
    // Ten candles of 3600 seconds are 36,000,000 ms, which is how far start lies before now. The
    // bucket counts in seconds, but start and end in milliseconds.
    call: (exchange) => exchange.fetchOHLCV('XRP/MXN', '1h', undefined, 10),
    dialogue: {
      [`GET /api/v3/ohlc?book=xrp_mxn&time_bucket=3600&start=${now - 36_000_000}&end=${now}`]: ok([
        {
          bucket_start_time: 1000,
          first_rate: '1',
          max_rate: '4',
          min_rate: '0.5',
          last_rate: '2',
          volume: '7',
        },
      ]),
    },
    returns: [[1000, 1, 4, 0.5, 2, 7]],
  },
  'a window of candles ends at its limit before a later end, and begins before an end alone': {
    // From 60,000 two candles of 60,000 ms reach 180,000, well before the given end. With an end
    // alone, start lies 18,000,000 ms earlier, which is 300 candles.
    call: async (exchange) => [
      ...(await exchange.fetchOHLCV('XRP/MXN', '1m', 60_000, 2, { until: 86_400_000 })),
      ...(await exchange.fetchOHLCV('XRP/MXN', '1m', undefined, undefined, { until: 86_400_000 })),
    ],
    dialogue: {
      'GET /api/v3/ohlc?book=xrp_mxn&time_bucket=60&start=60000&end=180000': ok([]),
      'GET /api/v3/ohlc?book=xrp_mxn&time_bucket=60&start=68400000&end=86400000': ok([]),
    },
    returns: [],
  },
  'a cancelled order says so': {
    call: (exchange) => exchange.fetchOrder('a'),
    dialogue: { 'GET /api/v3/orders/a': ok([{ oid: 'a', status: 'cancelled' }]) },
    returns: { id: 'a', status: 'canceled' },
  },
  "an order is found by the caller's own id": {
    // With a clientOrderId the lookup moves from the path to the query origin_ids, and the order's
    // id is taken from the answer.
    call: (exchange) => exchange.fetchOrder('', 'XRP/MXN', { clientOrderId: 'mine' }),
    dialogue: { 'GET /api/v3/orders?origin_ids=mine': ok([{ oid: 'a', origin_id: 'mine' }]) },
    returns: { id: 'a', clientOrderId: 'mine' },
  },
  'a stop is not replaced by a plain order': {
    // The order is read first, and its type says only limit, so the stop field is what gives it
    // away. No cancel is in the dialogue: the old order must survive the refusal.
    call: (exchange) => exchange.editOrder('a', 'XRP/MXN', 'limit', 'sell', 1, 9),
    dialogue: { 'GET /api/v3/orders/a': ok([{ oid: 'a', type: 'limit', status: 'queued', stop: '10' }]) },
    throws: new InvalidOrder(),
  },
  'cancels answer with bare ids': {
    // The answer holds strings instead of records, so the symbol can only come from the argument.
    call: (exchange) => exchange.cancelOrders(['a', 'b'], 'XRP/MXN'),
    dialogue: { 'DELETE /api/v3/orders?oids=a%2Cb': ok(['a', 'b']) },
    returns: [{ id: 'a', symbol: 'XRP/MXN' }, { id: 'b' }],
  },
  'the id "all" must not cancel everything': {
    // An id becomes the last part of the path, so this one would address /orders/all instead of a
    // single order.
    call: (exchange) => exchange.cancelOrder('all'),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a cancel that names no order has found none': {
    // The answer reports success, yet its empty list means that nothing was cancelled; without the
    // error a caller would think the order gone.
    call: (exchange) => exchange.cancelOrder('a'),
    dialogue: { 'DELETE /api/v3/orders/a': ok([]) },
    throws: new OrderNotFound('bitso: The order a not found.'),
  },
  'a withdrawal takes the endpoint of its coin, and may be answered with one record': {
    // XRP leads to ripple_withdrawal, and the payload is an object where other answers hold a
    // list.
    call: (exchange) => exchange.withdraw('XRP', 5, 'rabc', '77'),
    dialogue: {
      'POST /api/v3/ripple_withdrawal': ok({
        wid: 'w1',
        status: 'in_progress',
        details: { withdrawal_address: 'rabc' },
      }),
    },
    body: { amount: 5, address: 'rabc', destination_tag: '77' },
    returns: { id: 'w1', type: 'withdrawal', currency: 'XRP', status: 'pending', addressTo: 'rabc' },
  },
  'a deposit arrives at its receiving address': {
    // The coin may stand under asset instead of currency, and the network trx gets its unified
    // name TRC20.
    call: (exchange) => exchange.fetchDeposit('f1'),
    dialogue: {
      'GET /api/v3/fundings/f1': ok([
        { fid: 'f1', asset: 'usdt', network: 'trx', details: { receiving_address: 'Tabc' } },
      ]),
    },
    returns: { type: 'deposit', currency: 'USDT', network: 'TRC20', address: 'Tabc', addressTo: 'Tabc' },
  },
  'a deposit address holds its tag': {
    // Address and tag come in one string, which is split at '?dt='.
    call: (exchange) => exchange.fetchDepositAddress('XRP'),
    dialogue: {
      'GET /api/v3/funding_destination?fund_currency=xrp': ok({ account_identifier: 'rabc?dt=77' }),
    },
    returns: { address: 'rabc', tag: '77' },
  },
  'its network cannot be chosen': {
    // The request carries nothing but the currency, so a network that was accepted would be
    // ignored silently.
    call: (exchange) => exchange.fetchDepositAddress('XRP', { network: 'BEP20' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'fees of deposits and withdrawals are joined by currency': {
    // Deposit fees are a list and withdrawal fees a map. BTC appears only in the map, so its
    // deposit fee stays undefined.
    call: async (exchange) => [
      await exchange.fetchDepositWithdrawFees(),
      await exchange.fetchTransactionFees(['BTC']),
    ],
    dialogue: {
      'GET /api/v3/fees': ok({
        deposit_fees: [{ currency: 'xrp', fee: '1', is_fixed: true }],
        withdrawal_fees: { xrp: '2', btc: '3' },
      }),
    },
    returns: [
      {
        XRP: { deposit: { fee: 1, percentage: false }, withdraw: { fee: 2 } },
        BTC: { withdraw: { fee: 3 } },
      },
      { BTC: { deposit: undefined, withdraw: 3 } },
    ],
  },
  'a deposit in one currency may stand behind those in others': {
    // The request asks for 100 although the limit is 1. Asked for one, the exchange could answer
    // with the MXN deposit alone, and the filter would leave nothing.
    call: (exchange) => exchange.fetchDeposits('XRP', undefined, 1),
    dialogue: {
      'GET /api/v3/fundings?limit=100': ok([
        { fid: 'f2', currency: 'mxn' },
        { fid: 'f1', currency: 'xrp' },
      ]),
    },
    returns: [{ id: 'f1' }],
  },
  'a trade moves two balances; a fee leaves the account, whatever its sign': {
    // One entry gives a row for each balance it changes, so an id may occur twice. The fee of
    // '0.1' is positive and still goes out.
    call: (exchange) => exchange.fetchLedger(),
    dialogue: {
      'GET /api/v3/ledger': ok([
        {
          eid: 'e1',
          operation: 'trade',
          balance_updates: [
            { currency: 'xrp', amount: '-2' },
            { currency: 'mxn', amount: '20' },
          ],
        },
        { eid: 'e2', operation: 'fee', balance_updates: [{ currency: 'mxn', amount: '0.1' }] },
      ]),
    },
    returns: [
      { id: 'e1', currency: 'XRP', direction: 'out', amount: 2 },
      { id: 'e1', currency: 'MXN', direction: 'in', amount: 20 },
      { id: 'e2', currency: 'MXN', direction: 'out', amount: 0.1 },
    ],
  },
  'a fee in the ledger': {
    // The XRP entry is dropped after the answer, which is why 100 are asked for here too. The
    // trade number 7 becomes the text '7'.
    call: (exchange) => exchange.fetchLedger('MXN', undefined, 1),
    dialogue: {
      'GET /api/v3/ledger?limit=100': ok([
        {
          eid: 'e1',
          operation: 'fee',
          details: { tid: 7 },
          balance_updates: [{ currency: 'mxn', amount: '-0.5' }],
        },
        { eid: 'e2', operation: 'trade', balance_updates: [{ currency: 'xrp', amount: '1' }] },
      ]),
    },
    returns: [{ direction: 'out', referenceId: '7', fee: { cost: 0.5, currency: 'MXN' } }],
  },
  'an error is known by its code': {
    // The code is compared as text with its leading zero, and the message keeps the whole body.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /api/v3/balance': reply({ status: 400, body: { success: false, error: { code: '0201' } } }),
    },
    throws: new AuthenticationError('bitso {"success":false,"error":{"code":"0201"}}'),
  },
});
