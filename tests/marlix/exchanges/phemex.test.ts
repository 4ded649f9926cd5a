/*
 * Checks the phemex adapter against scripted exchanges of requests and answers. Each case makes a
 * call and pairs it with the requests it should send, the canned answers, and the result, body,
 * headers or error that must follow. The first group gets no markets, so its dialogues begin with
 * the product lists; the second is handed markets and currencies and goes straight to its own
 * request. Signatures, time windows and record times are computed from the harness's now, so they
 * agree with the adapter only on one shared clock. An empty dialogue means that the call must be
 * refused before anything is sent.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadResponse,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { phemex } from '../../../marlix/exchanges/phemex/index.ts';
import { now, testAdapter } from '../harness.ts';

/**
 * USD has scale 4 while the others have 8, so a sum read at the wrong scale is off by a factor of
 * 10000.
 */
const currencies = {
  BTC: { id: 'BTC', code: 'BTC', valueScale: 8 },
  USDT: { id: 'USDT', code: 'USDT', valueScale: 8 },
  USDC: { id: 'USDC', code: 'USDC', valueScale: 8 },
  USD: { id: 'USD', code: 'USD', valueScale: 4 },
};
const day = 86_400_000;
const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * With scale 8, a price of 100 travels as 10000000000 and a ratio of 0.0006 as 60000.
 */
const scales = { priceScale: 8, valueScale: 8, ratioScale: 8 };
/**
 * Fields after the spread override it, so their order matters. SHIB/USDT has value scale 2
 * although USDT has 8, a conflict that one case needs. The two USD contracts have price scale 4,
 * where 100 becomes 1000000. ETHUSD has its risk limits in info because the tiers case reads them
 * from there.
 */
const markets = [
  { id: 'sBTCUSDT', symbol: 'BTC/USDT', ...scales },
  { id: 'sSHIBUSDT', symbol: 'SHIB/USDT', ...scales, valueScale: 2 },
  // Scales that would show if plain figures went through them.
  { id: 'BTCUSDT', symbol: 'BTC/USDT:USDT', ...scales },
  { id: 'BTCUSDC', symbol: 'BTC/USDC:USDC', ...scales },
  { id: 'BTCUSD', symbol: 'BTC/USD:BTC', ...scales, priceScale: 4 },
  {
    id: 'ETHUSD',
    symbol: 'ETH/USD:USD',
    ...scales,
    priceScale: 4,
    info: { riskLimits: [{ limit: 100, maintenanceMargin: '0.5%' }] },
  },
];

/**
 * The expiry is in whole seconds, one minute after now, and is part of the signed text, so header
 * and signature must use the same value.
 */
const expiry = String(Math.floor(now / 1000) + 60);
/**
 * The signed text is path, query, expiry and body, joined without separators. The question mark is
 * left out as well, so callers pass '/accounts/accountPositionscurrency=BTC'. The key and secret
 * must equal those in credentials.
 */
const signed = (pathAndQuery: string, body = '') => ({
  'x-phemex-access-token': 'key',
  'x-phemex-request-expiry': expiry,
  'x-phemex-request-signature': createHmac('sha256', 'secret')
    .update(pathAndQuery + expiry + body)
    .digest('hex'),
});
/**
 * The least that an accepted order answers, for cases that look mainly at the request.
 */
const placed = { code: 0, data: { orderID: 'o1' } };
/**
 * A fixed client id keeps bodies predictable, as an order without one gets a generated id. The
 * name doubles as the shorthand key in params and expected bodies.
 */
const clOrdID = 'c1';

/** A page of past orders, and an order that was made so many milliseconds ago. */
const spotOrders = (start: number, end: number) =>
  `GET /exchange/spot/order?symbol=sBTCUSDT&start=${start}&limit=3&end=${end}`;
/**
 * Six zeros turn milliseconds into nanoseconds. The value stays a string because a number of that
 * size exceeds what JavaScript holds exactly.
 */
const spotOrder = (orderID: string, age: number) => ({ orderID, createTimeNs: `${now - age}000000` });

/** Funding that was paid on a swap: a page of three payments, and those of so many milliseconds ago. */
const fundingFees = (offset = '', limit = 3) =>
  `GET /api-data/g-futures/funding-fees?symbol=BTCUSDT&limit=${limit}${offset && `&offset=${offset}`}`;
/**
 * The fee equals the age, so an amount identifies its payment: feesPaid(7) is a payment of 7 made
 * 7 ms ago and must come back as -7.
 */
const feesPaid = (...ages: number[]) =>
  ages.map((age) => ({ symbol: 'BTCUSDT', currency: 'USDT', execFeeRv: `${age}`, createTime: now - age }));
/**
 * The start lies 99 ms back, which covers the ages used here. The answers decide what an offset
 * means. If offset 1 repeats payments 2 and 3, it counts records, and offsets 3 and 6 bring the
 * rest. If offset 1 brings 4, 5 and 6, it counts pages; offset 3 is then empty, and payment 7 is
 * found only at offset 2.
 */
