import { describe, expect, test } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  type ErrorClass,
  ExchangeError,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { htx } from '../../../../marlix/exchanges/htx/index.ts';
import { completeMarket, inTurn, now, outcomeOf, reply, testAdapter } from '../../harness.ts';

const settings = {
  apiKey: 'key',
  secret: 'secret',
  accounts: [
    { id: '2', type: 'spot', info: {} },
    { id: '3', type: 'super-margin', info: {} },
    { id: '4', type: 'margin', info: { subtype: 'btcusdt' } },
  ],
};
const markets = [
  { id: 'btcusdt', symbol: 'BTC/USDT', precision: { amount: 0.01, price: 0.1, cost: 0.001 } },
  { id: 'BTC-USDT', symbol: 'BTC/USDT:USDT', precision: { amount: 1, price: 0.1 } },
  { id: 'BTC-USDT-250328', symbol: 'BTC/USDT:USDT-250328' },
  { id: 'BTC-USD', symbol: 'BTC/USD:BTC', precision: { amount: 1, price: 0.1 } },
  { id: 'BTC250328', symbol: 'BTC/USD:BTC-250328', settleId: 'btc' },
];
const ok = (data: unknown) => ({ status: 'ok', data });
/** The exchange's flag says nothing where an account has a position for each side. */
const hedgedExit = {
  order_id: 8,
  contract_code: 'BTC-USDT',
  side: 'sell',
  position_side: 'long',
  reduce_only: false,
};
const inverseStop = (status: number) => ({
  order_id: status,
  contract_code: 'BTC-USD',
  volume: 5,
  trigger_price: 90,
  status,
});

