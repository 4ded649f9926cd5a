/*
 * Checks the bitbank adapter in two runs: the first starts without markets and must load them, the
 * second gets them ready made, so that its dialogues hold just the requests under test. Private
 * calls go to relative paths and are signed, while candles and past trades come from dated files
 * on the public host. A reply counts as good when success is 1 and data is present; otherwise its
 * code selects the error.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  ExchangeError,
  ExchangeNotAvailable,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { bitbank } from '../../../marlix/exchanges/bitbank.ts';
import { now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * Precision is given as step sizes here, not as digits: amounts move by 0.0001 and prices by 1.
 */
const markets = [{ id: 'btc_jpy', symbol: 'BTC/JPY', precision: { amount: 0.0001, price: 1 } }];
/**
 * Wraps data in the envelope of a successful reply.
 */
const ok = (data: unknown) => ({ success: 1, data });
/**
 * The signed text is the nonce followed by the path with its query for a GET, or by the body for a
 * POST.
 */
const signed = (text: string) => ({
  'access-key': 'key',
  'access-nonce': `${now}`,
  'access-signature': createHmac('sha256', 'secret').update(`${now}${text}`).digest('hex'),
});
/**
 * Kept as text, since the signature depends on the exact order of the keys and on the numbers
 * being strings.
 */
const limitSale = '{"pair":"btc_jpy","amount":"0.1234","side":"sell","type":"limit","price":"101"}';

testAdapter(bitbank, credentials, undefined, {
  'the balance loads the markets first': {
    // market() is called after the balance has been awaited, because it relies on the markets
    // which that call loaded. Digits turn into steps: 4 gives 0.0001 and 0 gives 1.
    call: async (exchange) => [await exchange.fetchBalance(), exchange.market('BTC/JPY')],
    dialogue: {
      'GET https://api.bitbank.cc/v1/spot/pairs': ok({
        pairs: [
          {
            name: 'btc_jpy',
            base_asset: 'btc',
            quote_asset: 'jpy',
            amount_digits: 4,
            price_digits: 0,
            maker_fee_rate_quote: '-0.0002',
          },
        ],
      }),
      'GET /v1/user/assets': ok({
        assets: [{ asset: 'btc', free_amount: '1', locked_amount: '2', onhand_amount: '3' }],
      }),
    },
    headers: signed('/v1/user/assets'),
    returns: [
      { BTC: { free: 1, used: 2, total: 3 } },
      { maker: -0.0002, precision: { amount: 0.0001, price: 1 } },
    ],
  },
});