const allFundingFees = (exchange: phemex, maxEntriesPerRequest = 3) =>
  exchange.fetchFundingHistory('BTC/USDT:USDT', now - 99, undefined, {
    paginate: true,
    maxEntriesPerRequest,
  });
/**
 * Oldest first, and each payment once, although pages that are offset by records overlap.
 */
const sevenFees = [-7, -6, -5, -4, -3, -2, -1].map((amount) => ({ amount }));

/**
 * The texts here need parsing: '10 SHIB' gives an amount step of 10, '5,000,000 USDT' a maximum
 * cost of 5000000, and '1000 X' the code 1000X. The risk limits stand apart from the products and
 * are joined to them by symbol.
 */
const products = {
  currencies: [
    { currency: 'BTC', valueScale: 8, minValueEv: 1, status: 'Listed' },
    { currency: 'SHIB', valueScale: 2 },
  ],
  products: [
    {
      symbol: 'sSHIBUSDT',
      type: 'Spot',
      baseCurrency: 'SHIB',
      quoteCurrency: 'USDT',
      priceScale: 8,
      baseTickSize: '10 SHIB',
      maxOrderValue: '5,000,000 USDT',
    },
    {
      symbol: 'BTCUSD',
      type: 'Perpetual',
      contractUnderlyingAssets: 'USD',
      quoteCurrency: 'USD',
      settleCurrency: 'BTC',
      contractSize: '1 USD',
      ratioScale: 8,
    },
  ],
  perpProductsV2: [
    {
      symbol: 'u1000XUSDT',
      type: 'PerpetualV2',
      baseCurrency: '1000 X',
      quoteCurrency: 'USDT',
      settleCurrency: 'USDT',
    },
  ],
  riskLimits: [{ symbol: 'BTCUSD', riskLimits: [{ limit: 100 }] }],
};
/**
 * The maker fee comes from the second list but is scaled by the ratioScale of the first: -25000 /
 * 10^8 = -0.00025.
 */
const loading = {
  'GET /public/products': { code: 0, data: products },
  'GET /v1/exchange/public/products': { code: 0, data: [{ symbol: 'BTCUSD', makerFeeRateEr: -25000 }] },
};

// Without markets, the adapter has to load them itself, so both product lists belong to each
// dialogue of this group.
testAdapter(phemex, credentials, undefined, {
  'markets are put together from both product lists': {
    // One product of each kind is checked: a spot pair, an inverse contract settled in BTC, and a
    // linear one that names no contract size and gets 1. The risk limit 100 comes back as the text
    // '100' inside info.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: loading,
    returns: {
      'SHIB/USDT': { valueScale: 2, precision: { amount: 10 }, limits: { cost: { max: 5000000 } } },
      'BTC/USD:BTC': {
        inverse: true,
        contractSize: 1,
        maker: -0.00025,
        info: { riskLimits: [{ limit: '100' }] },
      },
      '1000X/USDT:USDT': { linear: true, contractSize: 1 },
    },
  },
  'each spot wallet is read at the scale of its currency': {
    // For BTC, used is the sum of both locks: 0.4 + 0.1 = 0.5, which leaves 1 of 1.5 free. SHIB
    // has scale 2, so 12345 is 123.45; at scale 8 it would nearly vanish. The update time is cut
    // from nanoseconds to milliseconds.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...loading,
      'GET /spot/wallets': {
        code: 0,
        data: [
          {
            currency: 'BTC',
            balanceEv: 150000000,
            lockedTradingBalanceEv: 40000000,
            lockedWithdrawEv: 10000000,
          },
          { currency: 'SHIB', balanceEv: 12345, lastUpdateTimeNs: '1700000000123456789' },
        ],
      },
    },
    headers: signed('/spot/wallets'),
    returns: { BTC: { total: 1.5, used: 0.5, free: 1 }, SHIB: { total: 123.45 }, timestamp: 1700000000123 },
  },
});

