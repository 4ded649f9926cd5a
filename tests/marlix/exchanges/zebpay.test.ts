import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadResponse,
  DDoSProtection,
  ExchangeError,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { zebpay } from '../../../marlix/exchanges/zebpay/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const signed = (text: string) => ({
  'x-auth-apikey': 'key',
  'x-auth-signature': createHmac('sha256', 'secret').update(text).digest('hex'),
});
const ok = (data: unknown) => ({ statusCode: 200, statusDescription: 'OK', data });
const timestamp = String(now);

const [spot, swap] = ['BTC/INR', 'BTC/INR:INR'];
const markets = [
  { id: 'BTC-INR', symbol: spot },
  { id: 'BTCINR', symbol: swap },
];
const pair = { baseAsset: 'BTC', quoteAsset: 'INR', lotSz: '0.001' };

testAdapter(zebpay, credentials, undefined, {
  'a balance loads currencies and the markets of both hosts': {
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets, exchange.currencies],
    dialogue: {
      'GET /api/v2/ex/currencies': ok([
        {
          currency: 'BTC',
          precision: 8,
          chains: [
            { chainId: 'BTC', isDepositEnabled: true, withdrawalFee: '2' },
            { chainId: 'BEP20', isWithdrawEnabled: true, withdrawalFee: '1' },
          ],
        },
      ]),
      'GET https://sapi.zebpay.com/api/v2/ex/exchangeInfo': ok({ symbols: [{ ...pair, symbol: 'BTC-INR' }] }),
      'GET https://futuresbe.zebpay.com/api/v1/market/markets': ok({
        symbols: [{ ...pair, symbol: 'BTCINR', status: 'Open' }],
      }),
      [`GET /api/v2/account/balance?timestamp=${now}`]: ok([{ currency: 'BTC', total: '3', free: '2' }]),
    },
    headers: signed(`timestamp=${now}`),
    returns: [
      { BTC: { free: 2, used: 1, total: 3 } },
      { [spot]: { precision: { amount: 0.001 } }, [swap]: { linear: true, settle: 'INR', active: true } },
      { BTC: { active: true, fee: 1, networks: { BTC: { active: false } } } },
    ],
  },
});

const swapCancel = `{"clientOrderId":"c1","symbol":"BTCINR","timestamp":"${now}"}`;

testAdapter(zebpay, credentials, markets, {
  'a spot market order is sized by its cost': {
    call: (exchange) =>
      exchange.createOrder(spot, 'market', 'sell', 1, undefined, { cost: 100.009, clientOrderId: 'c1' }),
    dialogue: { 'POST /api/v2/ex/orders': ok({ orderId: 7 }) },
    body: {
      symbol: 'BTC-INR',
      side: 'SELL',
      type: 'MARKET',
      clientOrderId: 'c1',
      timeInForce: 'GTC',
      quoteOrderAmount: '100',
      timestamp,
    },
    returns: { id: '7', symbol: spot },
  },
  'the exits of a swap go out rounded, as numbers': {
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'sell', 1, undefined, {
        stopLossPrice: 90.004,
        takeProfitPrice: 110,
      }),
    dialogue: { 'POST /api/v1/trade/order/addTPSL': ok({ clientOrderId: 'c1' }) },
    body: {
      symbol: 'BTCINR',
      side: 'SELL',
      formType: 'ORDER_FORM',
      amount: 1,
      marginAsset: 'INR',
      takeProfitPrice: 110,
      stopLossPrice: 90,
      timestamp,
    },
    returns: { id: 'c1' },
  },
  'a swap order is cancelled by its client id, in a signed body': {
    call: (exchange) => exchange.cancelOrderWithClientOrderId('c1', swap),
    dialogue: { 'DELETE /api/v1/trade/order': ok({ clientOrderId: 'c1', status: 'CANCELED' }) },
    body: swapCancel,
    headers: signed(swapCancel),
    returns: { status: 'canceled', symbol: swap },
  },
  'a spot order is not': {
    call: (exchange) => exchange.cancelOrderWithClientOrderId('c1', spot),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'the orders of one market cannot be cancelled alone': {
    call: (exchange) => exchange.cancelAllOrders(spot),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an empty answer is no cancel of all orders': {
    call: async (exchange) => [
      await exchange.cancelAllOrders(),
      await exchange.cancelAllOrders().catch((error) => error.constructor),
    ],
    dialogue: { 'DELETE /api/v2/ex/orders/cancelAll?*': inTurn(ok([]), '') },
    returns: [[{}], BadResponse],
  },
  'a limit order on spot is not sent without its price': {
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'of the trades of all swaps those of the symbol are left, each with its order': {
    call: (exchange) => exchange.fetchMyTrades(swap),
    dialogue: {
      'GET /api/v1/trade/history?*': ok({
        items: [
          { id: 't1', order: 'o1', symbol: 'BTCINR' },
          { id: 't2', order: 'o2', symbol: 'GONEINR' },
        ],
      }),
    },
    returns: [{ id: 't1', order: 'o1' }],
  },
  'spot candles come by minutes, within a range, and may be timed in seconds': {
    call: (exchange) => exchange.fetchOHLCV(spot, '4h', now - 9, undefined, { until: now }),
    dialogue: {
      [`GET /api/v2/market/klines?symbol=BTC-INR&interval=240&startTime=${now - 9}&endTime=${now}`]: ok([
        [now - 5, '1', '4', '1', '2', '7'],
        [1800000000, '2', '4', '1', '2', '7'],
      ]),
    },
    returns: [
      [now - 5, 1, 4, 1, 2, 7],
      [1800000000000, 2, 4, 1, 2, 7],
    ],
  },
  'the futures wallet may be keyed by currency, and open swap orders may stand under items': {
    call: async (exchange) => [
      await exchange.fetchBalance({ type: 'swap' }),
      await exchange.fetchOpenOrders(swap),
    ],
    dialogue: {
      'GET /api/v1/wallet/balance?*': ok({ INR: { total: 100, free: 60 } }),
      'GET /api/v1/trade/order/open-orders?*': ok({
        items: [{ clientOrderId: 'c1', side: 'BUY', type: 'LIMIT', status: 'PARTIALLY_FILLED' }],
      }),
    },
    returns: [{ INR: { used: 40 } }, [{ id: 'c1', side: 'buy', type: 'limit', status: 'open' }]],
  },
  'a margin change names the unified symbol': {
    call: (exchange) => exchange.reduceMargin(swap, 50),
    dialogue: { 'POST /api/v1/trade/reduceMargin': ok({ amount: 49, code: 'INR', status: 'ok' }) },
    returns: { symbol: swap, amount: 50, direction: 'out' },
  },
  'a failure that no table knows is still one': {
    call: async (exchange) => {
      const ask = () => exchange.setLeverage(5, swap).catch((error) => error.constructor);
      return [await ask(), await ask(), await ask(), await ask()];
    },
    dialogue: {
      'POST /api/v1/trade/update/userLeverage': inTurn(
        { code: 3013, msg: 'gone' },
        { statusCode: 422, statusDescription: 'no' },
        reply({ status: 418, body: { msg: 'no' } }),
        reply({ status: 402, body: { msg: 'no' } }),
      ),
    },
    returns: [OrderNotFound, ExchangeError, DDoSProtection, ExchangeError],
  },
});
