/*
 * Runs the mercado adapter through scripted conversations. In a case, `call` drives the exchange,
 * `dialogue` maps requests to answers, and the other keys state the outcome. The first table gets
 * no markets, so the coin list has to supply them; the second starts from two preset ones. Private
 * calls share one POST path, so the form in the body tells them apart, with a nonce taken from the
 * shared `now`.
 */
import { createHmac } from 'node:crypto';
import { ArgumentsRequired, ExchangeError, InvalidOrder, NotSupported } from '../../../marlix/base/errors.ts';
import { mercado } from '../../../marlix/exchanges/mercado.ts';
import { inTurn, now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'BRLBTC', symbol: 'BTC/BRL' },
  { id: 'BRLXRP', symbol: 'XRP/BRL' },
];
const seconds = Math.floor(now / 1000);
/** Those of 1000 hours. */
const candlesFrom = (from: number) =>
  `GET https://api.mercadobitcoin.net/api/v4/candles?resolution=1h&symbol=BTC-BRL&from=${from}&to=${from + 3_600_000}`;
/**
 * Successes come wrapped in `response_data`; the error case below does without this, as
 * `error_message` stands outside.
 */
const answer = (response_data: unknown) => ({ 'POST /tapi/v3/': { response_data } });
/**
 * Compared as a whole, so the order of fields counts. A call without fields writes its body
 * itself, or an ampersand would be left at the end.
 */
const form = (method: string, fields: string) => `tapi_method=${method}&tapi_nonce=${seconds}&${fields}`;
const orderBody = form('place_sell_order', 'coin_pair=BRLBTC&limit_price=10.13&quantity=2');

testAdapter(mercado, credentials, undefined, {
  'each coin has a market in BRL': {
    // The balance must be awaited before `exchange.markets` is spread, because that call loads
    // them. Used is 3 - 2 = 1.
    call: async (exchange) => ({ balance: await exchange.fetchBalance(), ...exchange.markets }),
    dialogue: {
      'GET https://www.mercadobitcoin.net/api/coins': ['ETH', 'ADA'],
      ...answer({ balance: { eth: { available: '2', total: '3' } } }),
    },
    returns: {
      'ETH/BRL': {
        id: 'BRLETH',
        precision: { amount: 1e-8, price: 1e-5 },
        limits: { amount: { min: 0.01 } },
      },
      'ADA/BRL': { limits: { amount: { min: undefined } } },
      balance: { ETH: { free: 2, used: 1, total: 3 } },
    },
  },
});

