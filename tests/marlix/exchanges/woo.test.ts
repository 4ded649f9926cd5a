/*
 * Runs the woo adapter against scripted dialogues: a case makes its calls, names the requests that
 * must go out with their answers, and states the result or the error. The first testAdapter block
 * starts without markets, so its dialogue also holds the requests that load them, while the second
 * is handed two ready markets and scripts just the call under test. An empty dialogue means that
 * the call has to fail before anything is sent. Signatures and expected times share one fixed
 * clock value, so they can be compared exactly.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  DuplicateOrderId,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  NotSupported,
  NullResponse,
  OnMaintenance,
  OperationFailed,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { woo } from '../../../marlix/exchanges/woo/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * HMAC-SHA256 in hex over a text that the case builds itself, because the two API versions sign
 * different texts. The timestamp header must hold the same value as the one inside that text.
 */
const signed = (text: string) => ({
  'x-api-key': 'key',
  'x-api-timestamp': String(now),
  'x-api-signature': createHmac('sha256', 'secret').update(text).digest('hex'),
});

const ok = (data: unknown) => ({ success: true, data, timestamp: now });
/**
 * Called without arguments it gives a successful answer with an empty list, which the funding rate
 * case relies on.
 */
const rows = (...list: unknown[]) => ok({ rows: list });

/**
 * Puts a code and a message together under HTTP status 400, so a case can vary one while the other
 * stays the same.
 */
const refused = (code: number, message: string) =>
  reply({ status: 400, body: { success: false, code, message } });

const [spot, swap] = ['BTC/USDT', 'BTC/USDT:USDT'];
/**
 * The ids are what requests carry and the symbols are what callers pass, so each expected path or
 * body below shows the translation.
 */
const markets = [
  { id: 'SPOT_BTC_USDT', symbol: spot },
  { id: 'PERP_BTC_USDT', symbol: swap },
];

testAdapter(woo, credentials, undefined, {
  'a balance loads markets, and currencies from two lists': {
    // The balance is awaited first, because markets and currencies are filled by that call and
    // array elements are evaluated from left to right. The two token lists are joined into one
    // currency: TRON_USDT supplies the network's id, and the USDT row supplies the fee and the
    // flags, where 1 becomes true and 0 false. Used is total less free, 10 - 4 = 6.
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets, exchange.currencies],
    dialogue: {
      'GET /v3/public/token': rows(
        { token: 'TRON_USDT', network: 'TRON', decimals: 6 },
        { token: 'WOO', network: 'ETH' },
      ),
      'GET /v3/public/tokenNetwork': rows({
        token: 'USDT',
        network: 'TRON',
        allowDeposit: 1,
        allowWithdraw: 0,
        withdrawalFee: 2,
      }),
      'GET /v3/public/instruments': rows(
        { symbol: 'SPOT_BTC_USDT', status: 'TRADING', baseTick: '0.001' },
        { symbol: 'PERP_BTC_USDT', status: 'SUSPENDED' },
        { symbol: 'NEW_BTC_USDT' },
      ),
      'GET /v3/asset/balances': ok({ holding: [{ token: 'USDT', holding: 10, availableBalance: 4 }] }),
    },
    headers: signed(`${now}GET/v3/asset/balances`),
    returns: [
      { USDT: { total: 10, free: 4, used: 6 } },
      {
        [spot]: { id: 'SPOT_BTC_USDT', margin: true, active: true, precision: { amount: 0.001 } },
        [swap]: { linear: true, contractSize: 1, margin: false, active: false },
      },
      {
        USDT: {
          fee: 2,
          deposit: true,
          withdraw: false,
          networks: { TRC20: { currencyNetworkId: 'TRON_USDT' } },
        },
        WOO: { id: 'WOO' },
      },
    ],
  },
});

/**
 * Kept as exact text, key order included, because the signature covers the body character by
 * character.
 */
const byCost = '{"amount":"200","broker_id":"b1","side":"BUY","symbol":"SPOT_BTC_USDT","type":"MARKET"}';
/**
 * An exit buys because the bracket below opens with a sale. It names no quantity, since its type
 * closes the position.
 */
const exit = (algoType: string, triggerPrice: string) => ({
  side: 'BUY',
  algoType,
  triggerPrice,
  type: 'CLOSE_POSITION',
  reduceOnly: true,
});