testAdapter(htx, settings, markets, {
  'a limit order': {
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 1.509, 100.04, {
        clientOrderId: 'c1',
        postOnly: true,
      }),
    dialogue: { 'POST /v1/order/orders/place?*': ok('59') },
    headers: { 'content-type': 'application/json' },
    body: {
      'account-id': '2',
      symbol: 'btcusdt',
      type: 'sell-limit-maker',
      'client-order-id': 'c1',
      amount: '1.5',
      price: '100',
    },
    returns: { id: '59', symbol: 'BTC/USDT', amount: 1.509 },
  },
  'a market buy names the cost at its own precision': {
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 0.015, 100.1),
    dialogue: { 'POST /v1/order/orders/place?*': ok('59') },
    body: /"type":"buy-market","client-order-id":"CD84884dce[\da-f-]{36}","amount":"1.501"}$/,
    returns: { id: '59', cost: 1.501, amount: undefined },
  },
  'a repetition of an order keeps its id': {
    call: async (exchange) => {
      const { body } = exchange.sign('v1/order/orders/place', ['spot', 'private'], 'POST', {});
      const params = {};
      const bodies = [1, 2].map(
        () => exchange.sign('v1/order/orders/place', ['spot', 'private'], 'POST', params).body,
      );
      return [bodies[0] === bodies[1], bodies[0] === body];
    },
    dialogue: {},
    returns: [true, false],
  },
  'a linear order with a stop attached': {
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'limit', 'sell', 2, 100, {
        hedged: true,
        reduceOnly: true,
        clientOrderId: 12,
        stopLoss: { triggerPrice: 120.04, type: 'market' },
      }),
    dialogue: { 'POST https://api.hbdm.com/v5/trade/order?*': { code: 200, data: { order_id: 8 } } },
    body: {
      contract_code: 'BTC-USDT',
      volume: '2',
      side: 'sell',
      margin_mode: 'cross',
      time_in_force: 'gtc',
      position_side: 'long',
      client_order_id: 12,
      sl_trigger_price: '120',
      sl_type: 'market',
      reduce_only: 1,
      type: 'limit',
      price: '100',
      channel_code: 'CD84884dce',
    },
    returns: { id: '8', amount: 2, price: 100 },
  },
  'a trailing order': {
    call: (exchange) =>
      exchange.createTrailingPercentOrder('BTC/USDT:USDT', 'market', 'sell', 2, undefined, 1.5, 90),
    dialogue: { 'POST /v5/algo/order?*': { code: 200, data: [{ algo_id: 8 }] } },
    body: {
      contract_code: 'BTC-USDT',
      volume: '2',
      side: 'sell',
      margin_mode: 'cross',
      time_in_force: 'gtc',
      callback_rate: 0.015,
      order_price_type: 'formula_price',
      active_price: 90,
      type: 'trailing_stop',
      channel_code: 'CD84884dce',
    },
  },
  'a stop loss belongs to the side that is held': {
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'market', 'sell', 1, undefined, {
        hedged: true,
        stopLossPrice: 90,
      }),
    dialogue: { 'POST /v5/algo/order?*': ok([{ order_id: 8 }]) },
    body: {
      contract_code: 'BTC-USDT',
      volume: '1',
      side: 'sell',
      margin_mode: 'cross',
      time_in_force: 'gtc',
      position_side: 'long',
      type: 'sl',
      sl_trigger_price: '90',
      channel_code: 'CD84884dce',
    },
    returns: { id: '8' },
  },
  'an inverse order that waits for a rise; the position mode tells whether it opens or closes': {
    call: (exchange) =>
      exchange.createOrder('BTC/USD:BTC-250328', 'limit', 'buy', 1, 100, {
        hedged: true,
        triggerPrice: 99,
        triggerDirection: 'ascending',
        leverage: 5,
      }),
    dialogue: { 'POST /api/v1/contract_trigger_order?*': ok({ order_id: 8 }) },
    body: {
      contract_code: 'BTC250328',
      volume: '1',
      direction: 'buy',
      offset: 'open',
      lever_rate: 5,
      order_price_type: 'limit',
      trigger_price: '99',
      trigger_type: 'ge',
      order_price: '100',
      channel_code: 'CD84884dce',
    },
    returns: { id: '8' },
  },
  'a batch that is accepted in part returns refused orders in their places, and one of open outcome': {
    call: (exchange) =>
      exchange.createOrders(
        [1, 2, 3].map((amount) => ({
          symbol: 'BTC/USD:BTC',
          type: 'limit',
          side: 'buy',
          amount,
          price: 100,
          params: { offset: 'open' },
        })),
      ),
    dialogue: {
      'POST /swap-api/v1/swap_batchorder?*': ok({
        errors: [
          { index: 1, err_code: 1047, err_msg: 'Insufficient margin' },
          { index: 3, err_code: 1004, err_msg: 'System busy. Please try again later.' },
        ],
        success: [{ order_id: 8, index: 2 }],
      }),
    },
    returns: [{ status: 'rejected', symbol: 'BTC/USD:BTC' }, { id: '8' }, { status: undefined }],
  },
  'a batch of ten keeps its order': {
    call: async (exchange) => {
      const order = {
        symbol: 'BTC/USD:BTC',
        type: 'limit',
        side: 'buy',
        price: 100,
        params: { offset: 'open' },
      };
      const orders = await exchange.createOrders(Array.from({ length: 10 }, () => ({ ...order, amount: 1 })));
      return orders.map(({ id, status }) => id ?? status);
    },
    dialogue: {
      'POST /swap-api/v1/swap_batchorder?*': ok({
        errors: [{ index: 2, err_code: 1047, err_msg: 'Insufficient margin' }],
        success: [1, 3, 4, 5, 6, 7, 8, 9, 10].map((index) => ({ order_id: 20 + index, index })),
      }),
    },
    returns: ['21', 'rejected', '23', '24', '25', '26', '27', '28', '29', '30'],
  },
  'a spot batch with one refusal': {
    call: (exchange) =>
      exchange.createOrders([{ symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 100 }]),
    dialogue: {
      'POST https://api.huobi.pro/v1/order/batch-orders?*': ok([{ 'err-code': 'invalid-amount' }]),
    },
    returns: [{ status: 'rejected' }],
  },
  'an order of another market in a batch': {
    call: (exchange) =>
      exchange.createOrders(
        ['BTC/USDT', 'BTC/USDT:USDT'].map((symbol) => ({
          symbol,
          type: 'limit',
          side: 'buy',
          amount: 1,
          price: 9,
        })),
      ),
    dialogue: {},
    throws: new BadRequest('htx createOrders() requires all orders to have the same symbol'),
  },

  'a cancellation of a linear conditional order': {
    call: (exchange) => exchange.cancelOrder('8', 'BTC/USDT:USDT-250328', { trigger: true }),
    dialogue: { 'POST /v5/algo/cancel_orders?*': { code: 200, data: [{ algo_id: 8 }] } },
    body: [{ contract_code: 'BTC-USDT-250328', algo_id: '8' }],
    returns: { id: '8', status: 'canceled' },
  },
  'one that was refused, which the exchange only tells in the entry': {
    call: (exchange) => exchange.cancelOrder('8', 'BTC/USDT:USDT', { trigger: true }),
    dialogue: { 'POST /v5/algo/cancel_orders?*': { code: 200, data: [{ algo_id: 8, code: 1061 }] } },
    throws: new OrderNotFound(),
  },
  'a list of them': {
    call: (exchange) => exchange.cancelOrders(['8', '9'], 'BTC/USDT:USDT', { trigger: true }),
    dialogue: {
      'POST /v5/algo/cancel_orders?*': {
        code: 200,
        data: [
          { algo_id: 8, code: 200 },
          { algo_id: 9, code: 1061 },
        ],
      },
    },
    body: [
      { contract_code: 'BTC-USDT', algo_id: '8' },
      { contract_code: 'BTC-USDT', algo_id: '9' },
    ],
    returns: [
      { id: '8', status: 'canceled' },
      { id: '9', status: 'failed' },
    ],
  },
  'all of them, which leaves ordinary orders alone': {
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT:USDT', { trigger: true }),
    dialogue: {
      'GET /v5/algo/order/opens?*contract_code=BTC-USDT*type=trigger*': { code: 200, data: [{ algo_id: 8 }] },
      'POST /v5/algo/cancel_orders?*': { code: 200, data: [{ algo_id: 8 }] },
    },
    returns: [{ id: '8', status: 'canceled' }],
  },
  'a linear dated contract names itself, an inverse one its coin': {
    call: async (exchange) => {
      await exchange.cancelOrder('8', 'BTC/USDT:USDT-250328');
      return exchange.cancelOrder('9', 'BTC/USD:BTC-250328');
    },
    dialogue: {
      'POST /v5/trade/cancel_order?*': reply({
        body: { code: 200, data: { order_id: 8 } },
        expects: { body: { contract_code: 'BTC-USDT-250328', order_id: '8' } },
      }),
      'POST /api/v1/contract_cancel?*': reply({
        body: ok({ errors: [], successes: '9' }),
        expects: { body: { symbol: 'btc', order_id: '9' } },
      }),
    },
    returns: { id: '9', status: 'canceled' },
  },
  'an order that is not there': {
    call: (exchange) => exchange.cancelOrder('9', 'BTC/USD:BTC'),
    dialogue: {
      'POST /swap-api/v1/swap_cancel?*': ok({ errors: [{ order_id: 9, err_code: 1061 }], successes: '' }),
    },
    throws: new OrderNotFound(),
  },
  'an unknown client id, which the exchange answers with "ok"': {
    call: (exchange) => exchange.cancelOrderWithClientOrderId('c1'),
    dialogue: { 'POST /v1/order/orders/submitCancelClientOrder?*': ok(0) },
    body: { 'client-order-id': 'c1' },
    throws: new OrderNotFound('htx {"status":"ok","data":"0"}'),
  },
  'all spot orders, also beyond the first hundred': {
    call: async (exchange) => (await exchange.cancelAllOrders('BTC/USDT')).length,
    dialogue: {
      'POST /v1/order/orders/batchCancelOpenOrders?*': inTurn(
        ok({ 'success-count': 100, 'failed-count': 0, 'next-id': 777 }),
        ok({ 'success-count': 3, 'failed-count': 0, 'next-id': -1 }),
      ),
    },
    returns: 2,
  },
  'a cancel of all that gets none of those left': {
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT'),
    dialogue: {
      'POST /v1/order/orders/batchCancelOpenOrders?*': inTurn(
        ok({ 'success-count': 99, 'failed-count': 1, 'next-id': 777 }),
        ok({ 'success-count': 0, 'failed-count': 3, 'next-id': 777 }),
      ),
    },
    throws: new ExchangeError('htx cancelAllOrders() could not cancel the orders that are still open'),
  },
  'those on margin alone': {
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT', { marginMode: 'cross' }),
    dialogue: { 'POST /v1/order/orders/batchCancelOpenOrders?*': ok({ 'next-id': -1 }) },
    body: { symbol: 'btcusdt', 'account-id': '3' },
  },
  'those of every market on isolated margin, also after one account has failed': {
    call: (exchange) => exchange.cancelAllOrders(undefined, { marginMode: 'isolated' }),
    settings: {
      accounts: [...settings.accounts, { id: '5', type: 'margin', info: { subtype: 'ethusdt' } }],
    },
    dialogue: {
      'POST /v1/order/orders/batchCancelOpenOrders?*': inTurn(
        reply({
          expects: { body: { 'account-id': '4' } },
          body: { status: 'error', 'err-code': 'base-record-invalid' },
        }),
        reply({ expects: { body: { 'account-id': '5' } }, body: ok({ 'next-id': -1 }) }),
      ),
    },
    throws: new OrderNotFound(),
  },
  'plain ones where only the options name a margin mode, and no account has it': {
    call: async (exchange) => [
      await exchange.cancelAllOrders(),
      await outcomeOf(() => exchange.cancelAllOrders(undefined, { marginMode: 'isolated' })),
    ],
    settings: { accounts: [{ id: '2', type: 'spot', info: {} }], options: { defaultMarginMode: 'isolated' } },
    dialogue: { 'POST /v1/order/orders/batchCancelOpenOrders?*': ok({ 'next-id': -1 }) },
    body: {},
    returns: [[{}], { error: { message: 'htx could not find a margin account' } }],
  },
  'the switch that cancels everything never fires early': {
    call: (exchange) => exchange.cancelAllOrdersAfter(10_001),
    dialogue: { 'POST /v2/algo-orders/cancel-all-after?*': { code: 200 } },
    body: { timeout: 11 },
  },
  'nor is it taken for one of contracts': {
    call: (exchange) => exchange.cancelAllOrdersAfter(10_000),
    settings: { options: { defaultType: 'swap' } },
    dialogue: {},
    throws: new NotSupported(),
  },

  'the spot market buy of a list of orders has spent its amount': {
    call: (exchange) => exchange.fetchOrders('BTC/USDT'),
    dialogue: {
      'GET /v1/order/orders?*': ok([
        {
          id: 7,
          symbol: 'btcusdt',
          type: 'buy-market',
          amount: '10',
          'field-cash-amount': '10',
          state: 'filled',
        },
      ]),
    },
    returns: [{ side: 'buy', type: 'market', cost: 10, amount: undefined, status: 'closed' }],
  },
  'an inverse stop that was submitted tells no fill, and one that was cancelled is no closed order': {
    call: async (exchange) => [
      ...(await exchange.fetchClosedOrders('BTC/USD:BTC', undefined, undefined, { trigger: true })),
      ...(await exchange.fetchCanceledOrders('BTC/USD:BTC', undefined, undefined, { trigger: true })),
    ],
    dialogue: {
      'POST /swap-api/v1/swap_trigger_hisorders?*': inTurn(
        reply({ expects: { body: /"status":"4"/ }, body: ok({ orders: [inverseStop(4)] }) }),
        reply({
          expects: { body: /"status":"5,6"/ },
          body: ok({ orders: [inverseStop(5), inverseStop(6)] }),
        }),
      ),
    },
    returns: [
      { id: '4', status: 'closed', amount: 5, filled: undefined, remaining: undefined },
      { id: '5', status: 'canceled', filled: 0, remaining: 5 },
      { id: '6', status: 'canceled' },
    ],
  },
  'their history is read page by page': {
    call: async (exchange) =>
      (await exchange.fetchClosedOrders('BTC/USD:BTC', 1, undefined, { trigger: true, paginate: true }))
        .length,
    dialogue: {
      'POST /swap-api/v1/swap_trigger_hisorders?*': inTurn(
        ...[50, 1].map((count, page) => {
          const orders = Array.from({ length: count }, (_, index) => ({
            ...inverseStop(4),
            order_id: 50 * page + index,
            created_at: now - 50 * page - index,
          }));
          const body = page === 0 ? /"page_size":50}/ : /"page_index":2}/;
          return reply({ expects: { body }, body: ok({ orders }) });
        }),
      ),
    },
    returns: 51,
  },
  'who goes on from an id gets the whole page': {
    call: async (exchange) => {
      const [since, limit] = [1, 1];
      const closed = await exchange.fetchClosedOrders('BTC/USD:BTC', since, limit, { from_id: 9 });
      const open = await exchange.fetchOpenOrders('BTC/USDT', since, limit, { from: 9 });
      return [...closed, ...open].map(({ id }) => id);
    },
    dialogue: {
      // It takes no limit.
      'POST /swap-api/v3/swap_hisorders?*': ok([
        { order_id: 8, contract_code: 'BTC-USD', create_date: 8 },
        { order_id: 7, contract_code: 'BTC-USD', create_date: 7 },
      ]),
      'GET /v1/order/openOrders?*from=9&size=1&*': ok([{ id: 6, symbol: 'btcusdt', 'created-at': 6 }]),
    },
    returns: ['7', '8', '6'],
  },
  'orders on margin rest in the account that has placed them': {
    call: async (exchange) => {
      const open = [];
      for (const marginMode of [undefined, 'cross', 'isolated'])
        open.push(...(await exchange.fetchOpenOrders('BTC/USDT', undefined, undefined, { marginMode })));
      return open.map(({ id }) => id);
    },
    dialogue: Object.fromEntries(
      ['2', '3', '4'].map((account) => [
        `GET /v1/order/openOrders?*account-id=${account}&size=500&symbol=btcusdt&*`,
        ok([{ id: account, symbol: 'btcusdt' }]),
      ]),
    ),
    returns: ['2', '3', '4'],
  },
  'the fee of a contract order, and its cost, for which the exchange gives the face value': {
    call: (exchange) => exchange.fetchOrder('8', 'BTC/USD:BTC'),
    dialogue: {
      'POST /swap-api/v1/swap_order_info?*': ok([
        {
          order_id: 8,
          contract_code: 'BTC-USD',
          direction: 'buy',
          fee: -0.5,
          fee_asset: 'BTC',
          trade_volume: 3,
          trade_turnover: 300,
          trade_avg_price: 100,
          status: 6,
        },
      ]),
    },
    returns: { side: 'buy', status: 'closed', cost: 0.03, fee: { cost: 0.5, currency: 'BTC' } },
  },
  'a changed order stays post-only, and goes on closing its position': {
    call: async (exchange) => {
      const hedged = { hedged: true };
      await exchange.editOrder('7', 'BTC/USDT', 'limit', 'buy', 1, 90);
      await exchange.editOrder('8', 'BTC/USDT:USDT', 'limit', 'sell', 1, 110, hedged);
      await exchange.editOrder('9', 'BTC/USD:BTC', 'limit', 'buy', 1, 90, hedged);
    },
    dialogue: {
      'GET /v1/order/orders/7?*': inTurn(
        ok({ id: 7, symbol: 'btcusdt', type: 'buy-limit-maker', state: 'submitted' }),
        ok({ id: 7, symbol: 'btcusdt', type: 'buy-limit-maker', state: 'canceled' }),
      ),
      'POST /v1/order/orders/7/submitcancel?*': ok('7'),
      'POST /v1/order/orders/place?*': reply({
        body: ok('17'),
        expects: { body: /"type":"buy-limit-maker"/ },
      }),
      'GET /v5/trade/order?*': inTurn(
        ok({ ...hedgedExit, type: 'post_only', state: 'new' }),
        ok({ ...hedgedExit, state: 'canceled' }),
      ),
      'POST /v5/trade/cancel_order?*': ok({ order_id: 8 }),
      'POST /v5/trade/order?*': reply({
        body: ok({ order_id: 18 }),
        expects: { body: /"position_side":"long",.*"type":"post_only"/ },
      }),
      'POST /swap-api/v1/swap_order_info?*': inTurn(
        ok([{ order_id: 9, contract_code: 'BTC-USD', direction: 'buy', offset: 'close', status: 3 }]),
        ok([{ order_id: 9, contract_code: 'BTC-USD', direction: 'buy', offset: 'close', status: 7 }]),
      ),
      'POST /swap-api/v1/swap_cancel?*': ok({ errors: [], successes: '9' }),
      'POST /swap-api/v1/swap_order?*': reply({
        body: ok({ order_id: 19 }),
        expects: { body: /"offset":"close"/ },
      }),
    },
  },
  'an inverse order that waits is not looked for among the others, and told as gone': {
    call: (exchange) =>
      Promise.all(
        ['trigger', 'stopLossTakeProfit', 'trailing'].map(
          async (flag) =>
            (await outcomeOf(() => exchange.fetchOrder('8', 'BTC/USD:BTC', { [flag]: true }))).error
              ?.constructor,
        ),
      ),
    dialogue: {},
    returns: [NotSupported, NotSupported, NotSupported],
  },
  'where an inverse position is liquidated': {
    call: (exchange) => exchange.fetchPositions(['BTC/USD:BTC']),
    dialogue: {
      'POST /swap-api/v1/swap_position_info?*': ok([
        { contract_code: 'BTC-USD', volume: 2, direction: 'buy', liq_px: 40.5 },
      ]),
    },
    returns: [{ side: 'long', liquidationPrice: 40.5 }],
  },
  'a position of an inverse contract': {
    call: (exchange) => exchange.fetchPosition('BTC/USD:BTC'),
    dialogue: {
      'POST /swap-api/v1/swap_account_position_info?*': {
        ...ok([
          {
            margin_balance: 1,
            adjust_factor: 0.01,
            positions: [
              { contract_code: 'BTC-USD', volume: 2, last_price: 50, direction: 'sell', lever_rate: 10 },
            ],
          },
        ]),
        ts: 5,
      },
    },
    returns: {
      side: 'short',
      contracts: 2,
      notional: 0.04,
      marginMode: 'cross',
      maintenanceMarginPercentage: 0.001,
      maintenanceMargin: 0.00004,
      timestamp: 5,
    },
  },
});

