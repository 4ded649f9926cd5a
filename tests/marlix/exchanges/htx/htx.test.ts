/*
 * Exercises the htx adapter against scripted answers: a dialogue pairs each request pattern with a
 * reply, and the result or error of the call is compared with what the case expects. The first
 * suite starts with no markets, so its cases answer the loading requests as well. The second is
 * given markets and accounts, which lets its dialogues hold only the request under test. Signed
 * addresses are compared to the letter where signing matters and by wildcard elsewhere. The tests
 * at the end use the adapter without a dialogue, for host picking, reloading and the choice of
 * error types.
 */
import type { HttpResponse } from '#platform';
import { describe, expect, test } from 'vitest';
import {
  AuthenticationError,
  BadRequest,
  CancelPending,
  type ErrorClass,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  OnMaintenance,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { htx } from '../../../../marlix/exchanges/htx/index.ts';
import { hostPicker } from '../../../../server/upstreams.ts';
import { inTurn, now, outcomeOf, reply, testAdapter } from '../../harness.ts';

/**
 * The expected signatures are computed from these values, so a change here invalidates each
 * literal signature in this suite and the next.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The timestamp is part of what is signed, so the literal signatures hold only while the clock of
 * the tests stands at this second. Its colons are escaped as %3A, as they are in the address.
 */
const login =
  'AccessKeyId=key&SignatureMethod=HmacSHA256&SignatureVersion=2&Timestamp=2025-01-02T03%3A04%3A05';
/**
 * Shared by the direct case and the relay case below, which is how the two are shown to sign
 * alike. The signature is base64, so its plus and equals signs must appear as %2B and %3D.
 */
const spotBalance = `/v1/account/accounts/2/balance?${login}&Signature=XGcepiIweeISr0lzJT352S%2BhtS%2B07nrngcZlwxqHq3o%3D`;

/**
 * The four list addresses are constants so that a case can spread the loading dialogue and then
 * replace a single list by its key. The replacement must come after the spread, because the later
 * of two equal keys wins.
 */
const spotList = 'GET https://api.huobi.pro/v1/common/symbols';
/**
 * One request brings both swaps and dated futures of the linear kind, told apart by the
 * business_type of each entry. That is why five kinds of markets need only four lists.
 */
const linearList = 'GET https://api.hbdm.com/linear-swap-api/v1/swap_contract_info?business_type=all';
const swapList = 'GET https://api.hbdm.com/swap-api/v1/swap_contract_info';
const futureList = 'GET https://api.hbdm.com/api/v1/contract_contract_info';

/**
 * Everything a full load of the markets asks for: the currencies and the four market lists. The
 * entries are deliberately uneven, for example fees as number, as text or absent, and a
 * contract_size on some contracts only.
 */
const loading = {
  'GET https://api.huobi.pro/v2/reference/currencies': {
    code: 200,
    data: [
      {
        currency: 'usdt',
        assetType: 1,
        instStatus: 'normal',
        chains: [
          { chain: 'trc20usdt', baseChain: 'TRX', withdrawStatus: 'allowed', withdrawPrecision: 6 },
          { chain: 'usdterc20', baseChain: 'ETH', withdrawStatus: 'prohibited', transactFeeWithdraw: 4 },
        ],
      },
      { currency: 'eth', chains: [{ chain: 'eth', displayName: 'ETH', transactFeeWithdraw: '0.001' }] },
    ],
  },
  [spotList]: {
    status: 'ok',
    data: [
      {
        'base-currency': 'btc',
        'quote-currency': 'usdt',
        'price-precision': 2,
        'amount-precision': 6,
        'value-precision': 8,
        'leverage-ratio': 5,
        state: 'online',
      },
    ],
  },
  [linearList]: {
    status: 'ok',
    data: [
      { symbol: 'BTC', contract_code: 'BTC-USDT', business_type: 'swap', contract_size: 0.001 },
      {
        symbol: 'BTC',
        contract_code: 'BTC-USDT-240628',
        pair: 'BTC-USDT',
        business_type: 'futures',
        delivery_date: '20240628',
        delivery_time: '1719561600000',
      },
    ],
  },
  [swapList]: {
    status: 'ok',
    data: [{ symbol: 'BTC', contract_code: 'BTC-USD', contract_size: 100, create_date: '20200325' }],
  },
  [futureList]: {
    status: 'ok',
    data: [
      {
        symbol: 'BTC',
        contract_code: 'BTC240628',
        contract_type: 'quarter',
        delivery_date: '20240628',
        delivery_time: '1719561600000',
      },
    ],
  },
};

testAdapter(htx, credentials, undefined, {
  'the balance road signs with the spot host and adds free and frozen amounts': {
    // The accounts are listed first, and the second entry is taken because its type is spot, which
    // puts the 2 in the signed address. For USDT, trade 10 is free and frozen 2 is used, giving
    // 12. BTC has only a loan record, so free and total stay undefined and do not become 0.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...loading,
      'GET https://api.huobi.pro/v1/account/accounts?*': {
        status: 'ok',
        data: [
          { id: 1, type: 'point' },
          { id: 2, type: 'spot' },
        ],
      },
      [`GET https://api.huobi.pro${spotBalance}`]: {
        status: 'ok',
        data: {
          list: [
            { currency: 'usdt', type: 'trade', balance: '10' },
            { currency: 'usdt', type: 'frozen', balance: '2' },
            { currency: 'btc', type: 'loan', balance: '1' },
          ],
        },
      },
    },
    returns: { USDT: { free: 10, used: 2, total: 12 }, BTC: { free: undefined, total: undefined } },
  },
  'the price road needs no login and gives every ticker by symbol': {
    // The change is 110 - 100 = 10, which is 10 percent of the opening price 100. No loaded market
    // has the id abcusdt, so that ticker is kept under its raw id and not dropped.
    call: (exchange) => exchange.fetchTickers(),
    settings: { apiKey: '', secret: '' },
    dialogue: {
      ...loading,
      'GET https://api.huobi.pro/market/tickers': {
        status: 'ok',
        data: [
          { symbol: 'btcusdt', open: 100, close: 110, bid: 109, bidSize: 2 },
          { symbol: 'abcusdt', close: 3 },
        ],
      },
    },
    returns: {
      'BTC/USDT': { last: 110, change: 10, percentage: 10, bid: 109, bidVolume: 2 },
      abcusdt: { last: 3 },
    },
  },
  'the five kinds of markets': {
    // Spot precisions arrive as numbers of decimals and become step sizes: 2 gives 0.01, 6 gives
    // 1e-6. The contract_size of 100 becomes the least cost of the inverse swap. In Date.UTC the
    // month counts from zero, so 2 stands for the March of 20200325.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: loading,
    returns: {
      'BTC/USDT': { id: 'btcusdt', margin: true, precision: { price: 0.01, amount: 1e-6, cost: 1e-8 } },
      'BTC/USDT:USDT': { id: 'BTC-USDT', linear: true, type: 'swap', limits: { amount: { min: 1 } } },
      'BTC/USDT:USDT-240628': { linear: true, type: 'future', expiry: 1719561600000 },
      'BTC/USD:BTC': { inverse: true, limits: { cost: { min: 100 } }, created: Date.UTC(2020, 2, 25) },
      'BTC/USD:BTC-240628': { id: 'BTC240628', inverse: true, quoteId: 'USD', settleId: 'btc' },
    },
  },
  'a list of contracts that is switched off or in maintenance takes no others with it': {
    // Three forms of absence are covered: an HTTP 404, an error body that says offline, and one
    // with code 1431. Each costs only its own list, so the spot market is still there.
    call: async (exchange) => Object.keys(await exchange.loadMarkets()),
    dialogue: {
      ...loading,
      [linearList]: reply({ status: 404 }),
      [swapList]: { status: 'error', err_code: 1, err_msg: 'offline' },
      [futureList]: { status: 'error', err_code: 1431, err_msg: 'Please try again later.' },
    },
    returns: ['BTC/USDT'],
  },
  'one that only fails for the moment is not left out': {
    // The 503 decides here, although the body carries the same err_code 1 that is tolerated above.
    // Swallowing it would hand the caller a list that looks complete but lacks the linear markets.
    call: (exchange) => exchange.fetchMarkets({ types: { spot: true, linear: true } }),
    dialogue: {
      [spotList]: loading[spotList],
      [linearList]: reply({ status: 503, body: { status: 'error', err_code: 1 } }),
    },
    throws: new ExchangeNotAvailable(),
  },
  'what a contract turned over is in money, not in contracts': {
    // For the linear swap the quote volume is trade_turnover, 163247.4, and not vol, 12526, which
    // counts contracts. The inverse ticker has no turnover, so its 480 contracts are multiplied by
    // the contract size of 100, giving 48000.
    call: async (exchange) => [
      await exchange.fetchTicker('BTC/USDT:USDT'),
      await exchange.fetchTickers(undefined, { subType: 'inverse', type: 'swap' }),
    ],
    dialogue: {
      ...loading,
      'GET https://api.hbdm.com/linear-swap-ex/market/detail/merged?contract_code=BTC-USDT': {
        status: 'ok',
        tick: { amount: '12.5', vol: '12526', trade_turnover: '163247.4' },
      },
      'GET https://api.hbdm.com/swap-ex/market/detail/batch_merged': {
        status: 'ok',
        ticks: [{ contract_code: 'BTC-USD', amount: '3.5', vol: '480' }],
      },
    },
    returns: [
      { baseVolume: 12.5, quoteVolume: 163247.4 },
      { 'BTC/USD:BTC': { baseVolume: 3.5, quoteVolume: 48000 } },
    ],
  },
  'a dated contract that is named by its term': {
    // The exchange answers with BTC_CQ, which is no market id. It is resolved through the loaded
    // future whose contract_type is quarter, and both the ticker and the last price road have to
    // do so. Bid and ask are pairs of price and size, hence ask 11 with volume 2.
    call: async (exchange) => {
      const params = { subType: 'inverse', type: 'future' };
      return [
        await exchange.fetchTickers(undefined, params),
        await exchange.fetchLastPrices(undefined, params),
      ];
    },
    dialogue: {
      ...loading,
      'GET https://api.hbdm.com/market/detail/batch_merged': {
        status: 'ok',
        ticks: [{ symbol: 'BTC_CQ', bid: [9, 1], ask: [11, 2], close: 10 }],
      },
      'GET https://api.hbdm.com/market/trade': {
        status: 'ok',
        tick: { data: [{ symbol: 'BTC_CQ', price: 10 }] },
      },
    },
    returns: [
      { 'BTC/USD:BTC-240628': { last: 10, bid: 9, ask: 11, askVolume: 2 } },
      { 'BTC/USD:BTC-240628': { price: 10 } },
    ],
  },
});

