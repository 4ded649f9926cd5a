/*
 * Runs the bitget adapter through scripted conversations about markets, signing, tickers, candles,
 * tiers and funding rates. Each entry pairs a call with the requests it should send and the
 * replies to them, then states the fields of the result, the headers or the error that matter. The
 * first table gets no markets, so the adapter has to build them from the listed replies; the
 * second is handed the fixture markets and goes straight to the endpoint in question. Times are
 * counted from the harness's fixed now, which is why whole URLs and signatures can be written out
 * in advance.
 */
import { createHmac } from 'node:crypto';
import { AuthenticationError, ExchangeError, RateLimitExceeded } from '../../../../marlix/base/errors.ts';
import { bitget } from '../../../../marlix/exchanges/bitget/index.ts';
import { now, reply, testAdapter } from '../../harness.ts';
import { credentials, markets, ok, spot, swap, unified } from './fixtures.ts';

/**
 * The signed text is the timestamp with method, path, query and body joined directly to it,
 * without separators. A caller passes all but the timestamp, so a single differing character, such
 * as an escaped dollar sign, gives another signature.
 */
const signature = (text: string) => createHmac('sha256', 'secret').update(`${now}${text}`).digest('base64');
const MINUTE = 60_000;
const DAY = 86_400_000;

/**
 * The spot market and the perpetual share this id, so the adapter needs something besides the id
 * to tell them apart.
 */
const pair = { symbol: 'BTCUSDT', baseCoin: 'BTC', quoteCoin: 'USDT', status: 'online' };
/**
 * The price step is priceEndStep moved by pricePlace digits: 5 with one place gives 0.5. Three
 * volume places agree with the multiplier, 0.001.
 */
const perpetual = {
  ...pair,
  symbolType: 'perpetual',
  supportMarginCoins: ['USDT'],
  priceEndStep: '5',
  pricePlace: '1',
  sizeMultiplier: '0.001',
  volumePlace: '3',
};
/**
 * The delivery time is 28 March 2025, 08:00 UTC, which becomes the suffix 250328 of the unified
 * symbol.
 */
const dated = { symbol: 'BTCUSDH25', baseCoin: 'BTC', quoteCoin: 'USD', deliveryTime: '1743148800000' };
/**
 * The flags are strings, and 'false' is truthy in JavaScript, so they must be compared as text. A
 * scale of 4 digits stands for the step 0.0001.
 */
const chains = [
  { chain: 'BSC', withdrawable: 'false', rechargeable: 'true', withdrawFee: '0.1', withdrawMinScale: '4' },
];