describe('orders that would be filled at once, or otherwise than asked, are not sent', () => {
  const exchange = new htx(settings);
  exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
  const waiting = { triggerPrice: 9 };
  const cases: [symbol: string, type: string, params: Dict, ErrorType: ErrorClass][] = [
    ['BTC/USDT', 'limit', { stopLossPrice: 9 }, NotSupported],
    ['BTC/USDT', 'limit', { takeProfit: waiting }, NotSupported],
    ['BTC/USDT', 'limit', { ...waiting, timeInForce: 'IOC' }, InvalidOrder],
    ['BTC/USDT', 'limit', { ...waiting, postOnly: true }, InvalidOrder],
    ['BTC/USDT', 'market', waiting, NotSupported],
    ['BTC/USDT', 'stop-limit', {}, ArgumentsRequired],
    ['BTC/USD:BTC', 'limit', { offset: 'open', stopLoss: waiting }, NotSupported],
    ['BTC/USD:BTC', 'limit', {}, ArgumentsRequired],
    ['BTC/USD:BTC', 'limit', { offset: 'open', ...waiting }, ArgumentsRequired],
    ['BTC/USDT:USDT', 'limit', { clientOrderId: '1735787045678000001' }, InvalidOrder],
  ];
  test.each(cases)('%s %s %o', async (symbol, type, params, ErrorType) => {
    const { error } = await outcomeOf(() => exchange.createOrder(symbol, type, 'buy', 1, 10, params));
    expect(error?.constructor).toBe(ErrorType);
  });

  test.each([
    ['BTC/USDT:USDT', waiting],
    ['BTC/USDT', { trailingPercent: 1 }],
  ])('nor in a batch: %s %o', async (symbol, params) => {
    const order = { symbol, type: 'limit', side: 'buy', amount: 1, price: 10, params };
    const { error } = await outcomeOf(() => exchange.createOrders([order]));
    expect(error?.constructor).toBe(NotSupported);
  });

  test.each([
    ['market', { timeInForce: 'IOC' }, 'sell-market'],
    ['limit', { timeInForce: 'IOC' }, 'sell-ioc'],
    ['limit', { ...waiting, timeInForce: 'FOK' }, 'sell-stop-limit-fok'],
  ])('%s %o is sent as %s', async (type, params, sent) => {
    const request = await exchange.createSpotOrderRequest('BTC/USDT', type, 'sell', 1, 10, params);
    expect(request.type).toBe(sent);
  });

  test.each([
    ['BTC/USDT:USDT', 'limit', { timeInForce: 'PO' }, { type: 'post_only', time_in_force: 'gtc' }],
    ['BTC/USDT:USDT', 'market', { timeInForce: 'IOC' }, { type: 'market', time_in_force: 'gtc' }],
    ['BTC/USD:BTC', 'limit', { timeInForce: 'IOC' }, { order_price_type: 'ioc', lever_rate: 1 }],
    ['BTC/USD:BTC', 'market', {}, { order_price_type: 'optimal_20_ioc', price: undefined }],
    ['BTC/USD:BTC', 'market', { order_price_type: 'optimal_5' }, { order_price_type: 'optimal_5' }],
    [
      'BTC/USD:BTC',
      'market',
      waiting,
      { order_price_type: 'optimal_20', trigger_type: 'le', order_price: undefined },
    ],
    [
      'BTC/USD:BTC',
      'market',
      { trailingPercent: 1, offset: 'close' },
      { order_price_type: 'optimal_20', lever_rate: undefined },
    ],
    [
      'BTC/USD:BTC',
      'limit',
      { trailingPercent: 1, offset: 'open' },
      { order_price_type: 'formula_price', lever_rate: 1 },
    ],
    ['BTC/USD:BTC', 'market', { ...waiting, reduceOnly: true }, { lever_rate: undefined }],
    ['BTC/USD:BTC', 'market', { ...waiting, offset: 'close', leverage: 5 }, { lever_rate: 5 }],
    ['BTC/USD:BTC', 'market', { stopLossPrice: 9 }, { sl_order_price_type: 'optimal_20' }],
    ['BTC/USD:BTC', 'market', { hedged: true, stopLossPrice: 9 }, { direction: 'sell', offset: 'close' }],
    ['BTC/USD:BTC', 'market', { hedged: true, reduceOnly: true }, { direction: 'sell', offset: 'close' }],
    ['BTC/USDT:USDT', 'limit', { stopLoss: { ...waiting, price: 8 } }, { sl_type: 'limit' }],
    ['BTC/USDT:USDT', 'limit', { stopLoss: waiting }, { sl_type: undefined }],
  ])('%s %s %o is sent as %o', (symbol, type, params, sent) => {
    expect(exchange.createContractOrderRequest(symbol, type, 'sell', 1, 10, params)).toMatchObject(sent);
  });

  test.each([
    ['BTC/USDT:USDT', { price_match: 'opponent' }],
    ['BTC/USD:BTC', { order_price_type: 'optimal_5' }],
  ])('%s: %o needs no price', (symbol, params) => {
    const request = exchange.createContractOrderRequest(symbol, 'limit', 'sell', 1, undefined, params);
    expect(request).toMatchObject(params);
  });
});
