/*
 * Checks the adapter by pairing a call with scripted HTTP answers and the expected request body,
 * headers, result or error. The first testAdapter run gets no markets because it loads them
 * itself; the second gets one market of 0.01 BTC per contract, on which the expected costs and
 * contract counts rest. Expected signatures are HMAC-SHA256 over the API key, the harness time and
 * the query or body text, so they match only when the adapter signs with that same time. Cases
 * with an empty dialogue expect the error without any request being scripted.
 */
import { createHmac } from 'node:crypto';
import {
  BadRequest,
  ExchangeError,
  InsufficientFunds,
  NotSupported,
  OrderNotFound,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { bydfi } from '../../../marlix/exchanges/bydfi/index.ts';
import { now, testAdapter } from '../harness.ts';

/**
 * Seven days in milliseconds: 7 * 24 * 60 * 60 * 1000.
 */
const WEEK_MS = 604_800_000;

/**
 * signatureOf repeats both values as literals, so changing one here means changing it there too.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
const symbol = 'BTC/USDT:USDT';
const markets = [{ id: 'BTC-USDT', symbol, contractSize: 0.01, precision: { amount: 1, price: 0.1 } }];

const ok = (data: unknown) => ({ code: 200, message: 'success', data });
const signatureOf = (text: string) => createHmac('sha256', 'secret').update(`key${now}${text}`).digest('hex');
const placed = { 'POST /api/v1/fapi/trade/place_order': ok({ orderId: '1' }) };
const sent = { symbol: 'BTC-USDT', wallet: 'W001' };
const order = { symbol, type: 'limit', side: 'buy', amount: 2, price: 100 };
const refused = (call: (exchange: bydfi) => unknown) => ({ call, dialogue: {}, throws: new NotSupported() });

testAdapter(bydfi, credentials, undefined, {
  'the step of an amount counts in contracts': {
    // volumePrecision 3 means a step of 0.001 BTC, and divided by the contractFactor 0.01 that
    // gives 0.1 contracts. The limits come from the limit quantities, 9 and 1000, not from the
    // market ones. The second row has no status and so counts as inactive.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET /api/v1/fapi/market/exchange_info': ok([
        {
          symbol: 'BTC-USDT',
          baseAsset: 'BTC',
          quoteAsset: 'USDT',
          marginAsset: 'USDT',
          reverse: false,
          status: 'NORMAL',
          contractFactor: '0.01',
          volumePrecision: 3,
          priceOrderPrecision: 1,
          marketMinQty: '10',
          limitMinQty: '9',
          marketMaxQty: '900',
          limitMaxQty: '1000',
        },
        { symbol: 'BTC-USD', baseAsset: 'BTC', quoteAsset: 'USD', marginAsset: 'BTC', reverse: true },
      ]),
    },
    returns: {
      [symbol]: {
        linear: true,
        active: true,
        precision: { amount: 0.1, price: 0.1 },
        limits: { amount: { min: 9, max: 1000 } },
      },
      'BTC/USD:BTC': { inverse: true, linear: false, active: false },
    },
  },
});

testAdapter(bydfi, credentials, markets, {
  'the type chooses the account of a balance, and a wallet another endpoint': {
    // The two endpoints name their fields differently: total and available against balance and
    // availableBalance. In the first answer used is derived as 10 - 7 = 3.
    call: async (exchange) => [
      await exchange.fetchBalance({ type: 'swap' }),
      await exchange.fetchBalance({ wallet: 'W002' }),
    ],
    dialogue: {
      'GET /api/v1/account/assets?walletType=UMFUTURE': ok([{ asset: 'USDT', total: '10', available: '7' }]),
      'GET /api/v1/fapi/account/balance?wallet=W002': ok([
        { asset: 'USDT', balance: '5', availableBalance: '4' },
      ]),
    },
    returns: [{ USDT: { free: 7, used: 3 } }, { USDT: { free: 4, total: 5 } }],
  },
  'a query is sorted and signed; a history reaches a week from since': {
    // With since 1000 the query must end at 1000 + 604800000, and its keys are signed in
    // alphabetical order. Type 3 reads as a liquidation, for which side stays undefined although
    // the answer says BUY. The cost is 100 * 2 * 0.01 = 2.
    call: (exchange) => exchange.fetchMyTrades(symbol, 1000),
    dialogue: {
      'GET /api/v1/fapi/trade/history_trade?*': ok([
        { orderId: '1', side: 'BUY', type: 3, time: 2000, dealPrice: '100', dealVolume: '2', fee: '0.1' },
      ]),
    },
    headers: {
      'x-api-key': 'key',
      'x-api-signature': signatureOf(
        `contractType=FUTURE&endTime=${1000 + WEEK_MS}&limit=500&startTime=1000&symbol=BTC-USDT`,
      ),
    },
    returns: [{ side: undefined, type: 'liquidation', cost: 2, fee: { cost: 0.1, currency: 'USDT' } }],
  },
  'nobody knows the cost of a contract that is no longer listed': {
    // GONE-USDT is not among the markets, so its contract size is unknown and cost stays undefined
    // while the amount is kept. The listed order costs 50 * 2 * 0.01 = 1.
    call: async (exchange) => [await exchange.fetchMyTrades(), await exchange.fetchCanceledAndClosedOrders()],
    dialogue: {
      'GET /api/v1/fapi/trade/history_trade?*': ok([
        { symbol: 'GONE-USDT', orderId: '1', dealPrice: '50', dealVolume: '2' },
      ]),
      'GET /api/v1/fapi/trade/history_order?*': ok([
        { symbol: 'GONE-USDT', orderId: '1', avgPrice: '50', executedQty: '2' },
        { symbol: 'BTC-USDT', orderId: '2', avgPrice: '50', executedQty: '2' },
      ]),
    },
    returns: [[{ amount: 2, cost: undefined }], [{ filled: 2, cost: undefined }, { cost: 1 }]],
  },
  'a whole history goes on behind a quiet week, and has old orders that changed later': {
    // The window that starts one millisecond before since answers with nothing, yet paging must go
    // on to the next one. The order found there was created 1.4 weeks ago, within the span of the
    // first window, so it must not be dropped for being older than the window that returned it.
    call: (exchange) =>
      exchange.fetchCanceledAndClosedOrders(symbol, now - 1.5 * WEEK_MS, undefined, { paginate: true }),
    dialogue: {
      [`GET /api/v1/fapi/trade/history_order?*startTime=${now - 1.5 * WEEK_MS - 1}*`]: ok([]),
      'GET /api/v1/fapi/trade/history_order?*': ok([{ orderId: '1', createTime: now - 1.4 * WEEK_MS }]),
    },
    returns: [{ id: '1' }],
  },
  'a body is sorted and signed; the code is the proof of a transfer': {
    // The answer carries null as data, so the status ok can only rest on code 200, and amount and
    // account come from the arguments. The signed text is the JSON body with its keys in
    // alphabetical order and the amount as a string.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'swap'),
    dialogue: { 'POST /api/v1/account/transfer': ok(null) },
    headers: {
      'x-api-signature': signatureOf('{"amount":"5","asset":"USDT","fromType":"SPOT","toType":"UMFUTURE"}'),
    },
    returns: { status: 'ok', amount: 5, toAccount: 'swap', timestamp: now },
  },
  'in hedge mode a purchase that only reduces concerns the short position': {
    // A buy that reduces can only close a short, hence positionSide SHORT. The trigger 110.04 is
    // rounded to the price step 0.1 and sent as 110. With closePosition the expected body has
    // neither a quantity nor reduceOnly.
    call: (exchange) =>
      exchange.createStopLossOrder(symbol, 'market', 'buy', 2, undefined, 110.04, {
        hedged: true,
        reduceOnly: true,
        closePosition: true,
        triggerPriceType: 'mark',
      }),
    dialogue: placed,
    body: {
      ...sent,
      side: 'BUY',
      type: 'STOP_MARKET',
      stopPrice: '110',
      workingType: 'MARK_PRICE',
      positionSide: 'SHORT',
      closePosition: true,
    },
    returns: { id: '1', symbol },
  },
  'the price of a trailing order is where it begins': {
    // The price 120 goes out as activationPrice and the percentage 1 as callbackRate. Without a
    // triggerPriceType the workingType is CONTRACT_PRICE.
    call: (exchange) => exchange.createTrailingPercentOrder(symbol, 'market', 'sell', 2, 120, 1),
    dialogue: placed,
    body: {
      ...sent,
      side: 'SELL',
      type: 'TRAILING_STOP_MARKET',
      callbackRate: '1',
      activationPrice: '120',
      workingType: 'CONTRACT_PRICE',
      quantity: '2',
    },
  },
  'a limit order cannot trail': refused((exchange) =>
    exchange.createTrailingPercentOrder(symbol, 'limit', 'sell', 2, 120, 1),
  ),
  'a stop price goes with a stop type of the exchange': {
    // The raw stopPrice passes through as the number 90, whereas the quantity is formatted as a
    // string.
    call: (exchange) => exchange.createOrder(symbol, 'STOP_MARKET', 'sell', 2, undefined, { stopPrice: 90 }),
    dialogue: placed,
    body: { ...sent, side: 'SELL', type: 'STOP_MARKET', stopPrice: 90, quantity: '2' },
  },
  'but not with a plain one': refused((exchange) =>
    exchange.createOrder(symbol, 'limit', 'sell', 2, 89, { stopPrice: 90 }),
  ),
  'a take-profit type does not become a stop loss': refused((exchange) =>
    exchange.createOrder(symbol, 'TAKE_PROFIT', 'sell', 2, 89, { stopLossPrice: 90 }),
  ),
  'a refused entry of a batch keeps its place': {
    // Results line up with the submitted orders by position, so the entry with only an error code
    // becomes a rejected order instead of being dropped or failing the batch.
    call: (exchange) => exchange.createOrders([order, order]),
    dialogue: {
      'POST /api/v1/fapi/trade/batch_place_order': ok([
        { orderId: '1', symbol: 'BTC-USDT', status: 'NEW', createTime: 5 },
        { code: 600 },
      ]),
    },
    returns: [{ id: '1', symbol, status: 'open' }, { status: 'rejected' }],
  },
  'six orders are too many': {
    // Five is the largest batch; the sixth order raises the error with no request scripted.
    call: (exchange) => exchange.createOrders(Array.from({ length: 6 }, () => order)),
    dialogue: {},
    throws: new BadRequest('bydfi createOrders() accepts a maximum of 5 orders'),
  },
  'an order that the list lacks is not found': {
    // The trigger flag sends the lookup to the plan_order endpoint, where an empty list is a
    // successful answer and has to be turned into OrderNotFound.
    call: (exchange) => exchange.fetchOpenOrder('1', symbol, { trigger: true }),
    dialogue: { 'GET /api/v1/fapi/trade/plan_order?orderId=1&symbol=BTC-USDT&wallet=W001': ok([]) },
    throws: new OrderNotFound(),
  },
  'only a position with a position side counts in contracts': {
    // Without a positionSide the volume is in BTC: 50 / 0.01 = 5000 contracts. With BOTH or LONG
    // it is already 50 contracts. LONG also outranks the side SELL, so that position is long and
    // hedged.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /api/v1/fapi/trade/positions?contractType=FUTURE': ok(
        [undefined, 'BOTH', 'LONG'].map((positionSide) => ({
          symbol: 'BTC-USDT',
          side: 'SELL',
          volume: '50',
          positionSide,
        })),
      ),
    },
    returns: [
      { side: 'short', hedged: undefined, contracts: 5000 },
      { side: 'short', hedged: false, contracts: 50 },
      { side: 'long', hedged: true, contracts: 50 },
    ],
  },
  ...Object.fromEntries(
    (
      [
        [{ code: 401, message: 'transfer failed' }, new InsufficientFunds()],
        [{ code: 510, message: 'slow down' }, new RateLimitExceeded()],
        [{ data: [] }, new ExchangeError('bydfi {"data":[]}')],
      ] as const
    ).map(([answer, throws]) => [
      `${JSON.stringify(answer)} raises ${throws.name}`,
      {
        // The answer is part of the test name, which keeps the generated keys distinct. An answer
        // without a code counts as a failure even though it has data, and its error message quotes
        // the whole body.
        call: (exchange: bydfi) => exchange.fetchTickers(),
        dialogue: { 'GET /api/v1/fapi/market/ticker/24hr': answer },
        throws,
      },
    ]),
  ),
});
