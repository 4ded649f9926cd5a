/*
 * Checks the blofin adapter with canned HTTP dialogues: a case makes one or more calls, and the
 * requests, the results or the error are compared. The first block loads the instruments, and the
 * second works on one swap whose contract size and steps shape most of the numbers. It goes from
 * signing through orders, stops, batches and cancels to reading orders, trades and positions, then
 * to paging, and ends with the choice of error classes. Helpers build the usual envelope, the
 * signature and long pages of records.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { blofin } from '../../../marlix/exchanges/blofin/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret', password: 'phrase' };
const symbol = 'BTC/USDT:USDT';
/**
 * One contract is 0.001 BTC, so costs are price × size × 0.001. The price step of 5 is coarse
 * enough to make rounding visible: 101 becomes 100.
 */
const markets = [{ id: 'BTC-USDT', symbol, contractSize: 0.001, precision: { amount: 0.1, price: 5 } }];

const ok = (data: unknown) => ({ code: '0', msg: 'success', data });
/**
 * The base64 is taken of the hex text, not of the digest's raw bytes; encoding the bytes directly
 * would give a different, shorter string.
 */
const signatureOf = (text: string) => btoa(createHmac('sha256', 'secret').update(text).digest('hex'));
/**
 * The fields that most order bodies share. Cases spread it first, so what they write after it
 * wins.
 */
const sent = { instId: 'BTC-USDT', side: 'buy', size: '2', marginMode: 'cross' };
const placed = ok([{ orderId: '1', code: '0' }]);
const hour = 3_600_000;
/**
 * Builds a page with the newest rate first, one per hour. `hourlyRates(160, 100)` covers the hours
 * 160 down to 61.
 */
const hourlyRates = (newest: number, count: number) =>
  ok(
    Array.from({ length: count }, (_, index) => ({
      fundingTime: (newest - index) * hour,
      fundingRate: '0.1',
    })),
  );

/**
 * Builds a page with the newest position first. Id 200 was closed at `now`, and each lower id one
 * second earlier, so id 5 lies at now − 195 s.
 */
const closedPositions = (newest: number, count: number) =>
  ok(
    Array.from({ length: count }, (_, index) => ({
      historyId: String(newest - index),
      instId: 'BTC-USDT',
      updateTime: String(now + (newest - index - 200) * 1000),
    })),
  );

testAdapter(blofin, credentials, undefined, {
  'linear swaps settle in their quote currency and have fees of their own; no future takes their place': {
    // `BTC-USDT` names no settle currency and falls back to its quote currency; the inverse
    // contract settles in BTC. The future has the same base and quote as the first swap and must
    // not overwrite it.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET /api/v1/market/instruments': ok([
        {
          instId: 'BTC-USDT',
          instType: 'SWAP',
          baseCurrency: 'BTC',
          quoteCurrency: 'USDT',
          contractValue: '0.001',
          lotSize: '0.1',
          tickSize: '0.5',
          state: 'live',
        },
        { instId: 'BTC-USDT-0328', instType: 'FUTURE', baseCurrency: 'BTC', quoteCurrency: 'USDT' },
        {
          instId: 'BTC-USD',
          instType: 'SWAP',
          contractType: 'inverse',
          baseCurrency: 'BTC',
          quoteCurrency: 'USD',
          settleCurrency: 'BTC',
        },
      ]),
    },
    returns: {
      [symbol]: {
        id: 'BTC-USDT',
        linear: true,
        active: true,
        contractSize: 0.001,
        taker: 0.0006,
        precision: { amount: 0.1, price: 0.5 },
        limits: { leverage: { max: 100 } },
      },
      'BTC/USD:BTC': { id: 'BTC-USD', inverse: true, linear: false },
    },
  },
});