/**
 * Given up front together with the accounts, so the dialogues below contain no request for either.
 * Ids differ in form between the kinds: btcusdt for spot, BTC-USDT for linear and BTC-USD for
 * inverse.
 */
const markets = [
  { id: 'btcusdt', symbol: 'BTC/USDT' },
  { id: 'BTC-USDT', symbol: 'BTC/USDT:USDT' },
  { id: 'BTC-USD', symbol: 'BTC/USD:BTC' },
];
const accounts = [{ id: '2', type: 'spot', info: {} }];
/**
 * A spot order holds side and type in one field, so buy-limit has to be split. Cases spread this
 * record and override the id, state or time they are about.
 */
const order = { id: 7, symbol: 'btcusdt', type: 'buy-limit', state: 'submitted' };
/**
 * In milliseconds, as the adapter's callers give times. The candle requests below use seconds, so
 * one hour appears there as 3600.
 */
const hour = 3_600_000;
/**
 * The body must ask for a window of 48 hours: a start 72 hours ago ends 24 hours ago, not now. The
 * pattern also needs end_time to follow start_time directly.
 */
const ofTwoDays = reply({
  expects: { body: new RegExp(`"start_time":${now - 72 * hour},"end_time":${now - 24 * hour}`) },
  body: { code: 200, data: [] },
});
/**
 * Consecutive ids from firstId on. A count of 50 makes a full page, after which the adapter has to
 * ask for more.
 */
