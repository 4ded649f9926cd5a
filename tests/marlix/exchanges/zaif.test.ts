/*
 * Runs the zaif adapter through scripted conversations: each case names a call, the answers to its
 * requests, and the result or error expected. The first group passes no markets, so the adapter
 * has to fetch them before the balance; the second hands them over, and its dialogues hold just
 * the request under test. Expected bodies contain a literal nonce, so they depend on its exact
 * digits.
 */
import { createHmac } from 'node:crypto';
import { BadRequest, ExchangeError } from '../../../marlix/base/errors.ts';
import { zaif } from '../../../marlix/exchanges/zaif.ts';
import { testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [{ id: 'btc_jpy', symbol: 'BTC/JPY', baseId: 'btc' }];
const ok = (result: unknown) => ({ success: 1, return: result });

const nonce = '1735787045.67799997';
/**
 * Used both as the expected body and as the text under the HMAC, so a changed field order or nonce
 * format breaks both checks.
 */
const balanceForm = `method=get_info&nonce=${nonce}`;

testAdapter(zaif, credentials, undefined, {
  'a balance loads the markets, and no parameter turns it into another call': {
    // The caller's method must lose to get_info, or reading a balance could withdraw. For BTC,
    // used is 7 - 5 = 2; JPY has no deposit entry, so its total falls back to the free 1.
    call: async (exchange) => [await exchange.fetchBalance({ method: 'withdraw' }), exchange.markets],
    dialogue: {
      'GET /api/1/currency_pairs/all': [
        {
          currency_pair: 'btc_jpy',
          name: 'BTC/JPY',
          item_unit_step: 0.0001,
          aux_unit_step: 5,
          aux_unit_point: 0,
        },
      ],
      'POST /tapi': ok({ funds: { btc: 5, jpy: 1 }, deposit: { btc: 7 } }),
    },
    body: balanceForm,
    headers: { key: 'key', sign: createHmac('sha512', 'secret').update(balanceForm).digest('hex') },
    returns: [
      { BTC: { free: 5, used: 2, total: 7 }, JPY: { free: 1, total: 1 } },
      { 'BTC/JPY': { id: 'btc_jpy', precision: { amount: 0.0001, price: 5 } } },
    ],
  },
});

testAdapter(zaif, credentials, markets, {
  'the nonce grows within a millisecond': {
    // The left call runs first. Both are compared as numbers, so the step between them must
    // survive the rounding of a double.
    call: (exchange) => Number(exchange.customNonce()) < Number(exchange.customNonce()),
    dialogue: {},
    returns: true,
  },
  'a tiny amount goes out without an exponent': {
    // String(1e-7) would give "1e-7", so the amount needs plain decimal formatting before it
    // enters the form.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'limit', 'sell', 1e-7, 100),
    dialogue: { 'POST /tapi': ok({ order_id: 7 }) },
    body: `method=trade&nonce=${nonce}&currency_pair=btc_jpy&action=ask&amount=0.0000001&price=100`,
    returns: { id: '7', symbol: 'BTC/JPY' },
  },
  'a cancelled order is canceled, and has no side that was not told': {
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'POST /tapi': ok({ order_id: 7 }) },
    returns: { id: '7', status: 'canceled', side: undefined },
  },
  'past orders are closed': {
    // Ids come from the keys of the answer. your_action outranks action, so 8 is a sell, while
    // "both" leaves 9 without a side. Seconds become milliseconds, and the two records without a
    // time sort ahead of 7.
    call: (exchange) => exchange.fetchClosedOrders(),
    dialogue: {
      'POST /tapi': ok({
        7: { currency_pair: 'btc_jpy', action: 'bid', amount: 2, price: 100, timestamp: 1700000000 },
        8: { currency_pair: 'btc_jpy', action: 'bid', your_action: 'ask', amount: 1, price: 100 },
        9: { currency_pair: 'btc_jpy', action: 'bid', your_action: 'both', amount: 1, price: 100 },
      }),
    },
    returns: [
      { id: '8', side: 'sell' },
      { id: '9', side: undefined },
      { id: '7', symbol: 'BTC/JPY', side: 'buy', status: 'closed', filled: 2, timestamp: 1700000000000 },
    ],
  },
  'a page that the caller turns to has a length of its own, and comes whole': {
    // Although the limit is 1, both records return: with from given, the result is not cut to the
    // limit.
    call: (exchange) => exchange.fetchClosedOrders(undefined, undefined, 1, { from: 1000 }),
    dialogue: {
      'POST /tapi': ok({
        7: { currency_pair: 'btc_jpy', action: 'bid', amount: 2, price: 100, timestamp: 1700000000 },
        8: { currency_pair: 'btc_jpy', action: 'ask', amount: 1, price: 100, timestamp: 1700000001 },
      }),
    },
    returns: [{ id: '7' }, { id: '8' }],
  },
  'one empty record is no trade': {
    call: (exchange) => exchange.fetchTrades('BTC/JPY', undefined, 5),
    dialogue: { 'GET /api/1/trades/btc_jpy': [{}] },
    returns: [],
  },
  'a withdrawal sends its tag as the message': {
    call: (exchange) => exchange.withdraw('BTC', 1, 'address', 'memo'),
    dialogue: { 'POST /tapi': ok({ id: 3, fee: 0.001 }) },
    body: { method: 'withdraw', nonce, currency: 'btc', amount: '1', address: 'address', message: 'memo' },
    returns: { id: '3', fee: { cost: 0.001, currency: 'BTC' } },
  },
  'yen cannot be withdrawn': {
    // The empty dialogue shows that the refusal comes before a request is sent.
    call: (exchange) => exchange.withdraw('JPY', 1, 'address'),
    dialogue: {},
    throws: new ExchangeError('zaif withdraw() does not allow JPY withdrawals'),
  },
  'a success of 0 is none': {
    // There is no error text here, so the message falls back to the raw body after the exchange's
    // id.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /tapi': { success: 0 } },
    throws: new ExchangeError('zaif {"success":0}'),
  },
  'an error raises the class of its text': {
    call: (exchange) => exchange.fetchTicker('BTC/JPY'),
    dialogue: { 'GET /api/1/ticker/btc_jpy': { error: 'unsupported currency_pair' } },
    throws: new BadRequest(),
  },
});