testAdapter(blofin, credentials, markets, {
  'a query is signed with the path': {
    // The signed text is the path with its query, the method, the timestamp and the nonce, in that
    // order. Timestamp and nonce are both `now` here, hence the repetition. The account type
    // `future` is sent as `futures`.
    call: (exchange) => exchange.fetchBalance({ type: 'future' }),
    dialogue: {
      'GET /api/v1/asset/balances?accountType=futures': ok([
        { currency: 'USDT', balance: '5', available: '4', frozen: '1' },
      ]),
    },
    headers: {
      'access-key': 'key',
      'access-passphrase': 'phrase',
      'access-nonce': `${now}`,
      'access-sign': signatureOf(`/api/v1/asset/balances?accountType=futuresGET${now}${now}`),
    },
    returns: { USDT: { free: 4, used: 1, total: 5 } },
  },
  'a body is signed last, and a second request of the same millisecond has another nonce': {
    // The headers are those of the second request: `now` was used by the first, so timestamp and
    // nonce move on to now + 1. The body follows them in the signed text. For USDT the used part
    // is equity minus available, 10 − 6 = 4, not the frozen 1. For BTC the total is the sum 2 + 1
    // = 3.
    call: async (exchange) => [await exchange.fetchBalance(), await exchange.setPositionMode(true)],
    dialogue: {
      'GET /api/v1/account/balance': ok({
        ts: '7',
        details: [
          { currency: 'USDT', equity: '10', available: '6', frozen: '1' },
          { currency: 'BTC', equity: '', availableEquity: '2', frozen: '1' },
        ],
      }),
      'POST /api/v1/account/set-position-mode': ok({}),
    },
    headers: {
      'access-nonce': `${now + 1}`,
      'access-sign': signatureOf(
        `/api/v1/account/set-position-modePOST${now + 1}${now + 1}{"positionMode":"long_short_mode"}`,
      ),
    },
    returns: [
      { timestamp: 7, USDT: { free: 6, used: 4, total: 10 }, BTC: { free: 2, used: 1, total: 3 } },
      {},
    ],
  },
  'a time in force becomes the type, and an attached stop at the market keeps its price of -1': {
    // Prices go to the nearest step of 5: 101 to 100, 91 to 90, 121 to 120 and 124 to 125. The
    // stop loss has no price of its own and gets -1, which stands for the market and must escape
    // that rounding. The returned order still has the type `limit`, although `ioc` was sent.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 2, 101, {
        timeInForce: 'IOC',
        hedged: true,
        stopLoss: { stopPrice: 91 },
        takeProfit: { triggerPrice: 121, price: 124 },
      }),
    settings: { options: { brokerId: 'b1' } },
    dialogue: { 'POST /api/v1/trade/order': placed },
    body: {
      ...sent,
      orderType: 'ioc',
      price: '100',
      positionSide: 'long',
      brokerId: 'b1',
      slTriggerPrice: '90',
      slOrderPrice: '-1',
      tpTriggerPrice: '120',
      tpOrderPrice: '125',
    },
    returns: { id: '1', type: 'limit', side: 'buy', symbol },
  },
  'a hedged order that only reduces names the position that it closes': {
    // In hedge mode both sides can be open, so the side to close is the opposite of the order's: a
    // buy closes the short, a sell the long. A stop loss price implies reducing without being
    // told. The flag is the string `true` for a plain order but a boolean for a trigger order.
    call: async (exchange) => {
      await exchange.createOrder(symbol, 'market', 'buy', 2, undefined, { hedged: true, reduceOnly: true });
      return exchange.createOrder(symbol, 'market', 'sell', 2, undefined, {
        hedged: true,
        stopLossPrice: 90,
      });
    },
    dialogue: {
      'POST /api/v1/trade/order': reply({
        expects: { body: { ...sent, orderType: 'market', positionSide: 'short', reduceOnly: 'true' } },
        body: placed,
      }),
      'POST /api/v1/trade/order-algo': ok({ algoId: '2', code: '0' }),
    },
    body: {
      ...sent,
      side: 'sell',
      orderType: 'trigger',
      positionSide: 'long',
      triggerPrice: '90',
      orderPrice: '-1',
      reduceOnly: true,
    },
    returns: { id: '2' },
  },
  'both stops of a position go together, in the margin mode of the options': {
    // Two stops in one call use the tpsl endpoint rather than two orders. The limit prices belong
    // to the stops, so the missing order price is no error, and -1 passes through as the market.
    // The option replaces the default margin mode `cross`, and `reduceOnly` is true by default.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 2, undefined, {
        stopLossPrice: 110,
        stopLossLimitPrice: 115,
        takeProfitPrice: 90,
        takeProfitLimitPrice: -1,
      }),
    settings: { options: { marginMode: 'isolated' } },
    dialogue: { 'POST /api/v1/trade/order-tpsl': ok({ tpslId: '3' }) },
    body: {
      ...sent,
      marginMode: 'isolated',
      positionSide: 'net',
      reduceOnly: true,
      slTriggerPrice: '110',
      slOrderPrice: '115',
      tpTriggerPrice: '90',
      tpOrderPrice: '-1',
    },
    returns: { id: '3' },
  },
  'a stop that may open a position says so': {
    // `tpsl: true` sends a single stop to the tpsl endpoint instead of the trigger one. The
    // explicit `reduceOnly: false` has to win over the default of true.
    call: (exchange) =>
      exchange.createOrder(symbol, 'market', 'buy', 2, undefined, {
        stopLossPrice: 110,
        tpsl: true,
        reduceOnly: false,
      }),
    dialogue: { 'POST /api/v1/trade/order-tpsl': ok({ tpslId: '3' }) },
    body: { ...sent, positionSide: 'net', reduceOnly: false, slTriggerPrice: '110', slOrderPrice: '-1' },
  },
  'an order that waits has no place in a batch': {
    // The batch endpoint takes plain orders. Sending this one there without its trigger would sell
    // at once, so the whole batch is refused before a request.
    call: (exchange) =>
      exchange.createOrders([
        { symbol, type: 'market', side: 'sell', amount: 1, params: { takeProfitPrice: 110 } },
      ]),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a limit order without a price is refused, also one that waits': {
    // Without the check the missing price could turn the order into one at the market once it
    // triggers.
    call: (exchange) => exchange.createOrder(symbol, 'limit', 'sell', 2, undefined, { triggerPrice: 90 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a stop with a limit needs its own limit price': {
    // The price of 100 is not taken as the stop's limit; `stopLossLimitPrice` has to say it, or
    // the caller would get a limit that was meant for something else.
    call: (exchange) =>
      exchange.createOrder(symbol, 'limit', 'buy', 2, 100, { stopLossPrice: 110, tpsl: true }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'an own type is not replaced by a trigger': {
    // A trigger order is sent with the type `trigger`, which leaves no place for `fok`; the
    // condition would be lost without a word.
    call: (exchange) => exchange.createOrder(symbol, 'fok', 'buy', 2, 100, { triggerPrice: 110 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a refusal inside the data raises, also with an unknown code': {
    // The envelope reports success with code 0, so the entry's own code has to be checked as well.
    // For 999 no class is known, and the general one is raised.
    call: (exchange) => exchange.createOrder(symbol, 'market', 'buy', 2, undefined, { triggerPrice: 110 }),
    dialogue: { 'POST /api/v1/trade/order-algo': ok({ algoId: '2', code: '999', msg: 'no' }) },
    throws: new ExchangeError(),
  },
  'refused entries stay in a batch, wherever they stand and whatever the envelope says': {
    // In a batch some orders may have been placed, and raising would hide their ids. A refused
    // entry therefore becomes an order with the status `rejected`, in its own position. The second
    // answer has a failing envelope code of 2 and must still be read entry by entry.
    call: async (exchange) => {
      const orders = [1, 2].map((amount) => ({ symbol, type: 'market', side: 'buy', amount }));
      return [...(await exchange.createOrders(orders)), ...(await exchange.createOrders(orders))];
    },
    dialogue: {
      'POST /api/v1/trade/batch-orders': inTurn(ok([{ code: '152006' }, { orderId: '1', code: '0' }]), {
        code: '2',
        data: [{ orderId: '2', code: '0' }, { code: '999' }],
      }),
    },
    returns: [{ status: 'rejected' }, { id: '1' }, { id: '2' }, { status: 'rejected' }],
  },
  'the refused cancel of one stop raises, although it travels as a batch': {
    // The endpoint takes a list even for one stop. Code 152006 is kept as a rejected entry in a
    // batch, but here there is one order, and the caller must learn that it still stands.
    call: (exchange) => exchange.cancelOrder('3', symbol, { TPSL: true }),
    dialogue: { 'POST /api/v1/trade/cancel-tpsl': ok([{ tpslId: '3', code: '152006' }]) },
    body: [{ tpslId: '3', instId: 'BTC-USDT' }],
    throws: new InvalidOrder(),
  },
  'trigger orders are cancelled one by one, and one that is gone does not hide the others': {
    // This endpoint takes one id per request. The refusal of the first, code 102068, becomes a
    // rejected entry, and the loop goes on to the second instead of stopping there.
    call: (exchange) => exchange.cancelOrders(['1', '2'], symbol, { trigger: true }),
    dialogue: {
      'POST /api/v1/trade/cancel-algo': inTurn(
        reply({
          expects: { body: { algoId: '1', instId: 'BTC-USDT' } },
          body: ok({ algoId: '1', code: '102068' }),
        }),
        reply({
          expects: { body: { algoId: '2', instId: 'BTC-USDT' } },
          body: ok({ algoId: '2', code: '0' }),
        }),
      ),
    },
    returns: [{ id: '1', status: 'rejected' }, { id: '2' }],
  },
  'client ids take the place of the ids': {
    // The string is split at the comma into two entries, and the id `1` from the argument is not
    // sent.
    call: (exchange) => exchange.cancelOrders(['1'], symbol, { clientOrderId: 'a,b' }),
    dialogue: {
      'POST /api/v1/trade/cancel-batch-orders': ok([{ clientOrderId: 'a' }, { clientOrderId: 'b' }]),
    },
    body: ['a', 'b'].map((clientOrderId) => ({ clientOrderId, instId: 'BTC-USDT' })),
    returns: [{ clientOrderId: 'a' }, { clientOrderId: 'b' }],
  },
  "an order's cost knows nothing of leverage, and -1 is no price": {
    // The cost is 2 filled contracts × 50000 × 0.001 = 100; dividing by the leverage would give
    // 10, which is margin and not cost. The remainder is 4 − 2 = 2. A price of -1 means the market
    // and is reported as undefined, and the negative fee becomes a cost of 0.1.
    call: (exchange) => exchange.fetchOpenOrders(symbol, undefined, undefined, { trigger: true }),
    dialogue: {
      'GET /api/v1/trade/orders-algo-pending?orderType=trigger&instId=BTC-USDT&limit=100': ok([
        {
          algoId: '2',
          instId: 'BTC-USDT',
          orderType: 'conditional',
          orderPrice: '-1',
          slOrderPrice: '-1',
          size: '4',
          filledSize: '2',
          averagePrice: '50000',
          leverage: '10',
          fee: '-0.1',
          state: 'live',
        },
      ]),
    },
    returns: [
      {
        type: 'trigger',
        price: undefined,
        stopLossPrice: undefined,
        cost: 100,
        remaining: 2,
        fee: { cost: 0.1, currency: 'USDT' },
      },
    ],
  },
  'a trigger order that has triggered does not tell what was filled': {
    // `effective` says that the trigger fired, not that the resulting order was filled. The order
    // counts as closed, but filled, remaining and cost stay undefined rather than suggest 4 or 0.
    call: (exchange) => exchange.fetchClosedOrders(symbol, undefined, undefined, { trigger: true }),
    dialogue: {
      'GET /api/v1/trade/orders-algo-history?orderType=trigger&instId=BTC-USDT': ok([
        { algoId: '2', instId: 'BTC-USDT', orderPrice: '90', size: '4', state: 'effective' },
      ]),
    },
    returns: [{ status: 'closed', amount: 4, filled: undefined, remaining: undefined, cost: undefined }],
  },
  'stops tell their triggers, and an order that was cancelled after a fill is cancelled': {
    // The reported stop prices are the triggers 90 and 110, not the order prices 85 and -1.
    // `partially_canceled` ends the order, so it must not appear as open.
    call: (exchange) => exchange.fetchClosedOrders(symbol, undefined, undefined, { tpsl: true }),
    dialogue: {
      'GET /api/v1/trade/orders-tpsl-history?instId=BTC-USDT': ok([
        {
          tpslId: '3',
          instId: 'BTC-USDT',
          slTriggerPrice: '90',
          slOrderPrice: '85',
          tpTriggerPrice: '110',
          tpOrderPrice: '-1',
          triggerPrice: '95',
          state: 'partially_canceled',
        },
      ]),
    },
    returns: [{ stopLossPrice: 90, takeProfitPrice: 110, triggerPrice: 95, status: 'canceled' }],
  },
  'a mark price is that of its market': {
    // The answer lists another market first; the entry is found by its `instId`, not by its
    // position.
    call: (exchange) => exchange.fetchMarkPrice(symbol),
    dialogue: {
      'GET /api/v1/market/mark-price?instId=BTC-USDT': ok([
        { instId: 'ETH-USDT', markPrice: '2' },
        { instId: 'BTC-USDT', markPrice: '100' },
      ]),
    },
    returns: { symbol, markPrice: 100 },
  },
  'candles since a time end where their number is reached, or earlier': {
    // Two candles of an hour from 3,600,000 end before 3,600,000 + 2 × 3,600,000 = 10,800,000. An
    // earlier `until` wins, and one millisecond is added so that the candle at 7,200,000 itself is
    // included. Without an end the exchange would give the newest candles. The answer is newest
    // first and gets reversed; the volume is the last column, 9, not 900.
    call: async (exchange) => [
      ...(await exchange.fetchOHLCV(symbol, '1h', 3_600_000, 2)),
      ...(await exchange.fetchOHLCV(symbol, '1h', 3_600_000, 2, { until: 7_200_000 })),
    ],
    dialogue: {
      'GET /api/v1/market/candles?instId=BTC-USDT&bar=1H&limit=2&after=10800000': ok([
        ['7200000', '1', '4', '1', '2', '900', '9'],
        ['3600000', '1', '4', '1', '2', '900', '9'],
      ]),
      'GET /api/v1/market/candles?instId=BTC-USDT&bar=1H&limit=2&after=7200001': ok([]),
    },
    returns: [
      [3_600_000, 1, 4, 1, 2, 9],
      [7_200_000, 1, 4, 1, 2, 9],
    ],
  },
  'spot fills are no contracts': {
    // The same id stands for a spot pair here, so the symbol loses its settle part and the
    // contract size is left out: 100 × 2 = 200, not 0.2. `base_currency` is a placeholder that has
    // to be resolved to BTC.
    call: (exchange) => exchange.fetchMyTrades(symbol, undefined, undefined, { type: 'spot' }),
    dialogue: {
      'GET /api/v1/spot/trade/fills-history?instId=BTC-USDT&instType=SPOT': ok([
        { instId: 'BTC-USDT', fillPrice: '100', fillSize: '2', fee: '0.002', feeCurrency: 'base_currency' },
      ]),
    },
    returns: [{ symbol: 'BTC/USDT', cost: 200, fee: { cost: 0.002, currency: 'BTC' } }],
  },
  'the size of a contract that is no longer listed is unknown, and so is its cost': {
    // The known market gives 100 × 2 × 0.001 = 0.2. For the unlisted one a contract size of 1
    // would be a guess, so its cost stays undefined while its amount is kept.
    call: (exchange) => exchange.fetchMyTrades(),
    dialogue: {
      'GET /api/v1/trade/fills-history': ok([
        { instId: 'BTC-USDT', fillPrice: '100', fillSize: '2', ts: '1' },
        { instId: 'ABC-USDT', fillPrice: '100', fillSize: '2', ts: '2' },
      ]),
    },
    returns: [{ cost: 0.2 }, { amount: 2, cost: undefined }],
  },
  'a one-way position tells its side by its sign': {
    // The -3 splits into the side `short` and 3 contracts. The initial margin is 1000 / 20 = 50,
    // apart from the collateral of 60. The maintenance share is 1.26 / 1000 = 0.00126, rounded to
    // 0.0013, and the margin ratio is 1.26 / 60 = 0.021.
    call: (exchange) => exchange.fetchPosition(symbol),
    dialogue: {
      'GET /api/v1/account/positions?instId=BTC-USDT': ok([
        {
          instId: 'BTC-USDT',
          positionSide: 'net',
          positions: '-3',
          marginMode: 'isolated',
          leverage: '20',
          notionalUsd: '1000',
          margin: '60',
          maintenanceMargin: '1.26',
        },
      ]),
    },
    returns: {
      side: 'short',
      hedged: false,
      contracts: 3,
      initialMargin: 50,
      collateral: 60,
      maintenanceMarginPercentage: 0.0013,
      marginRatio: 0.021,
    },
  },
  'a closed position tells its side and size apart': {
    // `closePositions` has no sign, so the direction must come from `side`; reading it like an
    // open position would report a long.
    call: (exchange) => exchange.fetchPositionsHistory(),
    dialogue: {
      'GET /api/v1/account/positions-history': ok([
        { instId: 'BTC-USDT', positionSide: 'net', side: 'sell', closePositions: '2' },
      ]),
    },
    returns: [{ side: 'short', contracts: 2 }],
  },
  'with a start, closed positions are read back to it': {
    // The first page holds the ids 200 to 101, so the next one is asked for `after=101` and
    // reaches down to id 2. The start at now − 195 s corresponds to id 5; the older ids are cut
    // off, which leaves 200 − 5 + 1 = 196.
    call: async (exchange) =>
      (await exchange.fetchPositionsHistory([symbol], now - 195_000, undefined, { paginate: true })).length,
    dialogue: {
      'GET /api/v1/account/positions-history?instId=BTC-USDT&limit=100': closedPositions(200, 100),
      'GET /api/v1/account/positions-history?instId=BTC-USDT&limit=100&after=101': closedPositions(100, 99),
    },
    returns: 196,
  },
  'pages of trigger orders go back from the oldest id': {
    // The last id of a page, 2, is the cursor of the next. A page of two is well under the limit
    // of 100 but does not end the walk; the empty page does.
    call: (exchange) =>
      exchange.fetchOpenOrders(symbol, undefined, undefined, { trigger: true, paginate: true }),
    dialogue: {
      'GET /api/v1/trade/orders-algo-pending?orderType=trigger&instId=BTC-USDT&limit=100': ok(
        [3, 2].map((createTime) => ({ algoId: String(createTime), instId: 'BTC-USDT', createTime })),
      ),
      'GET /api/v1/trade/orders-algo-pending?orderType=trigger&instId=BTC-USDT&limit=100&after=2': ok([]),
    },
    returns: [{ id: '3' }, { id: '2' }],
  },
  'funding rates from a start on end before the newest ones, however often they are paid': {
    // `before` is one less than the start so that the start itself is included. The end allows 8
    // hours for the one wanted rate: 28,800,000 + 28,800,000 = 57,600,000, well ahead of `until`.
    // These rates are 4 hours apart, so two come back, and the one nearest the start is kept.
    call: (exchange) => exchange.fetchFundingRateHistory(symbol, 28_800_000, 1, { until: 1e12 }),
    dialogue: {
      'GET /api/v1/market/funding-rate-history?instId=BTC-USDT&before=28799999&limit=100&after=57600000': ok([
        { instId: 'BTC-USDT', fundingRate: '0.2', fundingTime: '43200000' },
        { instId: 'BTC-USDT', fundingRate: '0.1', fundingTime: '28800000' },
      ]),
    },
    returns: [{ timestamp: 28_800_000, fundingRate: 0.1 }],
  },
  'of rates that are paid every hour, the pages of a range are read down to its start': {
    // Twenty rates at 8 hours each give the end 1 + 20 × 8 = 161 hours. Hourly payments fill the
    // first page with the hours 160 to 61, which does not reach the start, so a second page is
    // needed for 60 to 1. Only then can the oldest twenty, hours 1 to 20, be picked.
    call: async (exchange) => {
      const rates = await exchange.fetchFundingRateHistory(symbol, hour, 20);
      return rates.map(({ timestamp }) => timestamp! / hour);
    },
    dialogue: {
      [`GET /api/v1/market/funding-rate-history?instId=BTC-USDT&before=${hour - 1}&limit=100&after=${161 * hour}`]:
        hourlyRates(160, 100),
      [`GET /api/v1/market/funding-rate-history?instId=BTC-USDT&before=${hour - 1}&limit=100&after=${61 * hour}`]:
        hourlyRates(60, 60),
    },
    returns: Array.from({ length: 20 }, (_, index) => index + 1),
  },
  'the oldest records of a range are picked out of a whole page': {
    // One record is wanted, yet the requests ask for 100: the exchange lists the newest first, so
    // a limit of 1 would return the record at 8 instead of the one at 6. The ledger takes its
    // range as `before` and `after`, the orders as `begin` and `end`.
    call: async (exchange) => [
      ...(await exchange.fetchLedger('USDT', 5, 1, { until: 9 })),
      ...(await exchange.fetchClosedOrders(symbol, 5, 1, { until: 9 })),
    ],
    dialogue: {
      'GET /api/v1/asset/bills?limit=100&currency=USDT&before=4&after=9': ok([
        { transferId: 't2', currency: 'USDT', ts: '8' },
        { transferId: 't1', currency: 'USDT', ts: '6' },
      ]),
      'GET /api/v1/trade/orders-history?instId=BTC-USDT&limit=100&begin=5&end=9': ok([
        { orderId: 'o2', instId: 'BTC-USDT', createTime: '8' },
        { orderId: 'o1', instId: 'BTC-USDT', createTime: '6' },
      ]),
    },
    returns: [{ id: 't1' }, { id: 'o1' }],
  },
  'a transfer is not rounded to the step of contracts': {
    // The amount is in BTC, not in contracts; the market's step of 0.1 would change 0.06 to
    // another sum. The account `swap` is called `futures` by the exchange.
    call: (exchange) => exchange.transfer('BTC', 0.06, 'funding', 'swap'),
    dialogue: { 'POST /api/v1/asset/transfer': ok({ transferId: 't1' }) },
    body: { currency: 'BTC', amount: '0.06', fromAccount: 'funding', toAccount: 'futures' },
    returns: { id: 't1' },
  },
  'pages of trades go on from the oldest one': {
    // The cursor is the trade id of the oldest entry, and again an empty page ends the walk.
    call: (exchange) => exchange.fetchTrades(symbol, undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /api/v1/market/trades?instId=BTC-USDT&limit=100': ok([3, 2].map((ts) => ({ tradeId: ts, ts }))),
      'GET /api/v1/market/trades?instId=BTC-USDT&limit=100&after=2': ok([]),
    },
    returns: [{ id: '3' }, { id: '2' }],
  },
  'the message of an error counts before its code': {
    // The wording tells of missing margin, which a caller can act on, so it is matched before code
    // 102002 is looked up.
    call: (exchange) => exchange.createOrder(symbol, 'market', 'buy', 2),
    dialogue: {
      'POST /api/v1/trade/order': {
        code: '102002',
        msg: 'Order failed. Insufficient USDT margin in account',
      },
    },
    throws: new InsufficientFunds(),
  },
  'where all has failed, the entry tells why': {
    // Code 1 on the envelope says no more than that the request failed. The code inside the entry,
    // 103003, decides the class.
    call: (exchange) => exchange.createOrder(symbol, 'market', 'buy', 2),
    dialogue: { 'POST /api/v1/trade/order': { code: '1', msg: 'Failed', data: [{ code: '103003' }] } },
    throws: new InsufficientFunds(),
  },
  'an unknown code is told by the words of its message': {
    // Code 9 has no class, so a known phrase within the message is searched for; finding it marks
    // the failure as one of the exchange, not of the request.
    call: (exchange) => exchange.fetchTicker(symbol),
    dialogue: { 'GET /api/v1/market/tickers?instId=BTC-USDT': { code: '9', msg: 'a server error' } },
    throws: new ExchangeNotAvailable(),
  },
});
