import { createHmac } from 'node:crypto';
import {
  ExchangeError,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { indodax } from '../../../marlix/exchanges/indodax/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  {
    id: 'btcidr',
    symbol: 'BTC/IDR',
    baseId: 'btc',
    quoteId: 'idr',
    precision: { amount: 1e-8, price: 1000, cost: 1 },
  },
  { id: 'usdtidr', symbol: 'USDT/IDR', baseId: 'usdt', quoteId: 'idr' },
];
const PRIVATE = 'POST https://indodax.com/tapi';
const ok = (data: unknown) => ({ success: 1, return: data });
const form = (method: string, fields: string) =>
  `method=${method}&timestamp=${now}&recvWindow=5000&${fields}`;
const placed = (fields: string) =>
  reply({ expects: { body: form('trade', `pair=btcidr&${fields}`) }, body: ok({ order_id: 7 }) });
const limitBuy = form('trade', 'pair=btcidr&type=buy&price=100000001&idr=50000000.5&btc=0.5');
const addresses = ok({ address: { usdt: '0xabc', btc: '' }, network: { usdt: 'bep20,trc20' } });
const second = Math.floor(now / 1000);

testAdapter(indodax, credentials, undefined, {
  "the exchange's base currency is the quote": {
    call: async (exchange) => [await exchange.fetchBalance(), exchange.markets],
    dialogue: {
      'GET /api/pairs': [
        {
          id: 'stridr',
          traded_currency: 'str',
          base_currency: 'idr',
          price_round: 2,
          volume_precision: 0,
          is_maintenance: 1,
        },
      ],
      [PRIVATE]: ok({ server_time: 7, balance: { str: '2' }, balance_hold: { str: '1' } }),
    },
    returns: [
      { timestamp: 7000, XLM: { free: 2, used: 1, total: 3 } },
      { 'XLM/IDR': { active: false, precision: { amount: 1e-8, price: 0.01, cost: 1 } } },
    ],
  },
});

testAdapter(indodax, credentials, markets, {
  'a limit buy names both quantities; the form is signed': {
    call: (exchange) => exchange.createOrder('BTC/IDR', 'limit', 'buy', 0.5, 100_000_001),
    dialogue: { [PRIVATE]: ok({ order_id: 7 }) },
    body: limitBuy,
    headers: { key: 'key', sign: createHmac('sha512', 'secret').update(limitBuy).digest('hex') },
    returns: { id: '7' },
  },
  'a market order says so; a purchase names what it spends, a sale its amount': {
    call: async (exchange) => {
      await exchange.createOrder('BTC/IDR', 'market', 'buy', 0.5, 100_000_001);
      await exchange.createOrder('BTC/IDR', 'market', 'buy', 0.5, undefined, { cost: 1_000_000 });
      await exchange.createOrder('BTC/IDR', 'market', 'sell', 0.5, 100);
    },
    dialogue: {
      [PRIVATE]: inTurn(
        placed('type=buy&order_type=market&idr=50000000'),
        placed('type=buy&order_type=market&idr=1000000'),
        placed('type=sell&order_type=market&btc=0.5'),
      ),
    },
  },
  'a cancel names the side': {
    call: (exchange) => exchange.cancelOrder('7', 'BTC/IDR', { side: 'buy' }),
    dialogue: { [PRIVATE]: ok({ order_id: 7, pair: 'btc_idr', type: 'buy' }) },
    body: form('cancelOrder', 'order_id=7&pair=btcidr&type=buy'),
    returns: { id: '7', symbol: 'BTC/IDR', status: 'canceled' },
  },
  'a purchase tells its cost, a sale its amount; times are seconds': {
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      [PRIVATE]: ok({
        orders: {
          btc_idr: [
            { order_id: '1', submit_time: '7', type: 'buy', order_rp: '5000' },
            { order_id: '2', submit_time: '8', type: 'sell', order_btc: '3', remain_btc: '1' },
          ],
        },
      }),
    },
    returns: [
      { symbol: 'BTC/IDR', timestamp: 7000, status: 'open', cost: 5000, amount: undefined },
      { amount: 3, filled: 2 },
    ],
  },
  'tickers are keyed with an underscore': {
    call: (exchange) => exchange.fetchTickers(['BTC/IDR']),
    dialogue: { 'GET /api/ticker_all': { tickers: { btc_idr: { buy: '9', vol_btc: '2', vol_idr: '20' } } } },
    returns: { 'BTC/IDR': { bid: 9, baseVolume: 2, quoteVolume: 20 } },
  },
  'candles reach back from now': {
    call: (exchange) => exchange.fetchOHLCV('BTC/IDR', '1h'),
    dialogue: {
      [`GET /tradingview/history_v2?to=${second}&tf=60&symbol=btcidr&from=${second - 3_600_001}`]: [
        { Time: 7, Open: 1, High: 4, Low: 0.5, Close: 2, Volume: '9' },
      ],
    },
    returns: [[7000, 1, 4, 0.5, 2, 9]],
  },
  'a withdrawal with an id is done, although its answer has no `return`': {
    call: (exchange) => exchange.withdraw('BTC', 2, 'bc1abc', '77'),
    dialogue: { [PRIVATE]: { success: 1, withdraw_id: 'w1', withdraw_amount: '2' } },
    body: form(
      'withdrawCoin',
      `currency=btc&withdraw_amount=2&withdraw_address=bc1abc&request_id=${now}&withdraw_memo=77`,
    ),
    returns: { id: 'w1', type: 'withdrawal', currency: 'BTC', amount: 2 },
  },
  'its network cannot be chosen': {
    call: (exchange) => exchange.withdraw('USDT', 2, '0xabc', undefined, { network: 'TRC20' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a transaction has the currency of its list': {
    call: (exchange) => exchange.fetchDepositsWithdrawals(),
    dialogue: {
      [PRIVATE]: ok({
        withdraw: { btc: [{ withdraw_id: 'w1', submit_time: '8', fee: '1' }] },
        deposit: { idr: [{ deposit_id: 'd1', success_time: '7', status: 'success' }] },
      }),
    },
    returns: [
      { type: 'deposit', currency: 'IDR', status: 'ok' },
      { type: 'withdrawal', currency: 'BTC', fee: { currency: 'BTC', cost: 1 } },
    ],
  },
  'one address may serve several networks': {
    call: async (exchange) => [
      await exchange.fetchDepositAddresses(),
      await exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    ],
    dialogue: { [PRIVATE]: addresses },
    returns: [{ USDT: { network: ['BSC', 'TRC20'] } }, { address: '0xabc', network: 'TRC20' }],
  },
  'it is not given out for another': {
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'ERC20' }),
    dialogue: { [PRIVATE]: addresses },
    throws: new InvalidAddress(),
  },
  'an error is known by its whole text': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { [PRIVATE]: { success: 0, error: 'Insufficient balance.' } },
    throws: new InsufficientFunds(),
  },
  'or by a part of it': {
    call: (exchange) => exchange.createOrder('BTC/IDR', 'limit', 'sell', 1, 1),
    dialogue: { [PRIVATE]: { success: 0, error: 'Minimum order 10.000 IDR' } },
    throws: new InvalidOrder(),
  },
  'a success without content is malformed': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { [PRIVATE]: { success: '1' } },
    throws: new ExchangeError('indodax: malformed response: {"success":"1"}'),
  },
});