// Markets and currencies are given here, so no dialogue of this group has to contain the general
// product lists for loading.
testAdapter(phemex, { ...credentials, currencies }, markets, {
  'the plain figures of a contract account are not scaled': {
    // One account mixes both notations: 200000000 is scaled down to 2, while '0.5' is taken as it
    // stands, and free is 2 - 0.5 = 1.5. The field decides, not the market or the account.
    call: (exchange) => exchange.fetchBalance({ type: 'swap', code: 'BTC' }),
    dialogue: {
      'GET /accounts/accountPositions?currency=BTC': {
        data: { account: { currency: 'BTC', accountBalanceEv: 200000000, totalUsedBalanceRv: '0.5' } },
      },
    },
    headers: signed('/accounts/accountPositionscurrency=BTC'),
    returns: { BTC: { total: 2, used: 0.5, free: 1.5 } },
  },
  'market data is scaled only where the exchange has scaled it': {
    // The swap in USDT has scales of 8, yet its '90000' must stay 90000, while the spot book turns
    // 3e8 into 3 and is sorted to put the ask at 2 first. The ticker's change is 10000 on an
    // opening price of 80000, thus 12.5 percent. Candle times go out in seconds and come back
    // times 1000. The inverse trade has price 500000000 / 10^4 = 50000 and costs 1000 / 50000 =
    // 0.02 coins.
    call: (exchange) =>
      Promise.all([
        exchange.fetchTicker('BTC/USDT:USDT'),
        exchange.fetchOrderBook('BTC/USDT:USDT'),
        exchange.fetchOrderBook('BTC/USDT', 30),
        exchange.fetchOHLCV('BTC/USDT:USDT', '1h', 1735700000400),
        exchange.fetchTrades('BTC/USD:BTC'),
      ]),
    dialogue: {
      'GET /md/v2/ticker/24hr?symbol=BTCUSDT': {
        result: { openRp: '80000', closeRp: '90000', turnoverRv: '5' },
      },
      'GET /md/v2/orderbook?symbol=BTCUSDT': {
        result: { orderbook_p: { bids: [['90000', '0.5']] }, sequence: 7 },
      },
      'GET /v1/md/orderbook?symbol=sBTCUSDT': {
        result: {
          book: {
            asks: [
              [3e8, 5e7],
              [2e8, 1e8],
            ],
          },
        },
      },
      'GET /exchange/public/md/v2/kline/list?symbol=BTCUSDT&resolution=3600&limit=2000&from=1735700000&to=1735787045':
        { data: { rows: [[1735700400, 3600, '0', '2', '4', '1', '3', '9']] } },
      'GET /v1/md/trade?symbol=BTCUSD': {
        result: { trades: [[1700000000000000000, 5, 'Sell', 500000000, 1000]] },
      },
    },
    returns: [
      { last: 90000, change: 10000, percentage: 12.5, quoteVolume: 5 },
      { bids: [[90000, 0.5]], nonce: 7 },
      {
        asks: [
          [2, 1],
          [3, 0.5],
        ],
      },
      [[1735700400000, 2, 4, 1, 3, 9]],
      [{ id: '5', side: 'sell', price: 50000, amount: 1000, cost: 0.02 }],
    ],
  },
  'a spot stop-limit order goes out scaled, in a signed body': {
    // The body is compared as signed text, so even the order of its keys counts. In floating
    // point, 0.57 * 10^8 falls just short of 57000000, and cutting it off would lose one unit. In
    // the answer, a stop price of 0 means there is none, and an untriggered order counts as open.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'buy', 0.57, 100, {
        triggerPrice: 99,
        timeInForce: 'PO',
        clientOrderId: clOrdID,
      }),
    dialogue: {
      'POST /spot/orders': {
        code: 0,
        data: { orderID: 'o1', priceEp: 1e10, baseQtyEv: 57e6, stopPxEp: 0, ordStatus: 'Untriggered' },
      },
    },
    headers: signed(
      '/spot/orders',
      '{"symbol":"sBTCUSDT","side":"Buy","ordType":"StopLimit","clOrdID":"c1","timeInForce":"PostOnly","priceEp":10000000000,"stopPxEp":9900000000,"qtyType":"ByBase","baseQtyEv":57000000,"trigger":"ByLastPrice"}',
    ),
    returns: { id: 'o1', price: 100, amount: 0.57, triggerPrice: undefined, status: 'open' },
  },
  'a cost wins over amount times price, and an order without a client id gets one': {
    // The cost of 50 goes out as 5000000000; amount times price would have made it 200. The
    // pattern is anchored at its end, so no field may follow the quantity, and it leaves only the
    // 16 hex digits of the generated id open.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 2, 100, { cost: 50 }),
    dialogue: { 'POST /spot/orders': placed },
    body: /"ordType":"Market","clOrdID":"BIKHRN087872[\da-f]{16}","qtyType":"ByQuote","quoteQtyEv":5000000000}$/,
  },
  'a sale is sized in coins, whatever price it names': {
    // The price of 100 neither turns the size into a cost nor appears in the body; 2 coins go out
    // as 200000000.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'market', 'sell', 2, 100, { clientOrderId: clOrdID }),
    dialogue: { 'POST /spot/orders': placed },
    body: {
      symbol: 'sBTCUSDT',
      side: 'Sell',
      ordType: 'Market',
      clOrdID,
      qtyType: 'ByBase',
      baseQtyEv: 200000000,
    },
  },
  'the newest candles come in few sizes, and those since a time are picked out of all': {
    // In turn: a limit of 60 is raised to 100, a size the exchange offers. The spot call takes
    // 1000 candles and picks the one at 60 s itself, though the rows run newest first. A far end
    // is drawn in to 2000 candles after the start, 60 + 2000 * 60 = 120060. With only an end
    // given, the window is counted back from one second past it, 180001 - 120000 = 60001, and the
    // newest candle wins.
    call: (exchange) =>
      Promise.all([
        exchange.fetchOHLCV('BTC/USDT:USDT', '1m', undefined, 60),
        exchange.fetchOHLCV('BTC/USDT', '1m', 60_000, 1, { until: 180_000 }),
        exchange.fetchOHLCV('BTC/USDT:USDT', '1m', 60_000, 1, { until: 9e9 }),
        exchange.fetchOHLCV('BTC/USDT:USDT', '1m', undefined, 1, { until: 180_000_000 }),
      ]),
    dialogue: {
      'GET /exchange/public/md/v2/kline/last?symbol=BTCUSDT&resolution=60&limit=100': { data: { rows: [] } },
      'GET /exchange/public/md/v2/kline/list?symbol=BTCUSDT&resolution=60&limit=2000&from=60&to=120060': {
        data: { rows: [] },
      },
      'GET /exchange/public/md/v2/kline/list?symbol=BTCUSDT&resolution=60&limit=2000&from=60001&to=180001': {
        data: { rows: [179_940, 180_000].map((time) => [time, 60, '0', '1', '1', '1', '1', '1']) },
      },
      'GET /exchange/public/md/v2/kline?symbol=sBTCUSDT&resolution=60&limit=1000': {
        data: { rows: [180, 120, 60, 0].map((time) => [time, 60, 0, 1e8, 1e8, 1e8, 1e8, 1e8]) },
      },
    },
    returns: [[], [[60_000, 1, 1, 1, 1, 1]], [], [[180_000_000, 1, 1, 1, 1, 1]]],
  },
  'no sum is sent where its scale is in doubt': {
    // A market buy is sized by its cost, here 200 USDT. The market's scale would make that 20000
    // and the currency's 20000000000, so the order is refused instead of being sent a million
    // times too large or too small.
    call: (exchange) => exchange.createOrder('SHIB/USDT', 'market', 'buy', 2, 100),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the stop of a hedged long position sells when the price has fallen': {
    // A sell that may only reduce must belong to the long side, hence posSide Long. Selling on a
    // falling price makes it a Stop. The trigger goes out as the text '80', and the size stays an
    // unscaled 0.5.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'market', 'sell', 0.5, undefined, {
        hedged: true,
        reduceOnly: true,
        triggerPrice: 80.004,
        triggerDirection: 'descending',
        triggerPriceType: 'last',
        clOrdID,
      }),
    dialogue: { 'POST /g-orders': placed },
    body: {
      symbol: 'BTCUSDT',
      side: 'Sell',
      posSide: 'Long',
      ordType: 'Stop',
      stopPxRp: '80',
      triggerType: 'ByLastPrice',
      orderQtyRq: 0.5,
      clOrdID,
    },
  },
  'an inverse order counts whole contracts and scales its exits': {
    // The fraction of a contract is dropped, so 10.7 becomes 10. The price and the exit are
    // multiplied by 10^4, giving 1000000 and 900000.
    call: (exchange) =>
      exchange.createOrder('BTC/USD:BTC', 'limit', 'buy', 10.7, 100, {
        stopLoss: { triggerPrice: 90, triggerPriceType: 'mark' },
        clOrdID,
      }),
    dialogue: { 'POST /orders': placed },
    body: {
      symbol: 'BTCUSD',
      side: 'Buy',
      posSide: 'Merged',
      ordType: 'Limit',
      priceEp: 1000000,
      orderQty: 10,
      stopLossEp: 900000,
      slTrigger: 'ByMarkPrice',
      clOrdID,
    },
  },
  'less than one contract is refused': {
    // Cut to whole contracts, 0.7 would be an order for 0.
    call: (exchange) => exchange.createOrder('BTC/USD:BTC', 'limit', 'buy', 0.7, 100),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'and so is a price of less than one unit': {
    // At price scale 4, 1e-13 is far below one unit and would go out as a price of 0.
    call: (exchange) => exchange.createOrder('BTC/USD:BTC', 'limit', 'buy', 1, 1e-13),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'an edit counts contracts too': {
    // The fields of an edit travel in the query, scaled as for a new order: price 100 becomes
    // 1000000, and the 5 contracts stay 5.
    call: (exchange) => exchange.editOrder('o1', 'BTC/USD:BTC', 'limit', 'buy', 5, 100),
    dialogue: { 'PUT /orders/replace?symbol=BTCUSD&orderID=o1&priceEp=1000000&orderQty=5': placed },
    returns: { id: 'o1' },
  },
  'an edit has its own name for the client id, and two for the size of a spot order': {
    // The order id is empty, so the client id alone must find the order. The spot size is sent
    // under two keys that differ only in the case of their last letter. The swap sends a plain 2
    // and falls back to the merged position. No price was given, so none is sent.
    call: (exchange) =>
      Promise.all([
        exchange.editOrder('', 'BTC/USDT', 'limit', 'buy', 2, undefined, { clientOrderId: clOrdID }),
        exchange.editOrder('', 'BTC/USDT:USDT', 'limit', 'buy', 2, undefined, { clientOrderId: clOrdID }),
      ]),
    dialogue: {
      'PUT /spot/orders?symbol=sBTCUSDT&origClOrdID=c1&baseQtyEv=200000000&baseQtyEV=200000000': placed,
      'PUT /g-orders/replace?symbol=BTCUSDT&origClOrdID=c1&orderQtyRq=2&posSide=Merged': placed,
    },
  },
  'with a position for each side, an order is looked for at the one that is named': {
    // Both calls are made without a side and then with one. The dialogue holds only the requests
    // that name Long, so the first two must fail before sending.
    call: (exchange) => {
      const calls = [{ hedged: true }, { hedged: true, posSide: 'Long' }].flatMap((params) => [
        exchange.cancelOrder('o1', 'BTC/USDT:USDT', params),
        exchange.editOrder('o1', 'BTC/USDT:USDT', 'limit', 'buy', 2, undefined, params),
      ]);
      // Turning each rejection into its class lets all four outcomes be compared; otherwise the
      // first error would end Promise.all.
      return Promise.all(calls.map((call) => call.catch((error) => error.constructor)));
    },
    dialogue: {
      'DELETE /g-orders/cancel?symbol=BTCUSDT&orderID=o1&posSide=Long': placed,
      'PUT /g-orders/replace?symbol=BTCUSDT&orderID=o1&orderQtyRq=2&posSide=Long': placed,
    },
    returns: [ArgumentsRequired, ArgumentsRequired, { id: 'o1' }, { id: 'o1' }],
  },
  'a cancelled order that never filled has filled nothing': {
    // With no start given, the list is read from 59 days back. Nothing is left on a cancelled
    // order, so amount minus remainder would claim that 2 were filled; the executed quantity of 0
    // has to win. Type and status arrive as numbers in this list.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDC:USDC'),
    dialogue: {
      [`GET /exchange/order/v2/orderList?symbol=BTCUSDC&start=${now - 59 * day}&limit=200&currency=USDC&end=${now}&offset=0`]:
        {
          data: { rows: [{ orderQtyRq: '2', execQtyRq: '0', leavesQtyRq: '0', ordType: 2, ordStatus: 8 }] },
        },
    },
    returns: [{ status: 'canceled', type: 'limit', amount: 2, filled: 0 }],
  },
  'trigger orders are cancelled apart, under both spellings of their flag': {
    // The misspelled flag and the correct one both go out, next to the symbol.
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT:USDT', { trigger: true }),
    dialogue: { 'DELETE /g-orders/all?symbol=BTCUSDT&untriggerred=true&untriggered=true': { code: 0 } },
  },
  'a removed trigger order is canceled, a fresh one open': {
    // The exchange's list of active orders is passed on whole, so the result may contain an order
    // whose status is canceled.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USDT:USDT'),
    dialogue: {
      'GET /g-orders/activeList?symbol=BTCUSDT': {
        data: { rows: [{ ordStatus: 'Deactivated' }, { ordStatus: 'Init' }] },
      },
    },
    returns: [{ status: 'canceled' }, { status: 'open' }],
  },
  'a fill has its cost and fee at the scale of the currency that settles it': {
    // USD has value scale 4, so the cost is 20000000 / 10^4 = 2000 and the fee 12000 / 10^4 = 1.2.
    // The market's own value scale of 8 would make the cost 0.2. The rate uses the ratio scale:
    // 60000 / 10^8 = 0.0006.
    call: (exchange) => exchange.fetchMyTrades('ETH/USD:USD'),
    dialogue: {
      'GET /exchange/order/trade?symbol=ETHUSD&tradeType=Trade': {
        data: { rows: [{ execValueEv: 20000000, execFeeEv: 12000, feeRateEr: 60000 }] },
      },
    },
    returns: [{ cost: 2000, fee: { cost: 1.2, rate: 0.0006 } }],
  },
  'a trigger in an unknown direction would trade at once': {
    // The direction decides which kind of trigger order is sent, so a word that is neither of the
    // known ones must stop the call, not fall back to a default.
    call: (exchange) =>
      exchange.createOrder('BTC/USD:BTC', 'limit', 'buy', 1, 100, {
        triggerPrice: 99,
        triggerDirection: 'left',
      }),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'an order that no list holds is not found': {
    // An empty list is a successful answer, so the adapter itself has to raise the error, naming
    // method, symbol and id.
    call: (exchange) => exchange.fetchOrder('o9', 'BTC/USDT'),
    dialogue: { 'GET /api-data/spots/orders/by-order-id?symbol=sBTCUSDT&orderID=o9': { data: { rows: [] } } },
    throws: new OrderNotFound('phemex fetchOrder() BTC/USDT order with id o9 not found'),
  },
  'an order that the balance does not cover': {
    // The refusal is recognised by the code in the body.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'sell', 1, 100),
    dialogue: { 'POST /spot/orders': { code: 116, msg: 'CE_NO_ENOUGH_BASE_QTY' } },
    throws: new InsufficientFunds(),
  },
  'the whole history of own trades comes from a list that knows times': {
    // The range starts one millisecond before the requested time and ends now. A plain array is
    // accepted as the answer, and the nanosecond time comes back as now - 500.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT:USDT', now - 1000, undefined, { paginate: true }),
    dialogue: {
      [`GET /api-data/g-futures/trades?*&start=${now - 1001}&end=${now}&*`]: [
        { execID: 'e1', ordType: 'Limit', side: 'Sell', transactTimeNs: `${now - 500}000000` },
      ],
    },
    returns: [{ id: 'e1', type: 'limit', side: 'sell', timestamp: now - 500 }],
  },
  'the whole history of orders has one that was changed long after it was made': {
    // Three orders fill the page, so the range is halved and read again, the halves overlapping by
    // a millisecond. Order a was made 900 ms ago but appears in the later half, so its creation
    // time must not be used to drop it or to move the range. The merged result holds each order
    // once, sorted by creation: 900, 700, 50.
    call: (exchange) =>
      exchange.fetchClosedOrders('BTC/USDT', now - 1000, undefined, {
        paginate: true,
        maxEntriesPerRequest: 3,
      }),
    dialogue: {
      [spotOrders(now - 1001, now)]: [spotOrder('c', 50), spotOrder('a', 900), spotOrder('b', 700)],
      [spotOrders(now - 1001, now - 499)]: [spotOrder('b', 700)],
      [spotOrders(now - 500, now)]: [spotOrder('c', 50), spotOrder('a', 900)],
    },
    returns: [{ id: 'a' }, { id: 'b' }, { id: 'c' }],
  },
  'having no open orders is no error': {
    // This error code stands for an empty list here, so it must not reach the caller as an
    // exception.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USD:BTC'),
    dialogue: { 'GET /orders/activeList?symbol=BTCUSD': { code: 10002, msg: 'OM_ORDER_NOT_FOUND' } },
    returns: [],
  },
  'the profit of an inverse position is in its base currency': {
    // For a short of 1000 contracts the profit is 1000 * (1/200 - 1/100) = -5 coins. A negative
    // leverage marks cross margin and is returned as 10. The row without a side is kept, with side
    // undefined.
    call: (exchange) => exchange.fetchPositions(['BTC/USD:BTC']),
    dialogue: {
      'GET /accounts/accountPositions?currency=BTC': {
        data: {
          positions: [
            { symbol: 'BTCUSD', side: 'Sell', size: 1000, avgEntryPrice: 100, markPrice: 200, leverage: -10 },
            { symbol: 'BTCUSD', side: 'None', size: 0 },
          ],
        },
      },
    },
    returns: [{ side: 'short', unrealizedPnl: -5, leverage: 10, marginMode: 'cross' }, { side: undefined }],
  },
  'cross margin is the leverage 0, whatever the caller names': {
    // The 10 from the caller must be overridden, because any other number than 0 would not select
    // cross margin here.
    call: (exchange) => exchange.setMarginMode('cross', 'BTC/USD:BTC', { leverage: 10 }),
    dialogue: { 'PUT /positions/leverage?symbol=BTCUSD&leverage=0': { code: 0 } },
  },
  'so an isolated margin never goes out with that leverage': {
    // Cut to a whole number, 0.5 would be 0, the value that means cross margin, so the call is
    // refused before sending.
    call: (exchange) => exchange.setMarginMode('isolated', 'BTC/USD:BTC', { leverage: 0.5 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a leverage for cross margin goes out below zero': {
    // The sign carries the margin mode: -5 is cross at 5, and 5 is isolated.
    call: async (exchange) => {
      await exchange.setLeverage(5, 'BTC/USD:BTC', { marginMode: 'cross' });
      // Swaps with plain numbers have their own path and key for the same value.
      await exchange.setLeverage(5, 'BTC/USDT:USDT', { marginMode: 'cross' });
      // In hedged mode each side has its own leverage. The caller's text '9' replaces the long one
      // and still gets the minus sign; the short one takes the argument 5.
      await exchange.setLeverage(5, 'BTC/USDT:USDT', {
        marginMode: 'cross',
        hedged: true,
        longLeverageRr: '9',
      });
      // Isolated margin keeps the number positive.
      await exchange.setLeverage(5, 'BTC/USDT:USDT', { marginMode: 'isolated' });
    },
    dialogue: {
      'PUT /positions/leverage?symbol=BTCUSD&leverage=-5': { code: 0 },
      'PUT /g-positions/leverage?symbol=BTCUSDT&leverageRr=-5': { code: 0 },
      'PUT /g-positions/leverage?symbol=BTCUSDT&longLeverageRr=-9&shortLeverageRr=-5': { code: 0 },
      'PUT /g-positions/leverage?symbol=BTCUSDT&leverageRr=5': { code: 0 },
    },
  },
  'the rates of the tiers are numbers': {
    // The answer names the symbol but has no tiers, so they come from the market's info, where
    // '0.5%' has to become 0.005.
    call: (exchange) => exchange.fetchLeverageTiers(['ETH/USD:USD']),
    dialogue: {
      'GET /exchange/public/cfg/v2/products': { code: 0, data: { riskLimits: [{ symbol: 'ETHUSD' }] } },
    },
    returns: { 'ETH/USD:USD': [{ maxNotional: 100, maintenanceMarginRate: 0.005 }] },
  },
  'a margin is signed both in the query and in the body': {
    // The same two fields stand in the query and in the JSON body, and the signature covers both.
    // The amount is scaled: 0.1 * 10^8 = 10000000.
    call: (exchange) => exchange.setMargin('BTC/USD:BTC', 0.1),
    dialogue: { 'POST /positions/assign?symbol=BTCUSD&posBalanceEv=10000000': { code: 0 } },
    headers: signed(
      '/positions/assignsymbol=BTCUSD&posBalanceEv=10000000',
      '{"symbol":"BTCUSD","posBalanceEv":10000000}',
    ),
    returns: { amount: 0.1, code: 'BTC', status: 'ok' },
  },
  'that of a swap with plain numbers is not scaled, and names its position': {
    // The market has scales of 8, yet 0.1 goes out as it is.
    call: (exchange) => exchange.setMargin('BTC/USDC:USDC', 0.1, { posSide: 'Long' }),
    dialogue: { 'POST /g-positions/assign?symbol=BTCUSDC&posSide=Long&posBalanceRv=0.1': { code: 0 } },
    returns: { amount: 0.1, code: 'USDC', status: 'ok' },
  },
  'a closed position has its profit, and its times in milliseconds': {
    // Despite its name, openedTimeNs holds milliseconds here, so dividing it would give a date in
    // 1970. The start time is not sent; the position was opened 835 ms after it and stays in the
    // result.
    call: (exchange) => exchange.fetchPositionHistory('BTC/USDT:USDT', 1694542394000),
    dialogue: {
      'GET /api-data/g-futures/closedPosition?symbol=BTCUSDT&limit=200': {
        data: { rows: [{ symbol: 'BTCUSDT', closedPnlRv: '-0.2', openedTimeNs: 1694542394835 }] },
      },
    },
    returns: [{ realizedPnl: -0.2, timestamp: 1694542394835 }],
  },
  'a funding payment has the unified symbol and a number, below zero if it was paid': {
    // A positive fee is money paid, so the sign is turned: 12345 / 10^8 becomes -0.00012345.
    call: (exchange) => exchange.fetchFundingHistory('BTC/USD:BTC'),
    dialogue: {
      'GET /api-data/futures/funding-fees?symbol=BTCUSD': {
        data: { rows: [{ symbol: 'BTCUSD', currency: 'BTC', execFeeEv: 12345 }] },
      },
    },
    returns: [{ symbol: 'BTC/USD:BTC', code: 'BTC', amount: -0.00012345 }],
  },
  'all payments are read where an offset counts records': {
    call: allFundingFees,
    dialogue: {
      [fundingFees()]: feesPaid(1, 2, 3),
      [fundingFees('1')]: feesPaid(2, 3, 4),
      [fundingFees('3')]: feesPaid(4, 5, 6),
      [fundingFees('6')]: feesPaid(7),
    },
    returns: sevenFees,
  },
  'and where it counts pages': {
    call: allFundingFees,
    dialogue: {
      [fundingFees()]: feesPaid(1, 2, 3),
      [fundingFees('1')]: feesPaid(4, 5, 6),
      [fundingFees('3')]: [],
      [fundingFees('2')]: feesPaid(7),
    },
    returns: sevenFees,
  },
  'also where pages are shorter than was asked for': {
    // Eight were asked for and five came, so a short page must not count as the end, or payments 6
    // to 11 would be lost. The offset that tests for records is the 5 received, not the 8
    // requested.
    call: (exchange) => allFundingFees(exchange, 8),
    dialogue: {
      [fundingFees('', 8)]: feesPaid(1, 2, 3, 4, 5),
      [fundingFees('1', 8)]: feesPaid(6, 7, 8, 9, 10),
      [fundingFees('5', 8)]: [],
      [fundingFees('2', 8)]: feesPaid(11),
    },
    returns: { length: 11 },
  },
  'a transfer between users has the text of the answer as its id': {
    // Accounts that are user ids lead to the universal transfer. Its data is the bare text
    // 'API-1', not an object with an id.
    call: (exchange) => exchange.transfer('BTC', 0.5, '11', '22'),
    dialogue: { 'POST /assets/universal-transfer': { code: 0, data: 'API-1' } },
    body: { fromUserId: '11', toUserId: '22', currency: 'BTC', amountEv: 50000000, bizType: 'SPOT' },
    returns: { id: 'API-1', amount: 0.5, currency: 'BTC', fromAccount: '11', toAccount: '22' },
  },
  'one between own accounts is not done without its key': {
    // Code 0 alone does not prove the transfer: the data lacks its key, so the call must fail
    // although the request was accepted. Spot to swap is move 2.
    call: (exchange) => exchange.transfer('BTC', 0.5, 'spot', 'swap'),
    dialogue: { 'POST /assets/transfer': { code: 0, data: {} } },
    body: { currency: 'BTC', amountEv: 50000000, moveOp: 2 },
    throws: new BadResponse(),
  },
  'a withdrawal names its chain, is not scaled, and stands in the query too': {
    // TRC20 is sent as TRX, and 12.5 goes out plain, while the answer is scaled: 125e7 / 10^8 =
    // 12.5, with a fee of 1. Query and body carry the same fields.
    call: (exchange) => exchange.withdraw('USDT', 12.5, 'Taddress', '7', { networkCode: 'TRC20' }),
    dialogue: {
      'POST /phemex-withdraw/wallets/api/createWithdraw?currency=USDT&address=Taddress&amount=12.5&chainName=TRX&addressTag=7':
        {
          code: 0,
          data: { id: 3, amountEv: 125e7, feeEv: 1e8 },
        },
    },
    body: { currency: 'USDT', address: 'Taddress', amount: 12.5, chainName: 'TRX', addressTag: '7' },
    returns: { id: '3', type: 'withdrawal', amount: 12.5, fee: { cost: 1, currency: 'USDT' } },
  },
  'the network that was asked for replaces the default one': {
    // The network is matched without regard to case; it goes out as TRX and is returned under its
    // unified name.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { networkCode: 'trc20' }),
    dialogue: {
      'GET /exchange/wallets/v2/depositAddress?currency=USDT&chainName=TRX': {
        data: { address: 'Taddress', tag: '' },
      },
    },
    returns: { address: 'Taddress', tag: undefined, network: 'TRC20' },
  },
  'payments of all currencies have lists of their own': {
    // Without a currency the calls use the lists for all coins, with a limit of 200 unless one is
    // given. A currency in the params counts like the argument and leads to the list of one coin.
    // The withdrawn 2.2 is not reduced by its fee.
    call: async (exchange) => [
      ...(await exchange.fetchDeposits()),
      ...(await exchange.fetchWithdrawals(undefined, undefined, 5)),
      ...(await exchange.fetchDeposits(undefined, undefined, undefined, { currency: 'BTC' })),
    ],
    dialogue: {
      'GET /phemex-deposit/wallets/api/depositHist?limit=200': {
        code: 0,
        data: [{ id: 1, currency: 'BTC', amountEv: 5e7, type: 'CompensateDeposit', status: 'Success' }],
      },
      'GET /phemex-withdraw/wallets/api/withdrawHist?limit=5': {
        code: 0,
        data: [{ id: 2, currency: 'USDT', amountEv: 22e7, feeEv: 1e8, submitedAt: now, status: 'Succeed' }],
      },
      'GET /exchange/wallets/depositList?currency=BTC&limit=200': { code: 0, data: [] },
    },
    returns: [
      { id: '1', type: 'deposit', currency: 'BTC', amount: 0.5, status: 'ok' },
      { id: '2', type: 'withdrawal', currency: 'USDT', amount: 2.2, timestamp: now },
    ],
  },
  'a given limit reaches the payments of one coin': {
    // Both limit and offset must arrive, so that a caller can page by hand.
    call: (exchange) => exchange.fetchWithdrawals('BTC', undefined, 50, { offset: 50 }),
    dialogue: {
      'GET /exchange/wallets/withdrawList?currency=BTC&limit=50&offset=50': { code: 0, data: [] },
    },
    returns: [],
  },
  'a conversion that has failed is none': {
    // Status 11 makes the new conversion throw and drops the past one. The caller's limit of 1 is
    // applied after that; counted earlier, it would keep only the failed row and return nothing.
    // So 200 are requested.
    call: async (exchange) => [
      await exchange.createConvertTrade('q1', 'USDT', 'BTC', 5).catch((error) => error.constructor),
      ...(await exchange.fetchConvertTradeHistory('USDT', undefined, 1)),
    ],
    dialogue: {
      'POST /assets/convert': { code: 0, data: { status: 11, fromAmountEv: 500000000, toAmountEv: 1000 } },
      'GET /assets/convert?fromCurrency=USDT&limit=200': {
        code: 0,
        data: { rows: [{ status: 11 }, { status: 10, fromCurrency: 'USDT', fromAmountEv: 500000000 }] },
      },
    },
    returns: [ExchangeError, { fromCurrency: 'USDT', fromAmount: 5 }],
  },
  'a code inside the error of an answer counts': {
    // There is no code at the top level, so the nested one must be looked at; the message quotes
    // the whole answer.
    call: (exchange) => exchange.fetchTicker('BTC/USDT'),
    dialogue: { 'GET /v1/md/spot/ticker/24hr?symbol=sBTCUSDT': { error: { code: 39995 } } },
    throws: new RateLimitExceeded('phemex {"error":{"code":39995}}'),
  },
  'an unknown code is told by its text': {
    // The text goes on after the known phrase, so it has to be matched in part.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /spot/wallets': { code: 10500, msg: 'Api key not found: x' } },
    throws: new AuthenticationError(),
  },
});