testAdapter(bitget, credentials, undefined, {
  'classic markets: steps, margin pairs, expiry; a contract of unknown kind leaves the spot market alone': {
    // The currencies are read after loadMarkets has resolved and are laid beside the markets, so
    // one expected object covers both. BTCUSDTX has the coins of the perpetual but an unknown
    // kind; without a settle coin its symbol would equal that of the spot market and replace it.
    // ETH/BTC has no minimum cost, because minTradeUSDT is an amount of USDT and not of its quote
    // coin. The delivery contract settles in BTC, its base, although ETH comes first among its
    // margin coins.
    call: async (exchange) => ({ ...(await exchange.loadMarkets()), currencies: exchange.currencies }),
    dialogue: {
      'GET https://api.bitget.com/api/v2/spot/public/coins': ok([{ coin: 'USDT', chains }, { coin: 'EUR' }]),
      'GET /api/v2/spot/public/symbols': ok([
        { ...pair, pricePrecision: '2', quantityPrecision: '4', minTradeUSDT: '1' },
        { symbol: 'ETHBTC', baseCoin: 'ETH', quoteCoin: 'BTC', status: 'halt', minTradeUSDT: '1' },
      ]),
      'GET /api/v2/margin/currencies': ok([{ symbol: 'BTCUSDT', isBorrowable: true }]),
      'GET /api/v2/mix/market/contracts?productType=USDT-FUTURES': ok([
        perpetual,
        { ...perpetual, symbol: 'BTCUSDTX', symbolType: 'other' },
      ]),
      'GET /api/v2/mix/market/contracts?productType=COIN-FUTURES': ok([
        {
          ...dated,
          symbolType: 'delivery',
          supportMarginCoins: ['ETH', 'BTC'],
          priceEndStep: '10',
          pricePlace: '0',
        },
      ]),
      'GET /api/v2/mix/market/contracts?productType=USDC-FUTURES': ok([]),
    },
    returns: {
      [spot]: {
        spot: true,
        margin: true,
        precision: { price: 0.01, amount: 0.0001 },
        limits: { cost: { min: 1 } },
      },
      'ETH/BTC': { active: false, margin: false, limits: { cost: { min: undefined } } },
      [swap]: { id: 'BTCUSDT', type: 'swap', linear: true, precision: { price: 0.5, amount: 0.001 } },
      'BTC/USD:BTC-250328': { type: 'future', inverse: true, precision: { price: 10 } },
      currencies: {
        USDT: {
          deposit: true,
          active: false,
          networks: { BEP20: { id: 'BSC', fee: 0.1, precision: 0.0001 } },
        },
        EUR: { type: 'fiat', withdraw: false },
      },
    },
  },
  'the unified account tells the settle coin by the category': {
    // These rows list no margin coins. USDT-FUTURES therefore settles in USDT and COIN-FUTURES in
    // the base coin. The price step is the multiplier 0.5, not the 0.1 that one digit of precision
    // would give, while two digits of quantity give 0.01.
    call: (exchange) => exchange.fetchMarkets(),
    settings: unified,
    dialogue: {
      'GET /api/v3/market/instruments?category=SPOT': ok([{ ...pair, category: 'SPOT' }]),
      'GET /api/v3/market/instruments?category=USDT-FUTURES': ok([
        {
          ...pair,
          category: 'USDT-FUTURES',
          symbolType: 'perpetual',
          pricePrecision: '1',
          priceMultiplier: '0.5',
          quantityPrecision: '2',
        },
      ]),
      'GET /api/v3/market/instruments?category=COIN-FUTURES': ok([
        { ...dated, category: 'COIN-FUTURES', type: 'delivery' },
      ]),
      'GET /api/v3/market/instruments?category=USDC-FUTURES': ok([]),
    },
    returns: [
      { symbol: spot },
      { symbol: swap, precision: { price: 0.5, amount: 0.01 } },
      { symbol: 'BTC/USD:BTC-250328' },
    ],
  },
});

