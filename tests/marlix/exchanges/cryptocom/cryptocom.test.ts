/*
 * Checks how the cryptocom adapter loads its markets, reads balances and public data, and sorts
 * failures into error classes. The first group starts without markets, so its dialogues include
 * the instruments request that loads them. The second group is handed ready markets and needs only
 * the request under test. Failures matter most around orders: an answer that leaves the outcome
 * open must raise another class than a plain refusal.
 */
import {
  AuthenticationError,
  BadRequest,
  BadResponse,
  ExchangeError,
  ExchangeNotAvailable,
  NotSupported,
} from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { cryptocom } from '../../../../marlix/exchanges/cryptocom/index.ts';
import { reply, testAdapter } from '../../harness.ts';
import { credentials, markets, success } from './fixtures.ts';

/**
 * One instrument of each kind, built from its id, its kind and the terms that differ; the map adds
 * what they share. The expiry 1719561600000 is 28 June 2024, which gives the 240628 in the
 * symbols. The last one has a kind the adapter does not know and the same currencies as the spot
 * pair, so it would collide with BTC/USD if it were taken for spot.
 */
const instruments = {
  'GET /exchange/v1/public/get-instruments': success({
    data: [
      ['BTC_USD', 'CCY_PAIR', {}],
      ['BTCUSD-PERP', 'PERPETUAL_SWAP', { expiry_timestamp_ms: 0 }],
      ['BTCUSD-240628', 'FUTURE', { expiry_timestamp_ms: 1719561600000 }],
      [
        'BTCUSD-240628-50000-P',
        'WARRANT',
        { expiry_timestamp_ms: 1719561600000, strike: '50000', put_call: 'PUT' },
      ],
      ['BTCUSD-INDEX', 'NEW_KIND', {}],
    ].map(([symbol, inst_type, terms]) => ({
      symbol,
      inst_type,
      base_ccy: 'BTC',
      quote_ccy: 'USD',
      price_tick_size: '0.01',
      qty_tick_size: '0.00001',
      tradable: true,
      ...(terms as Dict),
    })),
  }),
};

testAdapter(cryptocom, credentials, undefined, {
  'the balance road signs, and adds up two entries of one code': {
    // An isolated position counts as used in full: BTC has 2.5 + 1 = 3.5 in total and 0.5 + 1 =
    // 1.5 in use, which leaves 2 free. USD_STABLE_COIN and USDC are one code, so 10 + 5 = 15 with
    // 1 in use. A network_list of null must not stop the currencies from loading.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'POST /exchange/v1/private/get-currency-networks': success({
        currency_map: { BTC: { full_name: 'Bitcoin', network_list: null } },
      }),
      ...instruments,
      'POST /exchange/v1/private/user-balance': success({
        data: [
          {
            position_balances: [
              { instrument_name: 'BTC', quantity: '2.5', reserved_qty: '0.5' },
              { instrument_name: 'USD_STABLE_COIN', quantity: '10', reserved_qty: '1' },
              { instrument_name: 'USDC', quantity: '5', reserved_qty: '0' },
            ],
            isolated_positions: [
              { position_balances: [{ instrument_name: 'BTC', quantity: '1', reserved_qty: '0' }] },
            ],
          },
        ],
      }),
    },
    headers: { 'content-type': 'application/json' },
    // The second private request within one millisecond.
    body: `{"id":1735787045679,"method":"private/user-balance","params":{},"api_key":"key","sig":"d04ba8e9b373a505c24a2e7dd562d2cd3a68cf055e88d0b93da3b01234868ae5","nonce":"1735787045679"}`,
    returns: { BTC: { free: 2, used: 1.5, total: 3.5 }, USDC: { free: 14, used: 1, total: 15 } },
  },
  'the balance is also read while the list of currencies is out of order': {
    // The currencies only help here, so a server error on their request is passed over and the
    // balance is still asked for.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'POST /exchange/v1/private/get-currency-networks': reply({
        status: 500,
        body: { code: 50001, message: 'SYS_ERROR' },
      }),
      ...instruments,
      'POST /exchange/v1/private/user-balance': success({ data: [] }),
    },
    returns: { total: {} },
  },
  'a wrong key ends the balance road at its first request': {
    // A refused key is not passed over like the server error above, since the later private
    // requests would fail as well. The dialogue therefore ends after one request.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'POST /exchange/v1/private/get-currency-networks': reply({ status: 401, body: { code: 40101 } }),
    },
    throws: new AuthenticationError('cryptocom {"code":40101}'),
  },
  'the price road needs no login and names every kind of market': {
    call: async (exchange) => {
      // The markets are loaded first because marketId looks the id up in them.
      await exchange.loadMarkets();
      // The change c is a fraction: 0.05 becomes 5 percent, and the opening price follows as 105 /
      // 1.05 = 100. ABC_USDT is not among the instruments, so its symbol is made from the id, and
      // its vv is not passed on as a quoteVolume.
      return { ...(await exchange.fetchTickers()), spotId: exchange.marketId('BTC/USD') };
    },
    settings: { apiKey: undefined, secret: undefined },
    dialogue: {
      ...instruments,
      'GET /exchange/v1/public/get-tickers': success({
        data: [
          { i: 'BTC_USD', a: '105', c: '0.05', v: '2', vv: '210', t: 7 },
          { i: 'BTCUSD-PERP', a: '106' },
          { i: 'BTCUSD-240628', a: '107' },
          { i: 'BTCUSD-240628-50000-P', a: '108' },
          { i: 'ABC_USDT', a: '1', vv: '9' },
        ],
      }),
    },
    returns: {
      // Not the instrument of a kind yet unknown, which is named after the same pair.
      spotId: 'BTC_USD',
      'BTC/USD': { last: 105, percentage: 5, open: 100, quoteVolume: 210 },
      'BTC/USD:USD': { last: 106 },
      'BTC/USD:USD-240628': { last: 107 },
      'BTC/USD:USD-240628-50000-P': { last: 108 },
      'ABC/USDT': { last: 1, quoteVolume: undefined },
    },
  },
});

