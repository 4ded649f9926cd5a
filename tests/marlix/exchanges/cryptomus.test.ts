import { createHash } from 'node:crypto';
import { ExchangeError, InsufficientFunds, InvalidOrder } from '../../../marlix/base/errors.ts';
import { cryptomus } from '../../../marlix/exchanges/cryptomus.ts';
import { inTurn, reply, testAdapter } from '../harness.ts';

const credentials = { uid: 'user', secret: 'secret' };
const markets = [{ id: 'BTC_USDT', symbol: 'BTC/USDT' }];
const signed = (body: string) => ({
  userid: 'user',
  sign: createHash('md5')
    .update(`${btoa(body)}secret`)
    .digest('hex'),
});
const sent = { market: 'BTC_USDT', tag: 'marlix' };

testAdapter(cryptomus, credentials, undefined, {
  'the balance road loads currencies and markets, whose "quote" terms are those of the amount': {
    call: async (exchange) => [
      await exchange.fetchBalance(),
      exchange.market('BTC/USDT'),
      exchange.currency('USDT'),
    ],
    dialogue: {
      'GET /v1/exchange/market/assets': {
        result: [
          { currency_code: 'USDT', network_code: 'tron', can_withdraw: true, min_withdraw: '10' },
          { currency_code: 'USDT', network_code: 'eth', can_withdraw: false, min_withdraw: '5' },
        ],
      },
      'GET /v2/user-api/exchange/markets': {
        result: [{ symbol: 'BTC_USDT', quotePrec: 6, basePrec: 2, quoteMinSize: '0.001' }],
      },
      'GET /v2/user-api/exchange/account/balance': {
        result: [{ ticker: 'BTC', available: '1', held: '0.5' }],
      },
    },
    headers: signed(''),
    returns: [
      { BTC: { free: 1, used: 0.5, total: 1.5 } },
      { precision: { amount: 0.000001, price: 0.01 }, limits: { amount: { min: 0.001 } } },
      {
        withdraw: true,
        limits: { withdraw: { min: 5 } },
        networks: { TRC20: { id: 'tron' }, ERC20: { withdraw: false } },
      },
    ],
  },
});

testAdapter(cryptomus, credentials, markets, {
  'a market buy names what it spends, other orders their quantity': {
    call: async (exchange) => {
      await exchange.createOrder('BTC/USDT', 'market', 'buy', 0.1, 3);
      await exchange.createOrder('BTC/USDT', 'market', 'sell', 0.1, 3);
      return exchange.createOrder('BTC/USDT', 'limit', 'buy', 0.1, 3, { clientOrderId: 'c1' });
    },
    dialogue: {
      'POST /v2/user-api/exchange/orders/market': inTurn(
        reply({ expects: { body: { ...sent, direction: 'buy', value: '0.3' } }, body: { order_id: 'o1' } }),
        reply({
          expects: { body: { ...sent, direction: 'sell', quantity: '0.1' } },
          body: { order_id: 'o2' },
        }),
      ),
      'POST /v2/user-api/exchange/orders': { order_id: 'o3' },
    },
    body: { ...sent, direction: 'buy', client_order_id: 'c1', quantity: '0.1', price: 3 },
    returns: { id: 'o3', symbol: 'BTC/USDT' },
  },
  'a cancel signs its empty body': {
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'DELETE /v2/user-api/exchange/orders/o1': { success: true } },
    body: '{}',
    headers: { ...signed('{}'), 'content-type': 'application/json' },
  },
  'the fee of an order is that of all its fills': {
    call: (exchange) => exchange.fetchCanceledAndClosedOrders('BTC/USDT'),
    dialogue: {
      'GET /v2/user-api/exchange/orders/history?market=BTC_USDT': {
        result: [
          {
            id: 'o1',
            state: 'completed',
            deal: {
              transactions: [
                { filledPrice: '100', fee: '0.1', feeCurrency: 'USDT' },
                { filledPrice: '101', fee: '0.2', feeCurrency: 'USDT' },
              ],
            },
          },
        ],
      },
    },
    returns: [{ id: 'o1', status: 'closed', price: 100, fee: { cost: 0.3, currency: 'USDT' } }],
  },
  'any code or message is a failure': {
    call: async (exchange) => {
      const failureOf = () => exchange.fetchBalance().catch((error) => error.constructor);
      return [await failureOf(), await failureOf(), await failureOf()];
    },
    dialogue: {
      'GET /v2/user-api/exchange/account/balance': inTurn(
        { code: 6 },
        { message: 'Minimum amount 15 USDT' },
        { code: 0 },
      ),
    },
    returns: [InsufficientFunds, InvalidOrder, ExchangeError],
  },
});