testAdapter(woo, credentials, markets, {
  'a spot market order with a price names its cost, and the broker if one is set': {
    // The amount sent is the cost, 2 * 100 = 200, not the 2 coins. The timeInForce does not reach
    // the body of a market order, and a clientOrderId of 0 counts as none.
    call: (exchange) => exchange.createOrder(spot, 'market', 'buy', 2, 100, { timeInForce: 'IOC' }),
    settings: { options: { brokerId: 'b1' } },
    dialogue: { 'POST /v3/trade/order': ok({ orderId: 7, clientOrderId: 0 }) },
    body: byCost,
    headers: signed(`${now}POST/v3/trade/order${byCost}`),
    returns: { id: '7', clientOrderId: undefined, timestamp: now, symbol: spot },
  },
  'a spot market sale is sized in coins, also with a price': {
    // The price of 100 is left out, and quantity stays 2: unlike a purchase, a sale is not turned
    // into a cost.
    call: (exchange) => exchange.createOrder(spot, 'market', 'sell', 2, 100),
    dialogue: { 'POST /v3/trade/order': ok({ orderId: 7 }) },
    body: { side: 'SELL', symbol: 'SPOT_BTC_USDT', type: 'MARKET', quantity: '2' },
    returns: { id: '7' },
  },
  'a limit order without a price is not sent': {
    call: (exchange) => exchange.createOrder(swap, 'limit', 'buy', 1, undefined, { timeInForce: 'IOC' }),
    dialogue: {},
    throws: new ArgumentsRequired('woo createOrder() requires a price argument'),
  },
  'the trades of an order are picked out of all since it was placed': {
    // The order is fetched first for its symbol and creation time, and 1700000000.400 seconds
    // becomes the startTime 1700000000400. The limit of 1 is applied after filtering by order id:
    // the first row belongs to order 6, so cutting earlier would lose the wanted trade. Cost is 10
    // * 2 = 20.
    call: (exchange) => exchange.fetchOrderTrades('7', undefined, undefined, 1),
    dialogue: {
      'GET /v3/trade/order?orderId=7': ok({
        orderId: 7,
        symbol: 'SPOT_BTC_USDT',
        createdTime: '1700000000.400',
      }),
      'GET /v3/trade/transactionHistory?limit=500&startTime=1700000000400&symbol=SPOT_BTC_USDT': rows(
        { id: 1, orderId: 6, executedTimestamp: '1700000000.5' },
        {
          id: 2,
          orderId: 7,
          executedTimestamp: '1700000000.6',
          executedPrice: 10,
          executedQuantity: 2,
          isMaker: 1,
          fee: 0.1,
          feeAsset: 'BTC',
        },
      ),
    },
    returns: [
      {
        id: '2',
        timestamp: 1700000000600,
        cost: 20,
        takerOrMaker: 'maker',
        fee: { cost: 0.1, currency: 'BTC' },
      },
    ],
  },
  'exits make a bracket': {
    // For a sale the profit lies below the price and the stop above it, so 90 becomes TAKE_PROFIT
    // and 110 STOP_LOSS. The answer lists several orders, and the id is taken from the BRACKET
    // row, 8, not from the first one.
    call: (exchange) =>
      exchange.createOrderWithTakeProfitAndStopLoss(swap, 'limit', 'sell', 1, 100, 90, 110, {
        clientOrderId: '5',
        marginMode: 'isolated',
      }),
    dialogue: {
      'POST /v3/trade/algoOrder': rows(
        { algoOrderId: 9, algoType: 'TAKE_PROFIT' },
        { algoOrderId: 8, algoType: 'BRACKET' },
      ),
    },
    body: {
      symbol: 'PERP_BTC_USDT',
      side: 'SELL',
      type: 'LIMIT',
      marginMode: 'ISOLATED',
      price: '100',
      quantity: '1',
      clientAlgoOrderId: '5',
      algoType: 'BRACKET',
      childOrders: [
        {
          symbol: 'PERP_BTC_USDT',
          reduceOnly: false,
          algoType: 'POSITIONAL_TP_SL',
          childOrders: [exit('STOP_LOSS', '110'), exit('TAKE_PROFIT', '90')],
        },
      ],
    },
    returns: { id: '8' },
  },
  'a trailing edit sends a fraction, and starts at the price': {
    // 1.5 percent is sent as 1.5 / 100 = 0.015. The answer holds just a status, so the id in the
    // result is the one passed in.
    call: (exchange) => exchange.editOrder('8', swap, 'limit', 'sell', 1, 100, { trailingPercent: 1.5 }),
    dialogue: { 'PUT /v3/trade/algoOrder': ok({ status: 'EDIT_SENT' }) },
    body: { algoOrderId: '8', price: '100', quantity: '1', activatedPrice: '100', callbackRate: '0.015' },
    returns: { id: '8' },
  },
  'an algo order keeps its trigger while its price is changed': {
    // The trigger flag selects the algo order endpoint and is not sent itself. With no
    // triggerPrice in the body, the edit changes price and quantity alone.
    call: (exchange) => exchange.editOrder('8', swap, 'limit', 'sell', 1, 100, { trigger: true }),
    dialogue: { 'PUT /v3/trade/algoOrder': ok({ status: 'EDIT_SENT' }) },
    body: { algoOrderId: '8', price: '100', quantity: '1' },
    returns: { id: '8', status: 'open' },
  },
  'a trigger that a trailing type would swallow is refused': {
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 1, 100, { triggerPrice: 99, algoType: 'TRAILING_STOP' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the trigger orders of one market cannot be cancelled alone': {
    // It is refused before any request, so that a call for one symbol cannot cancel the trigger
    // orders of others.
    call: (exchange) => exchange.cancelAllOrders(swap, { trigger: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'times come in seconds with a fraction or in milliseconds': {
    // 1700000000.123 is scaled by 1000, while 1700000000456 is already in milliseconds and stays
    // as it is. The limit of 1000 is lowered to a size of 500.
    call: (exchange) => exchange.fetchClosedOrders(swap, undefined, 1000, { until: 9 }),
    dialogue: {
      'GET /v3/trade/orders?endTime=9&size=500&status=COMPLETED&symbol=PERP_BTC_USDT': rows({
        orderId: 7,
        type: 'POST_ONLY',
        status: 'FILLED',
        createdTime: '1700000000.123',
        updatedTime: 1700000000456,
      }),
    },
    returns: [
      { timestamp: 1700000000123, lastUpdateTimestamp: 1700000000456, postOnly: true, status: 'closed' },
    ],
  },
  'the sum that was ordered is not what an order has cost': {
    // Cost comes from what was executed, 0.5 * 150 = 75. Taking the amount of 100 would report
    // money not yet spent.
    call: (exchange) => exchange.fetchOrder('7', spot),
    dialogue: {
      'GET /v3/trade/order?orderId=7': ok({
        orderId: 7,
        amount: '100',
        quantity: null,
        executed: '0.5',
        averageExecutedPrice: '150',
      }),
    },
    returns: { filled: 0.5, cost: 75 },
  },
  'candles begin with the start, which the exchange would forget beside an end': {
    // The after bound excludes its own value, so the start goes out as 60000 - 1 = 59999 to keep
    // the first candle. The end is not sent but applied to the answer: 120000 equals it and stays,
    // 180000 is dropped.
    call: (exchange) => exchange.fetchOHLCV(swap, '1m', 60_000, 3, { until: 120_000 }),
    dialogue: {
      'GET /v3/public/klineHistory?after=59999&limit=3&symbol=PERP_BTC_USDT&type=1m': rows(
        ...[60_000, 120_000, 180_000].map((startTimestamp) => ({ startTimestamp, close: '1' })),
      ),
    },
    returns: [
      [60_000, undefined, undefined, undefined, 1, undefined],
      [120_000, undefined, undefined, undefined, 1, undefined],
    ],
  },
  'public trades with a start are read back by their ids': {
    // The full first page runs from id 2000 down to 1001, and that lowest id becomes the before of
    // the next request. There, id 1000 lies exactly on the start and is kept, while 999 is a
    // millisecond too old. That leaves 1000 + 1 trades, oldest first.
    call: (exchange) => exchange.fetchTrades(swap, now - 5000, undefined, { paginate: true }),
    dialogue: {
      'GET /v3/public/marketTradesHistory?limit=1000&symbol=PERP_BTC_USDT': rows(
        ...Array.from({ length: 1000 }, (_, index) => ({ id: 2000 - index, executedTimestamp: now })),
      ),
      'GET /v3/public/marketTradesHistory?before=1001&limit=1000&symbol=PERP_BTC_USDT': rows(
        { id: 1000, executedTimestamp: now - 5000 },
        { id: 999, executedTimestamp: now - 5001 },
      ),
    },
    returns: expect.toSatisfy((trades) => trades.length === 1001 && trades[0].id === '1000'),
  },
  'transfers of one currency are picked out of all, and the history ends where it is to': {
    // The transfer request names no token, so the currency and then the limit are applied to the
    // rows received; a size of 1 could miss the match. For withdrawals the limit also works on
    // sorted rows: with a start given, the earlier one at 1.5 seconds wins over 1.6.
    call: async (exchange) => [
      await exchange.fetchTransfers('BTC', undefined, 1),
      await exchange.fetchWithdrawals('USDT', 1000, 1, { until: 2000 }),
    ],
    dialogue: {
      'GET /v3/asset/transfer/history?size=1000': rows(
        { id: 1, token: 'BTC', createdTime: '1' },
        { id: 2, token: 'USDT', createdTime: '2' },
      ),
      'GET /v3/asset/wallet/history?endTime=2000&size=1000&startTime=1000&token=USDT&tokenSide=WITHDRAW&type=BALANCE':
        rows(
          { id: 4, createdTime: '1.6', status: 'FAILED' },
          { id: 3, createdTime: '1.5', status: 'SUCCEEDED' },
        ),
    },
    returns: [[{ id: '1' }], [{ id: '3', status: 'ok' }]],
  },
  'a margin change is never repeated': {
    // Retries are switched on, yet the 503 must surface after one request. The exchange may have
    // acted before failing, and a second attempt could then remove the 5 twice.
    call: (exchange) => exchange.reduceMargin(swap, 5),
    settings: { options: { maxRetriesOnFailure: 2 } },
    dialogue: { 'POST /v3/isolatedMargin/margin': reply({ status: 503 }) },
    body: {
      symbol: 'PERP_BTC_USDT',
      positionSide: 'BOTH',
      adjustToken: 'USDT',
      adjustAmount: '5',
      action: 'REMOVE',
    },
    throws: new ExchangeNotAvailable(),
  },
  'a request of the first version is signed over its form': {
    // The signed text is the form, a bar and the timestamp, without method or path. Keys are
    // sorted, so order_id precedes symbol although it was passed second.
    call: (exchange) => exchange.v1PrivateDeleteOrder({ symbol: 'PERP_BTC_USDT', order_id: 7 }),
    dialogue: { 'DELETE /v1/order': { success: true } },
    body: 'order_id=7&symbol=PERP_BTC_USDT',
    headers: signed(`order_id=7&symbol=PERP_BTC_USDT|${now}`),
  },
  'a withdrawal names the network as the exchange does': {
    // TRC20 goes out as TRON and comes back as TRC20. The answer has only an id, so the amount in
    // the result is that of the call.
    call: (exchange) => exchange.withdraw('USDT', 20, 'TAddress', 'memo', { network: 'TRC20' }),
    dialogue: { 'POST /v3/asset/wallet/withdraw': ok({ withdrawId: '31' }) },
    body: { token: 'USDT', amount: 20, address: 'TAddress', extra: 'memo', network: 'TRON' },
    returns: {
      id: '31',
      type: 'withdrawal',
      status: 'pending',
      network: 'TRC20',
      amount: 20,
      timestamp: now,
    },
  },
  'the only network of a currency needs no choice, and its address tells it': {
    // No network is passed; the single entry under USDT supplies the id TRON for the request and
    // the name TRC20 for the result.
    call: (exchange) => exchange.fetchDepositAddress('USDT'),
    settings: { currencies: { USDT: { id: 'USDT', code: 'USDT', networks: { TRC20: { id: 'TRON' } } } } },
    dialogue: {
      'GET /v3/asset/wallet/deposit?network=TRON&token=USDT': ok({ address: 'TAddress', extra: '' }),
    },
    returns: { address: 'TAddress', network: 'TRC20' },
  },
  'a deposit of a token on a chain counts for its currency': {
    // The chain prefix is dropped from ETH_USDT, leaving USDT as the currency.
    call: (exchange) => exchange.fetchDeposits(),
    dialogue: {
      'GET /v3/asset/wallet/history?tokenSide=DEPOSIT&type=BALANCE': rows({
        token: 'ETH_USDT',
        tokenSide: 'DEPOSIT',
        type: 'BALANCE',
        createdTime: '1700000000.5',
      }),
    },
    returns: [{ currency: 'USDT', type: 'deposit', timestamp: 1700000000500 }],
  },
  'a short position gains when the price falls': {
    // The sign of the holding gives the side, and its size the contracts. Notional is 3 * 90 =
    // 270, and the profit (100 - 90) * 3 = 30.
    call: (exchange) => exchange.fetchPosition(swap),
    dialogue: {
      'GET /v3/futures/positions?symbol=PERP_BTC_USDT': ok({
        positions: [{ holding: -3, averageOpenPrice: 100, markPrice: 90, positionSide: 'BOTH' }],
      }),
    },
    returns: { side: 'short', contracts: 3, notional: 270, unrealizedPnl: 30, hedged: false },
  },
  'each side may have a leverage of its own': {
    // The details cover only the long side, so it gets 10 and the short side falls back to the
    // general 20.
    call: (exchange) => exchange.fetchLeverage(swap),
    dialogue: {
      'GET /v3/futures/leverage?marginMode=CROSS&positionMode=ONE_WAY&symbol=PERP_BTC_USDT': ok({
        leverage: 20,
        details: [{ positionSide: 'LONG', leverage: 10 }],
      }),
    },
    returns: { longLeverage: 10, shortLeverage: 20 },
  },
  'a funding rate needs its row': {
    // An empty list raises an error rather than yielding a rate without values.
    call: (exchange) => exchange.fetchFundingRate(swap),
    dialogue: { 'GET /v3/public/fundingRate?symbol=PERP_BTC_USDT': rows() },
    throws: new NullResponse(),
  },
  'a text counts before the code, and an unknown refusal is still one': {
    call: async (exchange) => {
      // Comparing constructors checks the exact class, so a subclass of ExchangeError would not
      // pass for it.
      const ask = () => exchange.setLeverage(5).catch((error) => error.constructor);
      // The calls must run one after the other, since the answers are handed out in turn.
      return [await ask(), await ask()];
    },
    dialogue: {
      'POST /v3/spotMargin/leverage': inTurn(
        { success: false, code: -1003, message: 'under maintenance' },
        { success: false, code: 42 },
      ),
    },
    returns: [OnMaintenance, ExchangeError],
  },
  'an order is gone only where the exchange says so, and a doubtful one is not refused': {
    call: async (exchange) => {
      const seen = [];
      // The first two refusals share the code -1006 and differ only in text, so the message
      // decides between OrderNotFound and BadRequest. An order still being processed must not
      // count as gone.
      for (let cancel = 0; cancel < 4; cancel++) {
        seen.push(await exchange.cancelOrder('7', swap).catch((error) => error.constructor));
      }
      // Code 302311 says the request is still in progress, so it becomes OperationFailed: the
      // order may yet exist, and a caller must not take it for rejected.
      for (let order = 0; order < 4; order++) {
        const placed = exchange.createOrder(swap, 'limit', 'buy', 1, 100);
        seen.push(await placed.catch((error) => error.constructor));
      }
      // Holds the four cancel results first and then the four order results, in the same order as
      // the expected classes.
      return seen;
    },
    dialogue: {
      'DELETE /v3/trade/order?*': inTurn(
        refused(-1006, 'The order can not be found.'),
        refused(-1006, 'The order is processing'),
        refused(317174, 'The order is processing'),
        refused(317184, 'The order cannot be found, or it is already completed.'),
      ),
      'POST /v3/trade/order': inTurn(
        refused(-1007, 'The data already exists or your request is duplicated.'),
        refused(302140, 'The order price is too small.'),
        refused(302311, 'This request is currently being processed.'),
        refused(302102, 'Your margin is insufficient! Please liquidate assets.'),
      ),
    },
    returns: [
      OrderNotFound,
      BadRequest,
      OperationFailed,
      OrderNotFound,
      DuplicateOrderId,
      ExchangeError,
      OperationFailed,
      InsufficientFunds,
    ],
  },
});