testAdapter(cryptocom, credentials, markets, {
  'tickers come for one market or for all': {
    // The endpoint serves one market or all of them, so two symbols are refused before a request
    // goes out.
    call: (exchange) => exchange.fetchTickers(['BTC/USD', 'ETH/USDT']),
    dialogue: {},
    throws: new BadRequest('cryptocom fetchTickers() symbols argument cannot contain more than 1 symbol'),
  },
  'candles are asked for from one before the first': {
    // start_ts lies one candle early, at 36000000 - 3600000 = 32400000, and the extra candle this
    // brings is cut from the result. The limit of 1000 is lowered to 300, and end_ts is 36000000 +
    // 300 * 3600000 = 1116000000.
    call: (exchange) => exchange.fetchOHLCV('BTC/USD', '1h', 36_000_000, 1000),
    dialogue: {
      'GET /exchange/v1/public/get-candlestick?instrument_name=BTC_USD&timeframe=1h&count=300&start_ts=32400000&end_ts=1116000000':
        success({
          data: [
            { t: 36_000_000, o: '1', h: '4', l: '0.5', c: '2', v: '7' },
            { t: 32_400_000, o: '1', h: '1', l: '1', c: '1', v: '1' },
          ],
        }),
    },
    returns: [[36_000_000, 1, 4, 0.5, 2, 7]],
  },
  'and end where the caller says, or where the page does': {
    // until becomes end_ts as it is. Without a limit the page has 300 candles, which sets the end
    // 300 hours after the start.
    call: async (exchange) => [
      await exchange.fetchOHLCV('BTC/USD', '1h', 36_000_000, 10, { until: 39_600_000 }),
      await exchange.fetchOHLCV('BTC/USD', '1h', 36_000_000),
    ],
    dialogue: {
      'GET /exchange/v1/public/get-candlestick?instrument_name=BTC_USD&timeframe=1h&count=10&start_ts=32400000&end_ts=39600000':
        success({}),
      'GET /exchange/v1/public/get-candlestick?instrument_name=BTC_USD&timeframe=1h&count=300&start_ts=32400000&end_ts=1116000000':
        success({}),
    },
  },
  'trades come a week at a time': {
    // Without until the window ends seven days after its start: 1000 + 604800000 = 604801000.
    call: async (exchange) => [
      await exchange.fetchTrades('BTC/USD', 1000),
      await exchange.fetchTrades('BTC/USD', 1000, undefined, { until: 2000 }),
    ],
    dialogue: {
      'GET /exchange/v1/public/get-trades?instrument_name=BTC_USD&start_ts=1000&end_ts=604801000&count=150':
        success({}),
      'GET /exchange/v1/public/get-trades?instrument_name=BTC_USD&start_ts=1000&end_ts=2000&count=150':
        success({}),
    },
  },
  'a page from something in between is no answer': {
    // Reading an order changes nothing, so a page that is not JSON can be a plain ExchangeError.
    call: (exchange) => exchange.fetchOrder('1'),
    dialogue: { 'POST /exchange/v1/private/get-order-detail': '<html>' },
    throws: new ExchangeError('cryptocom <html>'),
  },
  'it leaves open what became of an order': {
    // The order may have been placed although the answer is unreadable. ExchangeNotAvailable keeps
    // that open, where a refusal would invite the caller to place it twice.
    call: (exchange) => exchange.createOrder('BTC/USD', 'market', 'sell', 1),
    dialogue: {
      'POST /exchange/v1/private/create-order': reply({ status: 500, body: '<html>Internal Server Error' }),
    },
    throws: new ExchangeNotAvailable(''),
  },
  'so does an answer of success that says nothing': {
    // Without a code or a result there is no order id to return, so the answer must not count as
    // success.
    call: (exchange) => exchange.createOrder('BTC/USD', 'market', 'sell', 1),
    dialogue: { 'POST /exchange/v1/private/create-order': {} },
    throws: new BadResponse(),
  },
  'the sandbox has no announcements': {
    // The mode is set before the call, because the choice of the address depends on it.
    call: (exchange) => {
      exchange.setSandboxMode(true);
      return exchange.basePublicGetV1PublicGetAnnouncements();
    },
    dialogue: {},
    throws: new NotSupported('cryptocom does not offer v1/public/get-announcements in its sandbox'),
  },
});