const openOrders = (firstId: number, count: number) =>
  Array.from({ length: count }, (_, index) => ({ order_id: firstId + index, contract_code: 'BTC-USD' }));

testAdapter(htx, { ...credentials, accounts }, markets, {
  'behind a relay the signature still names the host of the exchange': {
    // The request goes to the relay with its path prefix, yet carries the very signature of the
    // direct request in the first suite. Signing the relay's host or the prefix would change it.
    call: (exchange) => exchange.fetchBalance(),
    settings: { urls: { api: { spot: 'http://relay.test/proxy/htx' } } },
    dialogue: { [`GET http://relay.test/proxy/htx${spotBalance}`]: { status: 'ok', data: { list: [] } } },
  },
  'fields are signed in the order of their names': {
    // Capital letters sort before small ones, so the login fields precede size, states and symbol.
    // The signature itself comes last, as it is made from the fields before it.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT', undefined, 5),
    dialogue: {
      [`GET /v1/order/orders?${login}&size=5&states=filled&symbol=btcusdt&Signature=3DS2ooAZT0ZGR4HsQ4NuxSAzorth8qD3pzZTtwM8iko%3D`]:
        { status: 'ok', data: [] },
    },
    returns: [],
  },
  'an id in the address is escaped and signed so': {
    // Unescaped, the slash would add a path segment and the question mark would begin the query.
    // The signature has to be made from the escaped path, the one that is sent.
    call: (exchange) => exchange.fetchOrder('a/..?b'),
    dialogue: {
      [`GET /v1/order/orders/a%2F..%3Fb?${login}&Signature=8Z6SQqbH5zhCxYQpcQr22%2BwpcuVRXB6WF1vzzEmAKps%3D`]:
        {
          status: 'ok',
          data: order,
        },
    },
    returns: { id: '7', side: 'buy', type: 'limit', status: 'open' },
  },
  'without an account nothing is signed': {
    // The empty dialogue has no answer for any request, so the error must come from the adapter
    // before anything is sent.
    call: (exchange) => exchange.fetchBalance(),
    settings: { accounts: [] },
    dialogue: {},
    throws: new ExchangeError('htx could not find a spot account'),
  },
  'a margin order never falls back to the spot account': {
    // The only account given is of type spot. Using it would place an order without the isolated
    // margin that was asked for, so the call has to stop before sending.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100, { marginMode: 'isolated' }),
    dialogue: {},
    throws: new ExchangeError('htx could not find a margin account for BTC/USDT'),
  },
  'an error with a known code': {
    call: (exchange) => exchange.fetchTicker('BTC/USDT'),
    dialogue: {
      'GET /market/detail/merged?symbol=btcusdt': { status: 'error', 'err-code': 'api-signature-not-valid' },
    },
    throws: new AuthenticationError('htx {"status":"error","err-code":"api-signature-not-valid"}'),
  },
  'an error that speaks of maintenance': {
    // The code x is not a known one, so the text of the message decides the error type.
    call: (exchange) => exchange.fetchTicker('BTC/USDT'),
    dialogue: {
      'GET /market/detail/merged?symbol=btcusdt': { status: 'error', 'err-code': 'x', 'err-msg': 'maintain' },
    },
    throws: new OnMaintenance(),
  },
  'a code other than 200 is an error, known or not': {
    call: (exchange) => exchange.fetchBalance({ type: 'swap' }),
    dialogue: { 'GET https://api.hbdm.com/v5/account/balance?*': { code: 4711, message: 'no' } },
    throws: new ExchangeError('htx {"code":4711,"message":"no"}'),
  },
  'a batch of which nothing was accepted': {
    // With an empty success list the call throws the error of the refusal, here code 1047, and
    // does not return a list of rejected orders.
    call: (exchange) =>
      exchange.createOrders([
        {
          symbol: 'BTC/USD:BTC',
          type: 'limit',
          side: 'buy',
          amount: 1,
          price: 9,
          params: { offset: 'open' },
        },
      ]),
    dialogue: {
      'POST https://api.hbdm.com/swap-api/v1/swap_batchorder?*': {
        status: 'ok',
        data: { errors: [{ index: 1, err_code: 1047, err_msg: 'Insufficient margin' }], success: [] },
      },
    },
    throws: new InsufficientFunds(),
  },
  'the balance of inverse contracts includes the margin that positions hold': {
    // Used is the sum of frozen and position margin, 0.25 + 0.5 = 0.75, and the total adds the
    // free 1 to make 1.75.
    call: (exchange) => exchange.fetchBalance({ type: 'swap', subType: 'inverse' }),
    dialogue: {
      'POST /swap-api/v1/swap_account_info?*': {
        status: 'ok',
        data: [{ symbol: 'BTC', margin_available: 1, margin_frozen: 0.25, margin_position: 0.5 }],
      },
    },
    returns: { BTC: { free: 1, used: 0.75, total: 1.75 } },
  },
  'isolated margin has a balance for each market, with what is owed': {
    // The exchange reports what is owed as negative amounts. The debt is given as positive and
    // joins loan and interest: 0.4 + 0.01 = 0.41.
    call: (exchange) => exchange.fetchBalance({ marginMode: 'isolated' }),
    dialogue: {
      'GET /v1/margin/accounts/balance?*': {
        status: 'ok',
        data: [
          {
            symbol: 'btcusdt',
            list: Object.entries({ trade: '1', loan: '-0.4', interest: '-0.01' }).map(([type, balance]) => ({
              currency: 'btc',
              type,
              balance,
            })),
          },
        ],
      },
    },
    returns: { 'BTC/USDT': { BTC: { free: 1, debt: 0.41 }, free: { BTC: 1 } } },
  },
  'the last candles of a pair before a time are as many as were asked for': {
    // The until of 3 hours less 1 ms becomes 10799 seconds. The candles opening at 3600 and 7200
    // lie in the window, and the one at 10800 falls just outside it.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1h', undefined, 2, { until: 3 * hour - 1 }),
    dialogue: {
      'GET /market/history/candles?period=60min&symbol=btcusdt&size=2&from=3600&to=10799': {
        status: 'ok',
        data: [{ id: 3600 }, { id: 7200 }],
      },
    },
    returns: [{ 0: hour }, { 0: 2 * hour }],
  },
  'candles of contracts are named by times alone, which a size would annul': {
    // The windows are inclusive, so they are cut one second short to hold the exact number. From 1
    // to 36000 lie ten openings; from 0 there would be eleven. A start at 3595 with two candles
    // ends at 3595 + 7200 - 1 = 10794. In the last call 7200.001 seconds is rounded up to 7201.
    call: async (exchange) => [
      await exchange.fetchOHLCV('BTC/USDT:USDT', '1h', undefined, 10, { until: 10 * hour }),
      await exchange.fetchOHLCV('BTC/USDT:USDT', '1h', hour - 5000, 2),
      // It does not begin with the candle before, which would take a place.
      await exchange.fetchOHLCV('BTC/USDT:USDT', '1h', 2 * hour + 1, 1),
    ],
    dialogue: {
      'GET /linear-swap-ex/market/history/kline?period=60min&contract_code=BTC-USDT&from=1&to=36000': {
        status: 'ok',
        data: [{ id: 3600, open: 1, high: 4, low: 1, close: 2, amount: 5 }],
      },
      'GET /linear-swap-ex/market/history/kline?period=60min&contract_code=BTC-USDT&from=3595&to=10794': {
        status: 'ok',
        data: [{ id: 3600 }, { id: 7200 }],
      },
      'GET /linear-swap-ex/market/history/kline?period=60min&contract_code=BTC-USDT&from=7201&to=10800': {
        status: 'ok',
        data: [{ id: 10800 }],
      },
    },
    returns: [[[hour, 1, 4, 1, 2, 5]], [{ 0: hour }, { 0: 2 * hour }], [{ 0: 3 * hour }]],
  },
  'a window that begins long ago ends as soon as the exchange wants it to': {
    // Trades and orders get windows of 48 hours, the ledger one of 240: from 720 hours ago it ends
    // 480 hours ago, before the until of the caller. A start one hour ago needs no end. The
    // pattern shows this, because size follows directly on the A05 that closes the timestamp,
    // where a sorted end-time would stand.
    call: async (exchange) => [
      await exchange.fetchMyTrades('BTC/USDT', now - 72 * hour),
      await exchange.fetchLedger(undefined, now - 720 * hour, undefined, { until: now - hour }),
      await exchange.fetchMyTrades('BTC/USDT', now - hour),
      await exchange.fetchMyTrades('BTC/USD:BTC', now - 72 * hour),
      await exchange.fetchClosedOrders('BTC/USD:BTC', now - 72 * hour),
    ],
    dialogue: {
      'POST /swap-api/v3/swap_matchresults_exact?*': ofTwoDays,
      'POST /swap-api/v3/swap_hisorders?*': ofTwoDays,
      [`GET /v1/order/matchresults?*&end-time=${now - 24 * hour}&size=500&start-time=${now - 72 * hour}&*`]: {
        status: 'ok',
        data: [],
      },
      [`GET /v2/account/ledger?*&endTime=${now - 480 * hour}&*`]: { code: 200, data: [] },
      [`GET /v1/order/matchresults?*A05&size=500&start-time=${now - hour}&*`]: { status: 'ok', data: [] },
    },
    returns: [[], [], [], [], []],
  },
  'newer orders do not take the place of those before an end': {
    // The orders were made 40 minutes, 1 hour and 2 hours ago for ids 3, 2 and 1. Asking for a
    // size of 1 could bring only order 3, which is too new, so 500 are requested and the limit is
    // applied after the until. An order exactly at the until still counts.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USDT', undefined, 1, { until: now - hour }),
    dialogue: {
      'GET /v1/order/openOrders?*&size=500&*': {
        status: 'ok',
        data: [3, 2, 1].map((id) => ({ ...order, id, 'created-at': now - (2 * hour) / id })),
      },
    },
    returns: [{ id: '2' }],
  },
  'the newest records since a time are cut from a whole page': {
    // Pages arrive newest first, while a limit together with a start keeps the records nearest to
    // that start. Passing the limit of 1 on would bring only the newest, 3 or 9, so whole pages of
    // 100, 50 and 500 are requested and cut to 2 and 7 afterwards.
    call: async (exchange) => [
      ...(await exchange.fetchClosedOrders('BTC/USDT', now - hour, 1)),
      ...(await exchange.fetchSettlementHistory('BTC/USD:BTC', 5, 1)),
      ...(await exchange.fetchDeposits('BTC', 5, 1)),
    ],
    dialogue: {
      'GET /swap-api/v1/swap_settlement_records?contract_code=BTC-USD&page_size=50&start_time=5': {
        status: 'ok',
        data: { settlement_record: [9, 7].map((settlement_time) => ({ settlement_time })) },
      },
      'GET /v1/query/deposit-withdraw?*&size=500&*': {
        status: 'ok',
        data: [9, 7].map((time) => ({ id: time, currency: 'btc', 'created-at': time })),
      },
      'GET /v1/order/orders?*&size=100&*': {
        status: 'ok',
        data: [3, 2].map((id) => ({ ...order, id, state: 'filled', 'created-at': now - hour / id })),
      },
    },
    returns: [{ id: '2' }, { timestamp: 7 }, { id: '7' }],
  },
  'candles of mark prices are asked for by number: so many that they reach back to the start': {
    // This request has a size but no times. Reaching back 9 hours takes 9 + 1 = 10 candles,
    // although only one is wanted. Of the two answered, the one nearest the start is kept, and its
    // close of 8 stands at index 4.
    call: (exchange) => exchange.fetchMarkOHLCV('BTC/USDT:USDT', '1h', now - 9 * hour, 1),
    dialogue: {
      'GET /index/market/history/linear_swap_mark_price_kline?period=60min&contract_code=BTC-USDT&size=10': {
        status: 'ok',
        data: [8, 1].map((hours) => ({ id: Math.floor(now / 1000) - hours * 3600, close: hours })),
      },
    },
    returns: [{ 4: 8 }],
  },
  'no candles of a price that the contracts have none for': {
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT:USDT', '1h', 0, 10, { price: 'index' }),
    dialogue: {},
    throws: new BadRequest('htx swap has no api endpoint for index kline data'),
  },
  'a fee that was paid in points': {
    // Filled-fees is 0 here, so the fee comes from filled-points in the currency of the deduction.
    // The id is the trade-id 5 and not the record's id 1, and the cost is 10 * 2 = 20.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT'),
    dialogue: {
      'GET /v1/order/matchresults?*': {
        status: 'ok',
        data: [
          {
            id: 1,
            'trade-id': 5,
            symbol: 'btcusdt',
            type: 'sell-limit-maker',
            price: '10',
            'filled-amount': '2',
            'filled-fees': '0',
            'filled-points': '0.3',
            'fee-deduct-currency': 'ht',
            role: 'MAKER',
          },
        ],
      },
    },
    returns: [{ id: '5', side: 'sell', type: 'limit', cost: 20, fee: { cost: 0.3, currency: 'HT' } }],
  },
  'a history since a time goes on behind days without records': {
    // An empty window must not end the search. Each window spans 48 hours less 1 ms and starts
    // where the one before ended, so the ends are now - 48 hours - 1, then now - 2, and the last
    // is capped at now.
    call: (exchange) =>
      exchange.fetchClosedOrders('BTC/USDT', now - 96 * hour, undefined, { paginate: true }),
    dialogue: {
      [`GET /v1/order/orders?*end-time=${now - 48 * hour - 1}&*`]: { status: 'ok', data: [] },
      [`GET /v1/order/orders?*end-time=${now - 2}&*`]: {
        status: 'ok',
        data: [{ ...order, state: 'filled', 'created-at': now - hour }],
      },
      [`GET /v1/order/orders?*end-time=${now}&*`]: { status: 'ok', data: [] },
    },
    returns: [{ id: '7', status: 'closed' }],
  },
  'a history since ever begins where the exchange has records': {
    // A start of 0 is raised to 180 days ago plus a minute less 1 ms. Walking from 1970 in short
    // windows would otherwise take a very long row of empty requests.
    call: (exchange) => exchange.fetchLedger(undefined, 0, undefined, { paginate: true }),
    dialogue: {
      [`GET /v2/account/ledger?*startTime=${now - 180 * 24 * hour + 60_000 - 1}&*`]: { code: 200, data: [] },
      'GET /v2/account/ledger?*': { code: 200, data: [] },
    },
    returns: [],
  },
  'open orders are read to the last page': {
    // The first page is full with 50 orders, so a second is requested with page_index 2. Its
    // single order shows that the list has ended, and the length is 51.
    call: async (exchange) => (await exchange.fetchOpenOrders('BTC/USD:BTC')).length,
    dialogue: {
      'POST /swap-api/v1/swap_openorders?*': inTurn(
        ...[openOrders(1, 50), openOrders(51, 1)].map((orders, index) =>
          reply({
            body: { status: 'ok', data: { orders } },
            expects: { body: { contract_code: 'BTC-USD', page_size: 50, page_index: index + 1 } },
          }),
        ),
      ),
    },
    returns: 51,
  },
  'a list of linear orders goes on by the id of the last record, not of its order': {
    // The last record has id 50 and algo_id 150. The next page must be asked for from 50, while
    // the caller sees 150 as the id of the order. A wrong cursor would match the wider pattern and
    // bring the same page again.
    call: async (exchange) => {
      const orders = await exchange.fetchOpenOrders('BTC/USDT:USDT', undefined, undefined, { trigger: true });
      return orders.at(-1);
    },
    dialogue: {
      'GET /v5/algo/order/opens?*from=50&*': { code: 200, data: [] },
      'GET /v5/algo/order/opens?*': {
        code: 200,
        data: openOrders(1, 50).map(({ order_id }) => ({ id: order_id, algo_id: 100 + order_id })),
      },
    },
    returns: { id: '150' },
  },
});

