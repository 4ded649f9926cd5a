/*
 * Runs the coincheck adapter through `testAdapter` as a table of named cases. A case pairs a call
 * with a dialogue, which maps method and address to the answer, and with the value or error that
 * should come out. Where a case also gives headers or a body, it pins what has to be sent.
 * Signatures are computed again here from the harness clock `now` and the same secret, so an
 * expected header depends on how many nonces were used before it. An empty dialogue means that the
 * call has to finish without any request.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadSymbol,
  InvalidOrder,
} from '../../../marlix/base/errors.ts';
import { coincheck } from '../../../marlix/exchanges/coincheck.ts';
import { inTurn, now, testAdapter } from '../harness.ts';

/**
 * Signs nonce, full address and body as one string without separators. `rest` is the path with its
 * query or, for a post, the path with the form body directly behind it, as in
 * `exchange/ordersmarket_buy_amount=5000...`.
 */
const signatureOf = (nonce: number, rest: string) =>
  createHmac('sha256', 'secret').update(`${nonce}https://coincheck.com/api/${rest}`).digest('hex');

testAdapter(coincheck, { apiKey: 'key', secret: 'secret' }, undefined, {
  'the markets need no request': {
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {},
    returns: { 'BTC/JPY': { id: 'btc_jpy', baseId: 'btc', spot: true }, 'ETC/BTC': { id: 'etc_btc' } },
  },
  'the balance holds every currency, and nonces grow while the clock stands': {
    // The first balance uses `now` as its nonce, so the second must use `now + 1` although the
    // clock has not moved. For XRP, 7 free and 3 reserved make a total of 10.
    call: async (exchange) => (await exchange.fetchBalance()) && exchange.fetchBalance(),
    dialogue: { 'GET /api/accounts/balance': { success: true, jpy: '9', xrp: '7', xrp_reserved: '3' } },
    headers: {
      'access-key': 'key',
      'access-nonce': `${now + 1}`,
      'access-signature': signatureOf(now + 1, 'accounts/balance'),
    },
    returns: { JPY: { free: 9 }, XRP: { free: 7, used: 3, total: 10 } },
  },
  'the query is signed as part of the address; own trades of other markets are left out': {
    // The answer mixes pairs, so the adapter has to filter by symbol itself and drops trade 2. The
    // sign of `funds.btc` goes, giving an amount of 2, and the cost is 100 * 2 = 200, not the 199
    // found in `funds.jpy`.
    call: (exchange) => exchange.fetchMyTrades('BTC/JPY', undefined, 5, { ending_before: 9 }),
    dialogue: {
      'GET /api/exchange/orders/transactions_pagination?ending_before=9&limit=5': {
        data: [
          {
            id: 1,
            pair: 'btc_jpy',
            liquidity: 'M',
            side: 'sell',
            rate: '100',
            funds: { btc: '-2', jpy: '199' },
          },
          { id: 2, pair: 'xrp_jpy', liquidity: 'T' },
        ],
      },
    },
    headers: {
      'access-signature': signatureOf(now, 'exchange/orders/transactions_pagination?ending_before=9&limit=5'),
    },
    returns: [{ id: '1', takerOrMaker: 'maker', amount: 2, cost: 200 }],
  },
  'an open order tells what is left, and not of how much': {
    // `pending_amount` is only the rest of the order. Passing it off as `amount` would understate
    // an order that is partly filled, so `amount` and `filled` stay undefined.
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      'GET /api/exchange/orders/opens': { orders: [{ id: 7, pair: 'btc_jpy', pending_amount: '0.5' }] },
    },
    returns: [{ id: '7', remaining: 0.5, amount: undefined, filled: undefined }],
  },
  'an order tells what was filled, and its trigger; an expired one is not open': {
    // `market_buy` splits into type and side. The cost is the 300 that was spent, not the 900 that
    // was ordered, and the average is 300 / 3 = 100. The fill of 3 does not keep the status from
    // being `expired`.
    call: (exchange) => exchange.fetchOrder('7'),
    dialogue: {
      'GET /api/exchange/orders/7': {
        success: true,
        id: 7,
        pair: 'btc_jpy',
        status: 'PARTIALLY_FILLED_EXPIRED',
        order_type: 'market_buy',
        rate: null,
        stop_loss_rate: '105.0',
        amount: null,
        market_buy_amount: '900.0',
        executed_amount: '3',
        executed_market_buy_amount: '300.0',
        created_at: '2015-01-10T05:55:38.000Z',
      },
    },
    returns: {
      symbol: 'BTC/JPY',
      status: 'expired',
      type: 'market',
      side: 'buy',
      triggerPrice: 105,
      filled: 3,
      cost: 300,
      average: 100,
    },
  },
  'an edit does not buy again what was filled before the cancel came': {
    // An edit looks the order up, cancels it and looks it up again. The second answer reports 0.5
    // of 0.5 filled, so a new order would double the purchase; the dialogue therefore has no post.
    call: (exchange) => exchange.editOrder('7', 'BTC/JPY', 'limit', 'buy', 0.5, 101),
    dialogue: {
      'GET /api/exchange/orders/7': inTurn(
        { id: 7, pair: 'btc_jpy', status: 'NEW', amount: '0.5', executed_amount: '0' },
        { id: 7, pair: 'btc_jpy', status: 'FILLED', amount: '0.5', executed_amount: '0.5' },
      ),
      'DELETE /api/exchange/orders/7': { success: true, id: 7 },
    },
    throws: new InvalidOrder('coincheck editOrder() places no new order: 7 was filled already'),
  },
  'nor does it make a plain order of a stop': {
    // The refusal has to come after the first lookup. No delete is in the dialogue, because
    // cancelling first would leave the caller without the stop.
    call: (exchange) => exchange.editOrder('7', 'BTC/JPY', 'limit', 'sell', 0.5, 99),
    dialogue: {
      'GET /api/exchange/orders/7': { id: 7, status: 'WAITING_FOR_TRIGGER', stop_loss_rate: '105' },
    },
    throws: new InvalidOrder(),
  },
  'a post-only order stays so when it is changed': {
    // The call does not mention post-only. The flag is carried over from the order that was looked
    // up, since the replacement could otherwise take liquidity.
    call: (exchange) => exchange.editOrder('7', 'BTC/JPY', 'limit', 'sell', 0.5, 99),
    dialogue: {
      'GET /api/exchange/orders/7': inTurn(
        { id: 7, status: 'NEW', time_in_force: 'post_only' },
        { id: 7, status: 'CANCELED' },
      ),
      'DELETE /api/exchange/orders/7': { success: true, id: 7 },
      'POST /api/exchange/orders': { success: true, id: 8, time_in_force: 'post_only' },
    },
    body: { amount: '0.5', order_type: 'sell', pair: 'btc_jpy', rate: '99', time_in_force: 'post_only' },
    returns: { id: '8', postOnly: true },
  },
  'a market buy sends its cost and no amount, as a signed form': {
    // The amount of 1 does not reach the body; `cost` becomes `market_buy_amount`.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'market', 'buy', 1, undefined, { cost: 5000 }),
    dialogue: { 'POST /api/exchange/orders': { success: true, id: 7 } },
    body: 'market_buy_amount=5000&order_type=market_buy&pair=btc_jpy',
    headers: {
      'access-signature': signatureOf(
        now,
        'exchange/ordersmarket_buy_amount=5000&order_type=market_buy&pair=btc_jpy',
      ),
    },
    returns: { id: '7' },
  },
  'without a cost it is refused': {
    // A price of 100 is given, yet no cost of 1 * 100 is derived from it.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'market', 'buy', 1, 100),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'deposits, whose number nobody can ask for, are not cut off at an unusual one': {
    // The address carries neither limit nor page, so 60 records in one answer must not be taken
    // for a page that was cut short.
    call: async (exchange) =>
      (await exchange.fetchDeposits('BTC', now - 1000, undefined, { paginate: true })).length,
    dialogue: {
      'GET /api/deposit_money?currency=btc': {
        deposits: Array.from({ length: 60 }, (_, id) => ({
          id,
          currency: 'BTC',
          created_at: new Date(now - id).toISOString(),
        })),
      },
    },
    returns: 60,
  },
  'coins that were sent come as a whole list, which has no pages': {
    // The answer runs from the newest, id 60, to the oldest, id 1, and the result is turned round,
    // so the last entry is id 60. In the second call `until` admits ages of 10 and more, the bound
    // included: age 10 is id 50 and age 11 is id 49, the two newest that remain.
    call: async (exchange) => [
      ...(await exchange.fetchWithdrawals('BTC', now - 1000, undefined, { paginate: true })).slice(-1),
      await exchange.fetchWithdrawals('BTC', undefined, 2, { until: now - 10 }),
    ],
    dialogue: {
      'GET /api/send_money?currency=btc': {
        sends: Array.from({ length: 60 }, (_, age) => ({
          id: 60 - age,
          amount: '0.05',
          currency: 'BTC',
          fee: '0.0',
          created_at: new Date(now - age).toISOString(),
        })),
      },
    },
    returns: [{ id: '60', type: 'withdrawal', amount: 0.05 }, [{ id: '49' }, { id: '50' }]],
  },
  'there is one ticker only': {
    call: (exchange) => exchange.fetchTicker('ETC/JPY'),
    dialogue: {},
    throws: new BadSymbol('coincheck fetchTicker() supports BTC/JPY only'),
  },
  'a refusal is matched by its error': {
    // The error class follows from the `error` text, while the message keeps the whole answer.
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'DELETE /api/exchange/orders/7': { success: false, error: 'disabled API Key' } },
    throws: new AuthenticationError('coincheck {"success":false,"error":"disabled API Key"}'),
  },
});
