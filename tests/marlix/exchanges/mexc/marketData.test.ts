/*
 * Checks what the mexc adapter makes of market data and balances, for spot and for contracts,
 * which answer in different shapes. The first table starts without markets, so a call first
 * fetches the currencies, when there is a key, and both market lists. The second works on three
 * preset markets and goes straight to its request. The last test leaves the tables aside: it
 * replaces `fetch` and runs on fake timers to see when requests leave.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  InvalidOrder,
  NotSupported,
  OnMaintenance,
} from '../../../../marlix/base/errors.ts';
import { mexc } from '../../../../marlix/exchanges/mexc/index.ts';
import { reply, testAdapter } from '../../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * Without a key the currencies are not asked for, so these cases script no answer for them.
 */
const withoutKey = { apiKey: undefined, secret: undefined };
const markets = [
  { id: 'BTCUSDT', symbol: 'BTC/USDT' },
  { id: 'ETHUSDT', symbol: 'ETH/USDT' },
  { id: 'BTC_USDT', symbol: 'BTC/USDT:USDT', contractSize: 0.0001 },
];
const swap = 'BTC/USDT:USDT';

/**
 * Spot gives precision as a number of decimals, so 2 becomes a step of 0.01, while `priceUnit` is
 * a step already. GASUSDT has status 1 but no spot trading, which makes it inactive; for
 * contracts, state 0 is the active one.
 */
const marketLists = {
  'GET /api/v3/exchangeInfo': {
    symbols: [
      {
        symbol: 'BTCUSDT',
        status: '1',
        baseAsset: 'BTC',
        quoteAsset: 'USDT',
        isSpotTradingAllowed: true,
        isMarginTradingAllowed: false,
        baseAssetPrecision: 2,
        quoteAssetPrecision: 1,
        baseSizePrecision: '0.05',
        takerCommission: '0.0005',
      },
      { symbol: 'GASUSDT', status: '1', baseAsset: 'GAS', quoteAsset: 'USDT', isSpotTradingAllowed: false },
    ],
  },
  'GET /api/v1/contract/detail': {
    success: true,
    code: 0,
    data: [
      {
        symbol: 'BTC_USDT',
        baseCoin: 'BTC',
        quoteCoin: 'USDT',
        settleCoin: 'USDT',
        state: 0,
        contractSize: 0.0001,
        volUnit: 1,
        priceUnit: 0.1,
      },
      { symbol: 'BTC_USD', baseCoin: 'BTC', quoteCoin: 'USD', settleCoin: 'BTC', state: 1 },
    ],
  },
};
const account = 'GET /api/v3/account?timestamp=1735787045678&recvWindow=5000&signature=';
/**
 * Holds for this very query and secret: another time, `recvWindow` or order of parameters needs a
 * new value.
 */
const signature = '99628fe9e12a7c6b25a53d40d9ebd1c38b758116fa2730c4e9b2b16acf8936f0';

testAdapter(mexc, credentials, undefined, {
  'the balance road works with a key that may read balances only': {
    // Code 700007 tells of a missing permission, not of a wrong key, so loading goes on without
    // the currencies. GAS becomes GASDAO in the balance as in the market.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /api/v3/capital/config/getall?*': reply({
        status: 403,
        body: { code: 700007, msg: 'No permission to access the endpoint.' },
      }),
      ...marketLists,
      [account + signature]: {
        balances: [
          { asset: 'BTC', free: '1.5', locked: '0.5' },
          { asset: 'GAS', free: '7', locked: '0' },
        ],
      },
    },
    headers: { 'x-mexc-apikey': 'key', source: 'MARLIX' },
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 }, total: { BTC: 2, GASDAO: 7 } },
  },
  'the clock is right before the first signature': {
    // The server is 5678 ms behind the fixed clock. Its time must be fetched first, for the
    // currency request is signed and already carries 1735787040000.
    call: (exchange) => exchange.loadMarkets(true),
    settings: { options: { adjustForTimeDifference: true } },
    dialogue: {
      'GET /api/v3/time': { serverTime: 1735787040000 },
      'GET /api/v3/capital/config/getall?timestamp=1735787040000&*': [],
      ...marketLists,
    },
    returns: { 'BTC/USDT': { id: 'BTCUSDT' } },
  },
  'a wrong key is refused at once': {
    // Unlike the missing permission above, 700002 ends the loading: no market list is scripted.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: { 'GET /api/v3/capital/config/getall?*': reply({ status: 400, body: { code: 700002 } }) },
    throws: new AuthenticationError('mexc {"code":700002}'),
  },
  'the price road needs no key': {
    // The change is a fraction: 0.1 is 10 percent, and the open price is 110 / 1.1 = 100. A bid
    // quantity of 0 counts as unknown.
    call: (exchange) => exchange.fetchTickers(),
    settings: withoutKey,
    dialogue: {
      ...marketLists,
      'GET /api/v3/ticker/24hr': [
        { symbol: 'BTCUSDT', lastPrice: '110', priceChangePercent: '0.1', bidQty: '0', closeTime: 5 },
      ],
    },
    returns: { 'BTC/USDT': { last: 110, open: 100, percentage: 10, bidVolume: undefined, timestamp: 5 } },
  },
  'every kind of market': {
    call: (exchange) => exchange.loadMarkets(),
    settings: withoutKey,
    dialogue: marketLists,
    returns: {
      'BTC/USDT': {
        active: true,
        margin: false,
        taker: 0.0005,
        precision: { amount: 0.01, price: 0.1 },
        limits: { amount: { min: 0.05 } },
      },
      'GASDAO/USDT': { active: false },
      'BTC/USDT:USDT': { active: true, linear: true, contractSize: 0.0001, precision: { price: 0.1 } },
      'BTC/USD:BTC': { active: false, inverse: true },
    },
  },
  'a network has one code, by whatever name a record calls it': {
    // Short and long name both lead to BEP20. One network that takes deposits is enough for the
    // coin, and its fee is the lower of the two.
    call: async (exchange) => {
      const { USDT } = await exchange.fetchCurrencies();
      const named = exchange.networkIdToCode('BNB Smart Chain(BEP20)', 'USDT');
      return { named, deposit: USDT?.deposit, fee: USDT?.fee, codes: Object.keys(USDT!.networks) };
    },
    dialogue: {
      'GET /api/v3/capital/config/getall?*': [
        {
          coin: 'USDT',
          networkList: [
            { netWork: 'BSC', network: 'BNB Smart Chain(BEP20)', depositEnable: true, withdrawFee: '0.5' },
            { netWork: 'TRX', network: 'Tron(TRC20)', withdrawFee: '1' },
          ],
        },
      ],
    },
    returns: { named: 'BEP20', deposit: true, fee: 0.5, codes: ['BEP20', 'TRC20'] },
  },
});