testAdapter(bitget, credentials, markets, {
  'a query is sorted, and signed without escapes': {
    // The parameters are passed with coin first, yet assetType leads in the URL. The signature
    // covers the raw dollar signs, although the last one travels as %24.
    call: (exchange) => exchange.privateSpotGetV2SpotAccountAssets({ coin: '$A$', assetType: 'all' }),
    dialogue: { 'GET /api/v2/spot/account/assets?assetType=all&coin=$A%24': ok([]) },
    headers: {
      'access-key': 'key',
      'access-passphrase': 'phrase',
      'access-timestamp': String(now),
      'access-sign': signature('GET/api/v2/spot/account/assets?assetType=all&coin=$A$'),
      'x-channel-api-code': 'g6qmr',
    },
  },
  'an empty body is sent and signed; demo trading adds its header': {
    // Without parameters the body is still '{}', and the same two characters end the signed text.
    // If only one of the two places had them, the signature would not fit the request.
    call: (exchange) => exchange.privateSpotPostV2SpotAccountUpgrade(),
    settings: { sandbox: true },
    dialogue: { 'POST /api/v2/spot/account/upgrade': ok(null) },
    body: '{}',
    headers: { 'access-sign': signature('POST/api/v2/spot/account/upgrade{}'), paptrading: '1' },
  },
  'demo contracts go without that header': {
    // This calls sign directly, so no request goes out and the dialogue stays empty. The endpoint
    // is public and needs no access headers, which leaves the demo header as the one that could
    // show up.
    call: (exchange) => {
      const { headers } = exchange.sign('v2/mix/market/tickers', ['public', 'mix'], 'GET', {
        productType: 'SUSDT-FUTURES',
      });
      // Names alone are enough here: an empty list says that no header was set.
      return Object.keys(headers!);
    },
    settings: { sandbox: true },
    dialogue: {},
    returns: [],
  },
  ...Object.fromEntries(
    (
      [
        [{ code: '1001', msg: 'slow down' }, RateLimitExceeded],
        [{ code: '01001', msg: 'slow down' }, ExchangeError],
        [{ code: '00000', msg: 'invalid sign' }, AuthenticationError],
      ] as const
    ).map(([body, ErrorClass]) => [
      `the answer ${JSON.stringify(body)} raises ${ErrorClass.name}`,
      {
        // The codes are matched whole: '1001' is a rate limit, while '01001' falls back to the
        // general error. In the third body the code '00000' tells nothing, so the message decides.
        call: (exchange: bitget) => exchange.fetchTime(),
        dialogue: { 'GET /api/v2/public/time': reply({ status: 400, body }) },
        throws: new ErrorClass(`bitget ${JSON.stringify(body)}`),
      },
    ]),
  ),
  'the type "spot" asks the unified account for spot tickers, whose change is a fraction': {
    // The row has a mark price and an id shared with the swap, yet its category makes it spot. The
    // change 0.0123 is multiplied by 100 to give 1.23 percent.
    call: (exchange) => exchange.fetchTickers(undefined, { type: 'spot' }),
    settings: unified,
    dialogue: {
      'GET /api/v3/market/tickers?category=SPOT': ok([
        { category: 'SPOT', symbol: 'BTCUSDT', lastPrice: '110', markPrice: '110', price24hPcnt: '0.0123' },
      ]),
    },
    returns: { [spot]: { last: 110, percentage: 1.23 } },
  },
  'a ticker with a mark price is that of the perpetual': {
    // No category comes with this row, unlike in the unified reply above.
    call: (exchange) => exchange.fetchTickers(undefined, { subType: 'linear' }),
    dialogue: {
      'GET /api/v2/mix/market/tickers?productType=USDT-FUTURES': ok([
        { symbol: 'BTCUSDT', lastPr: '1', markPrice: '2' },
      ]),
    },
    returns: { [swap]: { last: 1, markPrice: 2 } },
  },
  'the volume of a recent candle counts coins, also that of an inverse contract': {
    // The sixth column, 7, is taken as the volume; the 14 after it is left out.
    call: (exchange) => exchange.fetchMarkOHLCV('BTC/USD:BTC', '1h'),
    dialogue: {
      'GET /api/v2/mix/market/candles?symbol=BTCUSD&granularity=1H&limit=1000&productType=COIN-FUTURES&kLineType=mark':
        ok([['1000', '1', '4', '0.5', '2', '7', '14']]),
    },
    returns: [[1000, 1, 4, 0.5, 2, 7]],
  },
  'old candles start at since and end 200 later': {
    // A start 31 days back leads to the history endpoint. Of the 500 candles asked for, one
    // request takes 200, so the end lies 200 minutes after the start.
    call: (exchange) => exchange.fetchOHLCV(spot, '1m', now - 31 * DAY, 500),
    dialogue: {
      [`GET /api/v2/spot/market/history-candles?symbol=BTCUSDT&granularity=1min&startTime=${now - 31 * DAY}&endTime=${now - 31 * DAY + 200 * MINUTE}&limit=200`]:
        ok([]),
    },
    returns: [],
  },
  'the history of a contract ends now and spans at most 90 days': {
    // With neither start nor end given, both are filled in: now, and 90 days before it.
    call: (exchange) => exchange.fetchOHLCV(swap, '1d', undefined, undefined, { useHistoryEndpoint: true }),
    dialogue: {
      [`GET /api/v2/mix/market/history-candles?symbol=BTCUSDT&granularity=1Dutc&startTime=${now - 90 * DAY}&endTime=${now}&limit=100&productType=USDT-FUTURES`]:
        ok([]),
    },
  },
  'pages of daily contract candles are no longer than one request reaches': {
    // The 150 days are split in two. The first page covers 90 days less a millisecond, and the
    // second starts exactly where it ended and runs to now.
    call: (exchange) => exchange.fetchOHLCV(swap, '1d', now - 150 * DAY, undefined, { paginate: true }),
    dialogue: {
      [`GET /api/v2/mix/market/candles?*startTime=${now - 150 * DAY}&endTime=${now - 60 * DAY - 1}&limit=90*`]:
        ok([]),
      [`GET /api/v2/mix/market/candles?*startTime=${now - 60 * DAY - 1}&endTime=${now}&limit=90*`]: ok([]),
    },
  },
  'where a start is named, weeks and months of contracts reach over less than 90 days': {
    call: async (exchange) => {
      // From 700 to 616 days ago is 84 days, or twelve whole weeks; a thirteenth would make 91 and
      // pass the 90 days.
      await exchange.fetchOHLCV(swap, '1w', now - 700 * DAY);
      // Fifty months are cut to a window of 90 days. Four candles can begin in it: 1 February to 1
      // May takes 89 days in a common year.
      await exchange.fetchOHLCV(swap, '1M', now - 700 * DAY, 50, { until: now });
      // Without a start no window is sent, only a count: 13 weeks, or 91 days.
      await exchange.fetchOHLCV(swap, '1w', undefined, 50);
    },
    dialogue: {
      [`GET /api/v2/mix/market/candles?*1Wutc&startTime=${now - 700 * DAY}&endTime=${now - 616 * DAY}*`]: ok(
        [],
      ),
      [`GET /api/v2/mix/market/candles?*1Mutc&startTime=${now - 700 * DAY}&endTime=${now - 610 * DAY}&limit=4*`]:
        ok([]),
      'GET /api/v2/mix/market/candles?symbol=BTCUSDT&granularity=1Wutc&limit=13&productType=USDT-FUTURES': ok(
        [],
      ),
    },
  },
  'the first month is not lost where two short ones make room for another': {
    call: async (exchange) => {
      // February and March 2024 last 60 days together, so a window of two 31-day months also takes
      // in 1 April. Three candles are asked for and the first two kept; keeping the last two would
      // lose February.
      const candles = await exchange.fetchOHLCV(swap, '1M', Date.UTC(2024, 1, 1), 2);
      // getUTCMonth counts from zero, so 1 is February.
      return candles.map(([time]) => new Date(time!).getUTCMonth());
    },
    dialogue: {
      'GET /api/v2/mix/market/*candles?*limit=3*': ok(
        [1, 2, 3].map((month) => [Date.UTC(2024, month, 1), '1', '2', '0.5', '1.5', '10']),
      ),
    },
    returns: [1, 2],
  },
  'a tier begins where the one before it ends': {
    // Rows give only an upper bound. The lower one is the maximum of the row before, and 0 for the
    // first: 0 to 5, then 5 to 9.
    call: (exchange) => exchange.fetchMarketLeverageTiers(spot, { marginMode: 'cross', code: 'BTC' }),
    dialogue: {
      'GET /api/v2/margin/crossed/tier-data?coin=BTC': ok([
        { tier: '1', coin: 'BTC', maxBorrowableAmount: '5' },
        { tier: '2', coin: 'BTC', maxBorrowableAmount: '9' },
      ]),
    },
    returns: [
      { minNotional: 0, maxNotional: 5 },
      { minNotional: 5, maxNotional: 9 },
    ],
  },
  'the long/short ratio of a spot market stays with that market': {
    // The reply names only BTCUSDT, which could also be the swap, so the symbol has to come from
    // the market asked for.
    call: (exchange) => exchange.fetchLongShortRatioHistory(spot, '5m'),
    dialogue: {
      'GET /api/v2/margin/market/long-short-ratio?symbol=BTCUSDT&period=5m': ok([
        { symbol: 'BTCUSDT', ts: '1', longShortRatio: '1.5' },
      ]),
    },
    returns: [{ symbol: spot, longShortRatio: 1.5 }],
  },
  'seven levels of a book are the first of fifteen, and the tiers of a swap are in the money that settles it':
    {
      // The fifteen bids run from 100 down to 86, and the adapter itself cuts them to seven.
      call: async (exchange) => [
        (await exchange.fetchOrderBook(swap, 7)).bids.length,
        await exchange.fetchMarketLeverageTiers(swap),
      ],
      dialogue: {
        'GET /api/v2/mix/market/merge-depth?symbol=BTCUSDT&limit=15&productType=USDT-FUTURES': ok({
          bids: Array.from({ length: 15 }, (_, place) => [String(100 - place), '1']),
          asks: [],
        }),
        'GET /api/v2/mix/market/query-position-lever?productType=USDT-FUTURES&symbol=BTCUSDT': ok([
          { symbol: 'BTCUSDT', level: '1', startUnit: '0', endUnit: '50000', leverage: '125' },
        ]),
      },
      returns: [7, [{ currency: 'USDT', maxNotional: 50000 }]],
    },
  'funding rates since a time are the oldest of a whole page': {
    // Of the times 5, 4, 3 and 1, the bounds 2 and 4 leave 4 and 3, and the limit of one keeps the
    // older. A page of one row would have held only 5, hence pageSize=100.
    call: (exchange) => exchange.fetchFundingRateHistory(swap, 2, 1, { until: 4 }),
    dialogue: {
      'GET /api/v2/mix/market/history-fund-rate?symbol=BTCUSDT&pageSize=100&productType=USDT-FUTURES': ok(
        [5, 4, 3, 1].map((fundingTime) => ({ symbol: 'BTCUSDT', fundingRate: '0.1', fundingTime })),
      ),
    },
    returns: [{ timestamp: 3 }],
  },
  'those of the unified account come by the hundred, too': {
    // A full page of 100 and one of 3 make 103 rows. Their times are eight hours apart and differ
    // from row to row, so none can pass for a duplicate.
    call: (exchange) => exchange.fetchFundingRateHistory(swap, 1, undefined, { uta: true, paginate: true }),
    dialogue: Object.fromEntries(
      [1, 2].map((page) => [
        `GET /api/v3/market/history-fund-rate?symbol=BTCUSDT&limit=100&category=USDT-FUTURES${page === 1 ? '' : `&cursor=${page}`}`,
        ok({
          resultList: Array.from({ length: page === 1 ? 100 : 3 }, (_, place) => ({
            symbol: 'BTCUSDT',
            fundingRate: '0.1',
            fundingRateTimestamp: now - (page * 100 + place) * 28_800_000,
          })),
        }),
      ]),
    ),
    returns: Array.from({ length: 103 }, () => ({ symbol: swap })),
  },
  'the newest of several pages come with the oldest first': {
    // The limit applies to the joined pages: of 9, 8 and 7 the newest two stay, and are then put
    // in ascending order.
    call: (exchange) => exchange.fetchFundingRateHistory(swap, undefined, 2, { uta: true, paginate: true }),
    dialogue: Object.fromEntries(
      [[9, 8], [7], []].map((times, page) => [
        `GET /api/v3/market/history-fund-rate?symbol=BTCUSDT&limit=100&category=USDT-FUTURES&cursor=${page + 1}`,
        ok({
          resultList: times.map((fundingRateTimestamp) => ({ symbol: 'BTCUSDT', fundingRateTimestamp })),
        }),
      ]),
    ),
    returns: [{ timestamp: 8 }, { timestamp: 9 }],
  },
});