test('the relay finds the hosts of spot and of contracts', () => {
  const pickHost = hostPicker(new htx().describe());
  const hosts = Object.keys(loading).map((request) => new URL(request.replace('GET ', '')));
  // The picker gets only the method and the path, so the path alone must tell the spot host from
  // the contract host. The lists loaded above serve as samples of both.
  expect(hosts.map(({ pathname }) => pickHost('GET', pathname).origin)).toEqual(
    hosts.map(({ origin }) => origin),
  );
});

test('a call beside a reload does not keep the old meaning of a dated contract', async () => {
  const exchange = new htx();
  // Takes a date such as 240628 and builds the contract BTC240628, delivered on 20240628. Both
  // contracts of this test share the type quarter, so BTC_CQ can mean either, depending on which
  // is loaded.
  const quarterly = (date: string) =>
    exchange.parseMarket({
      symbol: 'BTC',
      contract_code: `BTC${date}`,
      contract_type: 'quarter',
      delivery_date: `20${date}`,
      delivery_time: String(Date.parse(`20${date.slice(0, 2)}-${date.slice(2, 4)}-${date.slice(4)}`)),
      pair: 'BTC-USD',
    });
  exchange.setMarkets([quarterly('240628')]);
  // Keeps the reload from asking for currencies, as this test has no dialogue to answer it.
  exchange.fetchCurrencies = async () => ({});
  // Stands for the moment at which the new list is still on its way. The lookup inside it plays
  // the call made beside the reload, and must still find the old contract.
  exchange.fetchMarketsByTypeAndSubType = async () => {
    expect(exchange.tryGetSymbolFromFutureMarkets('BTC_CQ')).toBe('BTC/USD:BTC-240628');
    return [quarterly('240927')];
  };
  await exchange.loadMarkets(true);
  // If the answer given during the reload were remembered beyond it, this would still name the
  // contract of 240628.
  expect(exchange.tryGetSymbolFromFutureMarkets('BTC_CQ')).toBe('BTC/USD:BTC-240927');
});