testAdapter(mexc, credentials, markets, {
  'positions secure a part of the contract balance': {
    // Used is frozen 1 plus position margin 2, so the total is 5 + 3 = 8.
    call: (exchange) => exchange.fetchBalance({ type: 'swap' }),
    dialogue: {
      'GET /api/v1/private/account/assets': {
        success: true,
        data: [{ currency: 'USDT', availableBalance: 5, frozenBalance: 1, positionMargin: 2 }],
      },
    },
    returns: { USDT: { free: 5, used: 3, total: 8 } },
  },
  'isolated margin accounts come by symbol, with their debts': {
    // Debt is borrowed 1 plus interest 0.01. USDT comes without a locked amount, so used is the
    // total 3 less the free 2.
    call: (exchange) => exchange.fetchBalance({ marginMode: 'isolated', symbols: ['BTC/USDT', 'ETH/USDT'] }),
    dialogue: {
      'GET /api/v3/margin/isolated/account?symbols=BTCUSDT%2CETHUSDT&*': {
        assets: [
          {
            symbol: 'BTCUSDT',
            baseAsset: { asset: 'BTC', free: '1', locked: '0', borrowed: '1', interest: '0.01' },
            quoteAsset: { asset: 'USDT', free: '2', totalAsset: '3', borrowed: '1' },
          },
        ],
      },
    },
    returns: { 'BTC/USDT': { BTC: { total: 1, debt: 1.01 }, USDT: { used: 1 }, debt: { BTC: 1.01 } } },
  },
  'a public deal, an own one and a spot trade name their sides in three ways': {
    // `T` is the side in a public deal but the time in a spot trade. With `m` the buyer was the
    // maker, so the taker sold. Public trades have no id; one is built from time, side, amount,
    // price and role.
    call: (exchange) =>
      [
        { p: 100, v: 2, T: 2, t: 5 },
        { symbol: 'BTC_USDT', id: '1', side: 2, vol: 2, price: 100, positionMode: 1, taker: true },
        { symbol: 'BTC_USDT', id: '2', side: 3, vol: 2, price: 100, fee: '0.1', feeCurrency: 'USDT' },
        { symbol: 'BTCUSDT', p: '100', q: '2', T: 5, m: true },
        { symbol: 'BTCUSDT', id: '3', price: '100', qty: '2', isBuyer: true, isMaker: true },
      ].map((raw) => {
        // The contract is the fallback for a record without a symbol: the BTCUSDT ones must keep
        // their own market, or 2 at 100 would cost 0.02 instead of 200.
        const { id, side, takerOrMaker, cost } = exchange.parseTrade(raw, exchange.market(swap));
        return [id, side, takerOrMaker, cost];
      }),
    dialogue: {},
    returns: [
      ['5-sell-2-100-taker', 'sell', 'taker', 0.02],
      ['1', 'buy', 'taker', 0.02],
      ['2', 'sell', 'maker', 0.02],
      ['5-sell-2-100-taker', 'sell', 'taker', 200],
      ['3', 'buy', 'maker', 200],
    ],
  },
  'candles before a time': {
    // Contracts count in seconds, and 100 candles of 60 seconds before the end give the start
    // 1735781040.
    call: (exchange) => exchange.fetchOHLCV(swap, '1m', undefined, 100, { until: 1735787040000 }),
    dialogue: {
      'GET /api/v1/contract/kline/BTC_USDT?interval=Min1&start=1735781040&end=1735787040': {
        success: true,
        data: { time: [1735787040], open: [1], high: [4], low: [0.5], close: [2], vol: [7] },
      },
    },
    returns: [[1735787040000, 1, 4, 0.5, 2, 7]],
  },
  'candles since a time, one page at most': {
    // With no end given, one is set 500 hours later: 1704067200000 + 500 * 3600000 =
    // 1705867200000.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1h', 1704067200000),
    dialogue: {
      'GET /api/v3/klines?symbol=BTCUSDT&interval=60m&startTime=1704067200000&endTime=1705867200000': [],
    },
    returns: [],
  },
  'the candle that runs takes no place of one that has closed, and an end still to come counts as none': {
    // One candle more is asked for, and the end moves by 1 ms to the opening of the next candle.
    // That one lies after `until` and is dropped, which leaves two closed ones. An end in the
    // future sets no range at all.
    call: async (exchange) => [
      await exchange.fetchOHLCV('BTC/USDT', '1h', undefined, 2, { until: 1704067199999 }),
      await exchange.fetchOHLCV('BTC/USDT', '1h', undefined, 2, { until: Date.now() + 60_000 }),
    ],
    dialogue: {
      'GET /api/v3/klines?symbol=BTCUSDT&interval=60m&startTime=1704059999999&endTime=1704067200000&limit=3':
        [[1704060000000], [1704063600000], [1704067200000]],
      'GET /api/v3/klines?symbol=BTCUSDT&interval=60m&limit=2': [],
    },
    returns: [[{ 0: 1704060000000 }, { 0: 1704063600000 }], []],
  },
  'a timeframe that the spot market lacks is not taken for another one': {
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '8h'),
    dialogue: {},
    throws: new NotSupported(),
  },
  'trades since a time need an end': {
    call: (exchange) => exchange.fetchTrades('BTC/USDT', 1),
    dialogue: {},
    throws: new ArgumentsRequired('mexc fetchTrades() requires an until parameter when since is provided'),
  },
  'the order book of a contract counts the orders of a level': {
    // The third number of a level is kept where it is given; the bid without one stays a pair.
    call: (exchange) => exchange.fetchOrderBook(swap, 5),
    dialogue: {
      'GET /api/v1/contract/depth/BTC_USDT?limit=5': {
        success: true,
        data: { asks: [[101, 3, 2]], bids: [[100, 4]], version: 9, timestamp: 5 },
      },
    },
    returns: { asks: [[101, 3, 2]], bids: [[100, 4]], nonce: 9, timestamp: 5 },
  },
  'the volume of a contract counts contracts': {
    // 500 contracts of 0.0001 are 0.05 BTC, and 5 / 0.05 = 100.
    call: (exchange) => exchange.fetchTicker(swap),
    dialogue: {
      'GET /api/v1/contract/ticker?symbol=BTC_USDT': {
        success: true,
        data: { symbol: 'BTC_USDT', volume24: 500, amount24: 5, timestamp: 5 },
      },
    },
    returns: { baseVolume: 0.05, quoteVolume: 5, vwap: 100 },
  },
  'maintenance counts more than the code': {
    // The code 1002 is the same as in the next case; the word in the message decides.
    call: (exchange) => exchange.fetchTicker(swap),
    dialogue: {
      'GET /api/v1/contract/ticker?symbol=BTC_USDT': { success: false, code: 1002, message: 'maintenance' },
    },
    throws: new OnMaintenance(),
  },
  'a refusal comes with the status of a success': {
    call: (exchange) => exchange.fetchLeverage(swap),
    dialogue: {
      'GET /api/v1/private/position/leverage?symbol=BTC_USDT': { success: false, code: 1002, message: 'no' },
    },
    throws: new InvalidOrder('mexc {"success":false,"code":1002,"message":"no"}'),
  },
});

afterEach(() => void vi.useRealTimers());

test('the tickers of all markets come 12 times in ten seconds, and nothing else waits for them', async () => {
  // Has to come before the exchange is made, so that it knows no other clock.
  vi.useFakeTimers();
  const exchange = new mexc(credentials);
  const sent: string[] = [];
  exchange.fetch = async (address) => void sent.push(new URL(address).searchParams.get('symbol') ?? 'all');
  // The 13th is one too many and has to wait, but the two calls after it must not queue behind it.
  for (let count = 0; count < 13; count++) void exchange.spotPublicGetTicker24hr();
  void exchange.spotPublicGetTicker24hr({ symbol: 'BTCUSDT' });
  void exchange.spotPrivatePostOrder({ symbol: 'ETHUSDT' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(sent).toEqual([...Array(12).fill('all'), 'BTCUSDT', 'ETHUSDT']);
  // Two seconds later there is room again, and the 13th call brings the 14 to 15.
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent).toHaveLength(15);
});