testAdapter(bitbank, credentials, markets, {
  'a GET signs its query, in which the start is in seconds': {
    // 1999 ms is cut down to 1 s, so no order after the start is missed. The limit of 5 is not
    // sent; count stays at 100.
    call: (exchange) => exchange.fetchOpenOrders('BTC/JPY', 1999, 5),
    dialogue: { 'GET /v1/user/spot/active_orders?pair=btc_jpy&count=100&since=1': ok({ orders: [] }) },
    headers: signed('/v1/user/spot/active_orders?pair=btc_jpy&count=100&since=1'),
  },
  'own trades from a time on are asked for in milliseconds, the oldest first': {
    // Unlike the open orders, this query takes the start unchanged: 1500 stays 1500.
    call: (exchange) => exchange.fetchMyTrades('BTC/JPY', 1500),
    dialogue: { 'GET /v1/user/spot/trade_history?pair=btc_jpy&since=1500&order=asc': ok({ trades: [] }) },
  },
  'a POST signs its body alone': {
    // The amount is truncated to its step, 0.12349 to 0.1234, while the price is rounded, 100.6 to
    // 101. The remainder is 1 - 0.25 = 0.75, and a partially filled order still counts as open.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'limit', 'sell', 0.12349, 100.6),
    dialogue: {
      'POST /v1/user/spot/order': ok({
        order_id: 7,
        pair: 'btc_jpy',
        status: 'PARTIALLY_FILLED',
        start_amount: '1',
        executed_amount: '0.25',
      }),
    },
    body: limitSale,
    headers: signed(limitSale),
    returns: { id: '7', status: 'open', remaining: 0.75 },
  },
  'a stop-limit order sends its price, and is open while it waits': {
    // trigger_price passes from the params into the body as it is. INACTIVE must not be read as
    // closed, as the order is still waiting for its trigger.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'stop_limit', 'sell', 1, 90, { trigger_price: '95' }),
    dialogue: { 'POST /v1/user/spot/order': ok({ order_id: 7, status: 'INACTIVE' }) },
    body: {
      pair: 'btc_jpy',
      amount: '1',
      side: 'sell',
      type: 'stop_limit',
      price: '90',
      trigger_price: '95',
    },
    returns: { status: 'open' },
  },
  'a limit order has a price': {
    // The empty dialogue shows that the error is raised before a request goes out.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'limit', 'sell', 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'long candles are asked for by year, also while a market has none of the last': {
    // The 2024 file of the daily candles fails with code 10000, but this counts as an empty year
    // because the 2025 file answers. Each row is turned round, from time last to time first.
    call: async (exchange) => [
      await exchange.fetchOHLCV('BTC/JPY', '4h', Date.UTC(2024, 5, 1)),
      await exchange.fetchOHLCV('BTC/JPY', '1d'),
    ],
    dialogue: {
      'GET https://public.bitbank.cc/btc_jpy/candlestick/4hour/2024': ok({ candlestick: [] }),
      'GET https://public.bitbank.cc/btc_jpy/candlestick/1day/2024': { success: 0, data: { code: 10000 } },
      'GET https://public.bitbank.cc/btc_jpy/candlestick/1day/2025': ok({
        candlestick: [{ ohlcv: [['1', '4', '0.5', '2', '7', Date.UTC(2025, 0, 1)]] }],
      }),
    },
    returns: [[], [[Date.UTC(2025, 0, 1), 1, 4, 0.5, 2, 7]]],
  },
  'a timeframe that the exchange does not know is refused': {
    // The same code 10000 is an error here, since the one file asked for fails and nothing else
    // shows that the timeframe exists.
    call: (exchange) => exchange.fetchOHLCV('BTC/JPY', '3m', Date.UTC(2024, 5, 1), 1),
    dialogue: {
      'GET https://public.bitbank.cc/btc_jpy/candlestick/3m/20240601': { success: 0, data: { code: 10000 } },
    },
    throws: new BadRequest(),
  },
  'candles are asked for by date, up to the newest, and their time comes last': {
    // Files hold whole days, so rows before the computed start are dropped: midnight of 1 January
    // goes, 12:00 stays.
    call: (exchange) => exchange.fetchOHLCV('BTC/JPY'),
    dialogue: {
      'GET https://public.bitbank.cc/btc_jpy/candlestick/1min/20250101': ok({
        candlestick: [
          {
            ohlcv: [
              ['1', '1', '1', '1', '1', Date.UTC(2025, 0, 1)],
              ['1', '4', '0.5', '2', '7', Date.UTC(2025, 0, 1, 12)],
            ],
          },
        ],
      }),
      'GET https://public.bitbank.cc/btc_jpy/candlestick/1min/20250102': ok({
        candlestick: [{ ohlcv: [['2', '2', '2', '2', '3', Date.UTC(2025, 0, 2, 3)]] }],
      }),
    },
    returns: [
      [Date.UTC(2025, 0, 1, 12), 1, 4, 0.5, 2, 7],
      [Date.UTC(2025, 0, 2, 3), 2, 2, 2, 2, 3],
    ],
  },
  'candles end where they are to, in the file of the next date': {
    // The end is inclusive, which is why the file of 2 June is needed for its midnight candle
    // alone. Of the hours 22, 23, 0 and 1, just 23 and 0 lie within the range, though the limit
    // would allow 5.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/JPY', '1h', Date.UTC(2024, 5, 1, 23), 5, { until: Date.UTC(2024, 5, 2) }),
    dialogue: {
      'GET https://public.bitbank.cc/btc_jpy/candlestick/1hour/20240601': ok({
        candlestick: [
          { ohlcv: [22, 23].map((hour) => ['1', '1', '1', '1', '1', Date.UTC(2024, 5, 1, hour)]) },
        ],
      }),
      'GET https://public.bitbank.cc/btc_jpy/candlestick/1hour/20240602': ok({
        candlestick: [{ ohlcv: [0, 1].map((hour) => ['2', '2', '2', '2', '2', Date.UTC(2024, 5, 2, hour)]) }],
      }),
    },
    returns: [
      [Date.UTC(2024, 5, 1, 23), 1, 1, 1, 1, 1],
      [Date.UTC(2024, 5, 2), 2, 2, 2, 2, 2],
    ],
  },
  'past trades are read by date, from the day on that the market opened': {
    // Daily candles are searched year by year for the first one, 31 December 2024, which saves
    // asking for a year of empty days. A day without a file, here 1 January, is skipped instead of
    // ending the walk. Trades within a day are put in ascending order: 2, 1 becomes 1, 2.
    call: (exchange) =>
      exchange.fetchTrades('BTC/JPY', Date.UTC(2023, 11, 30), undefined, { paginate: true }),
    dialogue: {
      'GET https://public.bitbank.cc/btc_jpy/candlestick/1day/2023': { success: 0, data: { code: 10000 } },
      'GET https://public.bitbank.cc/btc_jpy/candlestick/1day/2024': ok({
        candlestick: [{ ohlcv: [['1', '1', '1', '1', '1', Date.UTC(2024, 11, 31)]] }],
      }),
      'GET https://public.bitbank.cc/btc_jpy/transactions/20241231': ok({
        transactions: [2, 1].map((hour) => ({
          transaction_id: hour,
          executed_at: Date.UTC(2024, 11, 31, hour),
        })),
      }),
      'GET https://public.bitbank.cc/btc_jpy/transactions/20250101': { success: 0, data: { code: 10000 } },
      'GET https://public.bitbank.cc/btc_jpy/transactions/20250102': ok({
        transactions: [{ transaction_id: 3, executed_at: Date.UTC(2025, 0, 2, 1) }],
      }),
    },
    returns: [{ id: '1' }, { id: '2' }, { id: '3' }],
  },
  'a known code raises its text': {
    // The reply carries just a number; the message comes from the adapter.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v1/user/assets': { success: 0, data: { code: 20001 } } },
    throws: new AuthenticationError('API authentication failed'),
  },
  'a code that means a failure of the exchange leaves open whether the order was placed': {
    // The error class matters to callers: treating this as a plain refusal and sending the order
    // again could place it twice.
    call: (exchange) => exchange.createOrder('BTC/JPY', 'market', 'sell', 1),
    dialogue: { 'POST /v1/user/spot/order': { success: 0, data: { code: 70011 } } },
    throws: new ExchangeNotAvailable(),
  },
  'success without data is none': {
    // Without this check a balance would be built from nothing.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /v1/user/assets': { success: 1 } },
    throws: new ExchangeError(),
  },
  'a withdrawal that has no transaction yet is known by its uuid': {
    // Two uuids are in play: the one in the params names the destination, the one in the reply
    // becomes the id. A null txid is returned as undefined.
    call: (exchange) => exchange.withdraw('BTC', 1, '', { uuid: 'destination' }),
    dialogue: { 'POST /v1/user/request_withdrawal': ok({ uuid: 'w1', txid: null }) },
    body: { asset: 'BTC', amount: 1, uuid: 'destination' },
    returns: { id: 'w1', txid: undefined },
  },
  'a destination of withdrawals is never given out for deposits': {
    // Refused without a request, so a withdrawal destination cannot be mistaken for an address to
    // pay into.
    call: (exchange) => exchange.fetchDepositAddress('BTC'),
    dialogue: {},
    throws: new NotSupported(),
  },
});