describe('refusals', () => {
  const exchange = new htx();
  // Used for two paths on purpose: the same code means a missing order under the order path, but
  // only a general error under the margin repayment.
  const missing = { status: 'error', 'err-code': 'base-not-found' };
  const cancelling = { status: 'error', 'err-code': 'order-orderstate-error', 'order-state': 10 };
  // Shares code 1003 with the next answer, so the message has to decide between a login that is
  // refused and a service that fails.
  const unsigned = { code: 1003, message: 'invalid signature' };
  const failed = { code: 1003, message: 'Abnormal redis operation.' };
  const abnormal = { status: 'error', err_code: 1108, err_msg: 'Abnormal service. Please try again later.' };
  const refused = { err_code: 1047, err_msg: 'Insufficient margin available.' };
  // Listed second in the batch below, yet it decides the error type. A busy answer leaves open
  // what became of the order, which InsufficientFunds would hide.
  const busy = { err_code: 1004, err_msg: 'System busy. Please try again later.' };
  const cases: [path: string, answer: Dict, ErrorType: ErrorClass][] = [
    ['/v1/order/orders/7', missing, OrderNotFound],
    ['/v1/margin/orders/7/repay', missing, ExchangeError],
    ['/v1/order/orders/7/submitcancel', cancelling, CancelPending],
    ['/v2/account/transfer', unsigned, AuthenticationError],
    ['/v5/trade/order', failed, ExchangeNotAvailable],
    ['/swap-api/v1/swap_order', abnormal, ExchangeNotAvailable],
    [
      '/swap-api/v1/swap_batchorder',
      { status: 'ok', data: { errors: [refused, busy], success: [] } },
      ExchangeNotAvailable,
    ],
  ];
  test.each(cases)('%s %o', async (path, answer, ErrorType) => {
    // The status is 200 throughout, so the error has to be recognised from the body alone.
    const response = { status: 200, statusText: '', headers: {}, text: async () => JSON.stringify(answer) };
    const { error } = await outcomeOf(() =>
      exchange.handleRestResponse(response as HttpResponse, `https://htx.test${path}`, 'POST'),
    );
    // Compares the exact class, since an instance check would also accept a subclass where the
    // general ExchangeError is expected.
    expect(error?.constructor).toBe(ErrorType);
  });
});