testAdapter(mercado, credentials, markets, {
  'the form names the operation, and is signed as a query': {
    call: (exchange) => exchange.createOrder('BTC/BRL', 'limit', 'sell', 2, 10.126),
    dialogue: answer({ order: { order_id: 7 } }),
    body: orderBody,
    headers: {
      'tapi-id': 'key',
      'tapi-mac': createHmac('sha512', 'secret').update(`/tapi/v3/?${orderBody}`).digest('hex'),
    },
    returns: { id: '7' },
  },
  'no parameter chooses another operation, and the nonce grows within a second': {
    // Both calls fall in one second, so the second takes `seconds + 1`. The caller's `tapi_method`
    // is dropped, or a read could become a withdrawal.
    call: async (exchange) => {
      await exchange.fetchBalance();
      return exchange.fetchBalance({ tapi_method: 'withdraw_coin' });
    },
    dialogue: { 'POST /tapi/v3/': inTurn({}, {}) },
    body: `tapi_method=get_account_info&tapi_nonce=${seconds + 1}`,
  },
  'a market buy spends amount times price': {
    // In floating point 0.1 * 3 is 0.30000000000000004, but the form must say 0.3.
    call: (exchange) => exchange.createOrder('BTC/BRL', 'market', 'buy', 0.1, 3),
    dialogue: answer({ order: { order_id: 7 } }),
    body: form('place_market_buy_order', 'coin_pair=BRLBTC&cost=0.3'),
  },
  'and needs that price': {
    call: (exchange) => exchange.createOrder('BTC/BRL', 'market', 'buy', 2),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'an order counts in numbers and seconds': {
    // Type 2 is a sale, whose fee is in BRL; status 4 is closed, and second 5 becomes 5000 ms.
    call: (exchange) => exchange.fetchOrder('7', 'BTC/BRL'),
    dialogue: answer({
      order: { order_id: 7, order_type: 2, status: 4, created_timestamp: '5', quantity: '2', fee: '0.1' },
    }),
    returns: { side: 'sell', status: 'closed', timestamp: 5000, fee: { cost: 0.1, currency: 'BRL' } },
  },
  'a purchase pays its fee in the coin, at a rate in percent': {
    // A rate of 0.30 percent is 0.003, and 2 coins times 0.003 give the fee of 0.006 BTC.
    call: (exchange) => exchange.fetchOrder('7', 'BTC/BRL'),
    dialogue: answer({
      order: {
        order_id: 7,
        order_type: 1,
        fee: '0.006',
        operations: [{ operation_id: 1, quantity: '2', price: '5', fee_rate: '0.30' }],
      },
    }),
    returns: {
      fee: { cost: 0.006, currency: 'BTC' },
      trades: [{ order: '7', side: 'buy', fee: { rate: 0.003, cost: 0.006, currency: 'BTC' } }],
    },
  },
  'own trades are the operations of orders': {
    // The form has no start, so `since` is applied to the answer: second 1 is 1000 ms and falls
    // out before 2000. Seconds 2 and 3 are then put in order of time.
    call: (exchange) => exchange.fetchMyTrades('BTC/BRL', 2000),
    dialogue: answer({
      orders: [[3], [1, 2]].map((times) => ({
        operations: times.map((time) => ({
          operation_id: time,
          executed_timestamp: time,
          quantity: 2,
          price: 5,
        })),
      })),
    }),
    body: form('list_orders', 'coin_pair=BRLBTC&has_fills=true'),
    returns: [{ id: '2', symbol: 'BTC/BRL', cost: 10 }, { id: '3' }],
  },
  'a range of trades stands in the path': {
    // The start of 1500 ms is cut to second 1, while `to` is taken in seconds already.
    call: (exchange) => exchange.fetchTrades('BTC/BRL', 1500, undefined, { to: 9 }),
    dialogue: { 'GET /api/BTC/trades/1/9': [{ tid: 1, date: 2, type: 'buy' }] },
    returns: [{ id: '1', timestamp: 2000 }],
  },
  'it cannot have an end alone': {
    call: (exchange) => exchange.fetchTrades('BTC/BRL', undefined, undefined, { to: 9 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'candles come in columns': {
    // Ten candles of 3600 seconds from second 1 end at 36001.
    call: (exchange) => exchange.fetchOHLCV('BTC/BRL', '1h', 1000, 10),
    dialogue: {
      'GET https://api.mercadobitcoin.net/api/v4/candles?resolution=1h&symbol=BTC-BRL&from=1&to=36001': {
        t: [1],
        o: ['1'],
        h: ['4'],
        l: ['0.5'],
        c: ['2'],
        v: ['7'],
      },
    },
    returns: [[1000, 1, 4, 0.5, 2, 7]],
  },
  'and page by page': {
    // A page spans 1000 hours, so the second starts 500 hours before now, where the first ends. An
    // empty first page must not stop the walk.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/BRL', '1h', now - 1500 * 3_600_000, undefined, { paginate: true }),
    dialogue: {
      [candlesFrom(seconds - 1500 * 3600)]: {},
      [candlesFrom(seconds - 500 * 3600)]: {},
    },
    returns: [],
  },
  'a withdrawal has ten decimals': {
    call: (exchange) => exchange.withdraw('XRP', 0.1, 'rabc', '77', { tx_fee: '1' }),
    dialogue: answer({ withdrawal: { id: 5 } }),
    body: form('withdraw_coin', 'coin=XRP&quantity=0.1000000000&address=rabc&destination_tag=77&tx_fee=1'),
    returns: { id: '5', currency: 'XRP' },
  },
  'XRP needs a tag': {
    call: (exchange) => exchange.withdraw('XRP', 1, 'rabc', undefined, { tx_fee: '1' }),
    dialogue: {},
    throws: new ArgumentsRequired(
      'mercado withdraw() requires a tag argument or destination_tag parameter to withdraw XRP',
    ),
  },
  'no other coin can have one': {
    call: (exchange) => exchange.withdraw('BTC', 1, '1abc', '77', { tx_fee: '1' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an error may come with the status 200': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /tapi/v3/': { error_message: 'Invalid nonce' } },
    throws: new ExchangeError('mercado {"error_message":"Invalid nonce"}'),
  },
});
