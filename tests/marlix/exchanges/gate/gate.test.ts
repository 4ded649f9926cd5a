/*
 * Checks how the gate adapter signs and addresses its requests and how it turns the answers into
 * common structures. The first table starts without markets, so its cases load them from shared
 * canned lists and also cover finding out the kind of account. The second table is handed a fixed
 * set of markets, which lets its cases go straight to balances, prices, candles, paged histories,
 * positions, ledgers and leverage. In both, a case maps expected request lines to answers and
 * states the result or the error; helpers at the top build the request lines and records that the
 * paging cases share.
 */
import {
  AuthenticationError,
  BadRequest,
  BadSymbol,
  ExchangeNotAvailable,
  NotSupported,
  PermissionDenied,
} from '../../../../marlix/base/errors.ts';
import { gate } from '../../../../marlix/exchanges/gate/index.ts';
import { inTurn, now, reply, testAdapter } from '../../harness.ts';
import { failureOf } from '../../streamingHarness.ts';

/**
 * The kind of account is left open here. A case that depends on it either answers the account
 * requests or presets it through its settings.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * BTC_USDT is the id of both a spot pair and a perpetual, and ETH_USDT exists as a spot pair only.
 * Cases below rely on this to show that a contract is not mistaken for the pair of the same id.
 */
const markets = [
  { id: 'BTC_USDT', symbol: 'BTC/USDT', margin: true },
  { id: 'BTC_USDT', symbol: 'BTC/USDT:USDT', settleId: 'usdt', precision: { amount: 1, price: 0.1 } },
  { id: 'BTC_USD', symbol: 'BTC/USD:BTC', settleId: 'btc', precision: { amount: 1, price: 0.1 } },
  { id: 'BTC_USDT_20250328', symbol: 'BTC/USDT:USDT-250328', settleId: 'usdt' },
  { id: 'BTC_USDT-20250328-60000-C', symbol: 'BTC/USDT:USDT-250328-60000-C' },
  { id: 'ETH_USDT', symbol: 'ETH/USDT' },
];
/**
 * Spread into the settings, these presets spare a case the requests that detect the kind of
 * account.
 */
const classic = { options: { unifiedAccount: false } };
const unified = { options: { unifiedAccount: true } };

/**
 * In milliseconds, like the times passed to the adapter; the request lines count in seconds, which
 * is why 86_400 appears there.
 */
const day = 24 * 60 * 60 * 1000;
/** Own spot trades of the 30 days up to a time. */
const endedOrders = (from: number, to: number) =>
  `GET /api/v4/spot/orders?account=spot&currency_pair=BTC_USDT&status=finished&from=${from}&limit=1000&to=${to}`;
/**
 * The time is that of creation, given as days before now. The record has no time of ending, so
 * just the range that it is served in tells when the order ended.
 */
const endedOrder = (id: string, days: number) => ({
  id,
  create_time_ms: now - days * day,
  currency_pair: 'BTC_USDT',
});
/**
 * Builds the request line for the 30 days that end at a time in milliseconds. For now it spans
 * 1733195045 to 1735787045.
 */
const ownTradesTo = (time: number) => {
  // The adapter drops the fraction of a second, so the expected line must do the same or it would
  // not match.
  const to = Math.floor(time / 1000);
  return `GET /api/v4/spot/my_trades?currency_pair=BTC_USDT&account=spot&from=${to - 30 * 86_400}&limit=1000&to=${to}`;
};
/**
 * The time is a string with a fraction of a millisecond, which the adapter has to cope with when
 * it places the end of the next page.
 */
const ownTrade = (id: string, time: number) => ({
  id,
  create_time_ms: `${time}.5`,
  currency_pair: 'BTC_USDT',
  amount: '2',
  price: '10',
});

/**
 * Exactly as many entries as the limit of 1000, so the page counts as full. None of them is
 * BTC_USDT, which forces the search on to the next page.
 */
const perpetuals = Array.from({ length: 1000 }, (_, index) => ({ name: `C${index}_USDT` }));

/**
 * Answers to all requests that loading the markets makes. The lists depend on each other: the
 * margin list supplies the leverage of the spot pair, and the option contracts are asked for by
 * the underlyings that came before. Cases spread this object and may replace single entries after
 * it.
 */
const marketLists = {
  'GET /api/v4/spot/currencies': [
    {
      currency: 'USDT',
      deposit_disabled: true,
      chains: [
        { name: 'TRX', withdraw_disabled: true },
        { name: 'OPETH', deposit_disabled: true },
      ],
    },
    { currency: '88MPH', delisted: true },
  ],
  'GET /api/v4/margin/uni/currency_pairs': [{ currency_pair: 'BTC_USDT', leverage: '10' }],
  'GET /api/v4/spot/currency_pairs': [
    {
      id: 'BTC_USDT',
      fee: '0.2',
      amount_precision: 4,
      precision: 1,
      max_quote_amount: '5000',
      trade_status: 'tradable',
      buy_start: 0,
    },
  ],
  'GET /api/v4/futures/usdt/contracts?limit=1000': [
    { name: 'BTC_USDT', quanto_multiplier: '0.0001', order_price_deviate: '0.5', mark_price: '100' },
  ],
  'GET /api/v4/futures/btc/contracts?limit=1000': [{ name: 'BTC_USD', quanto_multiplier: '0' }],
  'GET /api/v4/delivery/usdt/contracts': [
    { name: 'BTC_USDT_20250328', expire_time: 1743148800, status: 'delisted' },
  ],
  'GET /api/v4/options/underlyings': [{ name: 'BTC_USDT' }],
  'GET /api/v4/options/contracts?underlying=BTC_USDT': [
    {
      name: 'BTC_USDT-20250328-60000-C',
      multiplier: '0.01',
      expiration_time: 1743148800,
      strike_price: '60000',
      is_call: true,
    },
  ],
};

// Without markets given, a case has to serve the market lists itself, and the number of requests
// that loading takes becomes part of what is tested.
testAdapter(gate, credentials, undefined, {
  'the balance road finds out which account there is, then reads it': {
    // Mode 1 does not settle the question, so the unified mode is asked for as well; classic then
    // leads to the spot accounts. POINT is renamed to GATEPOINT, and a total is free plus used:
    // 1.5 + 0.5 = 2. The signature covers the timestamp, so the expected value holds only while
    // the clock stands still.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...marketLists,
      'GET /api/v4/account/detail': { key: { mode: 1 } },
      'GET /api/v4/unified/unified_mode': { mode: 'classic' },
      'GET /api/v4/spot/accounts': [
        { currency: 'BTC', available: '1.5', locked: '0.5' },
        { currency: 'POINT', available: '3', locked: '0' },
      ],
    },
    headers: {
      key: 'key',
      timestamp: '1735787045',
      sign: 'f21f25a86dc715973ea8a81a7108e92f6034949d0f3240bc50be72b0715a4768af7491eae10e93e57c5ecceac5c6a0887a997b30f6fa04eae80d560d1a388e11',
      'x-gate-channel-id': 'marlix',
    },
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 }, total: { BTC: 2, GATEPOINT: 3 } },
  },
  'a unified account is read instead, with its debts': {
    // Mode 2 is decisive, so there is no second question about the mode. The total is 5 + 1 = 6;
    // the debt of 2 is reported beside it and not subtracted.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...marketLists,
      'GET /api/v4/account/detail': { key: { mode: 2 } },
      'GET /api/v4/unified/accounts': {
        balances: { USDT: { available: '5', freeze: '1', borrowed: '2' } },
      },
    },
    returns: { USDT: { free: 5, used: 1, total: 6, debt: 2 }, debt: { USDT: 2 } },
  },
  'an account that was unified by its mode keeps the balances of contracts apart': {
    // Here mode 1 is followed by multi_currency, which also means unified. Only the plain balance
    // comes from the unified account then; swap and isolated margin still have addresses of their
    // own. The refused margin list shows that markets load without it.
    call: async (exchange) => [
      await exchange.fetchBalance(),
      await exchange.fetchBalance({ type: 'swap' }),
      await exchange.fetchBalance({ marginMode: 'isolated' }),
    ],
    dialogue: {
      ...marketLists,
      'GET /api/v4/margin/uni/currency_pairs': reply({ status: 400, body: { label: 'NOT_FOUND' } }),
      'GET /api/v4/account/detail': { key: { mode: 1 } },
      'GET /api/v4/unified/unified_mode': { mode: 'multi_currency' },
      'GET /api/v4/unified/accounts': { balances: { USDT: { available: '5', borrowed: '2' } } },
      'GET /api/v4/futures/usdt/accounts': { currency: 'USDT', total: '7' },
      'GET /api/v4/margin/accounts': [],
    },
    returns: [{ debt: { USDT: 2 } }, { USDT: { total: 7 } }, { info: [] }],
  },
  'a failure of the account check that may pass does not hide a unified account': {
    // Taking a 503 for an answer of no would make a unified account look like a classic one and
    // report the wrong balances. The error has to reach the caller, unlike the refusal for lack of
    // rights further below.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /api/v4/spot/currencies': [],
      'GET /api/v4/account/detail': reply({ status: 503, body: { label: 'TOO_BUSY' } }),
    },
    throws: new ExchangeNotAvailable(),
  },
  'the price road needs no key': {
    // The opening price is derived from the change: 110 / (1 + 10 / 100) = 100. The text nan must
    // end up as 0 and not spread as NaN. No account request is in the dialogue, as there are no
    // credentials to sign it with.
    call: (exchange) => exchange.fetchTickers(),
    settings: { apiKey: undefined, secret: undefined },
    dialogue: {
      ...marketLists,
      'GET /api/v4/spot/tickers?timezone=utc0': [
        { currency_pair: 'BTC_USDT', last: '110', change_percentage: '10', base_volume: 'nan' },
      ],
    },
    returns: { 'BTC/USDT': { last: 110, open: 100, baseVolume: 0 } },
  },
  'every kind of market': {
    // Spot precisions are counts of digits, so 4 becomes 0.0001 and 1 becomes 0.1, and a fee of
    // 0.2 percent becomes 0.002. The price limits lie half the mark price of 100 to either side,
    // 50 and 150. A multiplier of 0 on the inverse contract gives a size of 1, since 0 would wipe
    // out any value computed from it. A start of 0 means no creation time, not 1970.
    call: (exchange) => exchange.loadMarkets(),
    settings: { apiKey: undefined, secret: undefined },
    dialogue: marketLists,
    returns: {
      'BTC/USDT': {
        margin: true,
        active: true,
        maker: 0.002,
        taker: 0.002,
        precision: { amount: 0.0001, price: 0.1 },
        limits: { leverage: { max: 10 }, amount: { min: 0.0001 }, cost: { max: 5000 } },
        created: undefined,
      },
      'BTC/USDT:USDT': { linear: true, contractSize: 0.0001, limits: { price: { min: 50, max: 150 } } },
      'BTC/USD:BTC': { inverse: true, contractSize: 1, settleId: 'btc' },
      'BTC/USDT:USDT-250328': { type: 'future', expiry: 1743148800000, active: false },
      'BTC/USDT:USDT-250328-60000-C': {
        type: 'option',
        strike: 60000,
        optionType: 'call',
        contractSize: 0.01,
      },
    },
  },
  'a currency can be sent where one of its networks can': {
    // The flags of the networks outweigh that of the currency: USDT is marked as closed for
    // deposits, but TRX still takes them, and OPETH still allows withdrawals. The code of 88MPH
    // loses its digits while the id keeps them for requests.
    call: (exchange) => exchange.fetchCurrencies(),
    dialogue: { 'GET /api/v4/spot/currencies': marketLists['GET /api/v4/spot/currencies'] },
    returns: {
      USDT: { deposit: true, withdraw: true, networks: { TRC20: { id: 'TRX' }, OP: { withdraw: true } } },
      MPH: { id: '88MPH', active: false },
    },
  },
  'the test system has fewer markets and no currencies': {
    // The contracts settled in btc, the delivery contracts and the currencies are not asked for at
    // all here. With no underlyings in the answer, no request for option contracts follows either.
    call: (exchange) => exchange.loadMarkets(),
    settings: { ...classic, sandbox: true },
    dialogue: {
      'GET https://api-testnet.gateapi.io/api/v4/margin/uni/currency_pairs': [],
      'GET https://api-testnet.gateapi.io/api/v4/spot/currency_pairs': [],
      'GET https://api-testnet.gateapi.io/api/v4/futures/usdt/contracts?limit=1000': [],
      'GET https://api-testnet.gateapi.io/api/v4/options/underlyings': [],
    },
  },
});

// From here on the markets are known in advance, so a dialogue holds just the requests of the call
// itself.
testAdapter(gate, credentials, markets, {
  'the query is signed unescaped, and commas between currencies stay': {
    // The address and the signed text differ: the space travels as %20 but is signed as a space. A
    // list is joined by plain commas; escaping them would change the request line.
    call: (exchange) => exchange.privateUnifiedGetEstimateRate({ currencies: ['BTC', 'ETH'], text: 'a b' }),
    dialogue: { 'GET /api/v4/unified/estimate_rate?currencies=BTC,ETH&text=a%20b': {} },
    headers: {
      sign: '939c1a0b7fd291cd01361d18f8b9a78a0d0026c8b4496ab1216fc661384a19b7f40b43c404f246c4ac586ac7b6ebee385292957983eada4807e3564b1a1d2ed1',
    },
  },
  'contract settings are posted in the query': {
    // The leverage stands in the query although the method is POST, and the signature has to cover
    // it there rather than in a body.
    call: (exchange) => exchange.setLeverage(10, 'BTC/USDT:USDT'),
    dialogue: { 'POST /api/v4/futures/usdt/positions/BTC_USDT/leverage?leverage=10': {} },
    headers: {
      sign: '0b04f8441d534b15b2c4c314d812abc2ef98fd68fea4798f9080e48a3719b58656b099e77d9d86f111719ff1550559d07a688f0d83ddfb456aaa9f5f6ffd514e',
    },
  },
  'the mode of positions is posted in the query, that of their margin in the body': {
    // Two similar calls need different treatment, so the place of the parameters cannot follow
    // from the method alone. The expected body is that of the second call.
    call: async (exchange) => {
      // The settle parameter fills its place in the path in both calls and must not turn up again
      // in the query or the body.
      await exchange.privateFuturesPostSettleSetPositionMode({ settle: 'usdt', position_mode: 'dual' });
      await exchange.privateFuturesPostSettlePositionsCrossMode({ settle: 'usdt', mode: 'CROSS' });
    },
    dialogue: {
      'POST /api/v4/futures/usdt/set_position_mode?position_mode=dual': {},
      'POST /api/v4/futures/usdt/positions/cross_mode': {},
    },
    body: { mode: 'CROSS' },
  },
  'a key that may not ask for the account has the usual one': {
    // A refusal for lack of rights is lasting, so it is read as not unified once both questions
    // are refused. Throwing here would lock such keys out of calls that they may make.
    call: (exchange) => exchange.loadUnifiedStatus(),
    dialogue: {
      'GET /api/v4/account/detail': reply({ status: 403, body: { label: 'FORBIDDEN' } }),
      'GET /api/v4/unified/unified_mode': reply({ status: 403, body: { label: 'FORBIDDEN' } }),
    },
    returns: false,
  },
  'other errors keep their class': {
    // The leniency shown for the account check does not extend to the request proper. The label
    // selects the class, and the message carries the body as it came.
    call: (exchange) => exchange.fetchBalance(),
    settings: classic,
    dialogue: { 'GET /api/v4/spot/accounts': reply({ status: 403, body: { label: 'READ_ONLY' } }) },
    throws: new PermissionDenied('gate {"label":"READ_ONLY"}'),
  },
  'a private call without a secret is not sent': {
    // The credentials are checked before the request is made, so the caller learns which one is
    // needed instead of getting a refusal from the exchange.
    call: (exchange) => exchange.fetchBalance(),
    settings: { ...classic, secret: '' },
    dialogue: {},
    throws: new AuthenticationError('gate requires "secret" credential'),
  },
  'isolated margin accounts are read by pair': {
    // Balances are grouped by symbol first, then by currency. Debt is the loan plus its interest,
    // 0.5 + 0.0012 = 0.5012 for BTC, and stays out of the total.
    call: (exchange) => exchange.fetchBalance({ marginMode: 'isolated', symbol: 'BTC/USDT' }),
    settings: classic,
    dialogue: {
      'GET /api/v4/margin/accounts?currency_pair=BTC_USDT': [
        {
          currency_pair: 'BTC_USDT',
          base: { currency: 'BTC', available: '1', locked: '0', borrowed: '0.5', interest: '0.0012' },
          quote: { currency: 'USDT', available: '7', locked: '1', borrowed: '2', interest: '' },
        },
      ],
    },
    returns: { 'BTC/USDT': { BTC: { total: 1, debt: 0.5012 }, USDT: { free: 7, used: 1, debt: 2 } } },
  },
  'the only balance of a contract account': {
    // The answer is a single object instead of a list. It does not state what is in use, which
    // follows as 10 - 4 = 6.
    call: (exchange) => exchange.fetchBalance({ type: 'future' }),
    settings: classic,
    dialogue: { 'GET /api/v4/delivery/usdt/accounts': { currency: 'USDT', total: '10', available: '4' } },
    returns: { USDT: { free: 4, used: 6, total: 10 } },
  },
  'what is lent out includes what is locked': {
    // total_lent is already locked plus lent, 0.3 + 3.02 = 3.32. Adding locked once more would
    // count it twice; the total is 1.238 + 3.32 = 4.558.
    call: (exchange) => exchange.fetchBalance({ type: 'funding' }),
    settings: classic,
    dialogue: {
      'GET /api/v4/margin/funding_accounts': [
        { currency: 'BTC', available: '1.238', locked: '0.3', lent: '3.02', total_lent: '3.32' },
      ],
    },
    returns: { BTC: { free: 1.238, used: 3.32, total: 4.558 } },
  },
  'contract tickers are asked in the currency of the first symbol': {
    // The path holds one settlement currency, so a request covers the contracts of that currency
    // alone; BTC/USD:BTC leads to btc.
    call: (exchange) => exchange.fetchTickers(['BTC/USD:BTC']),
    dialogue: {
      'GET /api/v4/futures/btc/tickers?timezone=utc0': [{ contract: 'BTC_USD', last: '9', mark_price: '8' }],
    },
    returns: { 'BTC/USD:BTC': { last: 9, markPrice: 8 } },
  },
  'an option has its ticker among those of its pair, also when it has expired': {
    // This option is not among the markets, so its id is built from the symbol: 241227 becomes
    // 20241227, and the part before the date gives the underlying. Taking the first entry of the
    // answer would return another option, so the name must match.
    call: (exchange) => exchange.fetchTicker('BTC/USDT:USDT-241227-50000-P'),
    dialogue: {
      'GET /api/v4/options/tickers?contract=BTC_USDT-20241227-50000-P&underlying=BTC_USDT': [
        { name: 'BTC_USDT-20250328-60000-C', last_price: '1' },
        { name: 'BTC_USDT-20241227-50000-P', last_price: '2' },
      ],
    },
    returns: { symbol: 'BTC/USDT:USDT-241227-50000-P', last: 2 },
  },
  'a contract order book is a list of dictionaries': {
    // The wanted depth of 500 is lowered to 300. The bids arrive with the lowest first and are
    // sorted so that the best, 2, leads. The time in seconds loses its fraction: 1735787045.9
    // becomes 1735787045000.
    call: (exchange) => exchange.fetchOrderBook('BTC/USDT:USDT', 500),
    dialogue: {
      'GET /api/v4/futures/usdt/order_book?contract=BTC_USDT&limit=300&with_id=true': {
        id: 7,
        current: 1735787045.9,
        bids: [
          { p: '1', s: 5 },
          { p: '2', s: 6 },
        ],
        asks: [],
      },
    },
    returns: {
      bids: [
        [2, 6],
        [1, 5],
      ],
      nonce: 7,
      timestamp: 1735787045000,
    },
  },
  'candles since a time come as a range, and in an order of their own': {
    // Both ends of the range are included, so ten hourly candles end nine hours after the start:
    // 1735689600 + 9 * 3600 = 1735722000. In a spot row the close comes third and the open sixth,
    // and the volume wanted is the seventh value, not the second.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1h', Date.UTC(2025, 0, 1), 10),
    dialogue: {
      'GET /api/v4/spot/candlesticks?currency_pair=BTC_USDT&interval=1h&from=1735689600&to=1735722000': [
        ['1735689600', '10', '1.5', '1.7', '1.4', '1.6', '3'],
      ],
    },
    returns: [[Date.UTC(2025, 0, 1), 1.6, 1.7, 1.4, 1.5, 3]],
  },
  'candles up to a time come as a range too, those of the mark price under a name of their own': {
    // The interval 1w is sent as 7d and the contract gets the prefix mark_. The start of
    // 1734566400 is exactly 2868 weeks after the epoch, and the end falls into week 2869, which
    // makes the two candles asked for. Contract candles are objects with named fields, unlike the
    // spot rows.
    call: (exchange) =>
      exchange.fetchMarkOHLCV('BTC/USDT:USDT', '1w', undefined, 2, { until: Date.UTC(2025, 0, 1) }),
    dialogue: {
      'GET /api/v4/futures/usdt/candlesticks?contract=mark_BTC_USDT&interval=7d&from=1734566400&to=1735689600':
        [{ t: 1735084800, o: '1', h: '4', l: '0.5', c: '2', v: 7 }],
    },
    returns: [[1735084800000, 1, 4, 0.5, 2, 7]],
  },
  'the candle after a known one takes the first place, and a month may have 31 days': {
    // A millisecond past midnight moves the start up to 01:00, or 1735693200; otherwise the
    // midnight candle would use up the limit of 1. For the month the start is 31 days back, at
    // 1704024000. With 30 days it would be 1704110400, noon of January 1, and miss the candle of
    // 1704067200.
    call: async (exchange) => [
      await exchange.fetchOHLCV('BTC/USDT', '1h', Date.UTC(2025, 0, 1) + 1, 1),
      await exchange.fetchOHLCV('BTC/USDT', '30d', undefined, 1, { until: Date.UTC(2024, 0, 31, 12) }),
    ],
    dialogue: {
      'GET /api/v4/spot/candlesticks?currency_pair=BTC_USDT&interval=1h&from=1735693200&to=1735693200': [
        ['1735693200', '10', '1.5', '1.7', '1.4', '1.6', '3'],
      ],
      'GET /api/v4/spot/candlesticks?currency_pair=BTC_USDT&interval=30d&from=1704024000&to=1706702400': [
        ['1704067200', '10', '1.5', '1.7', '1.4', '1.6', '3'],
      ],
    },
    returns: [[{ 0: 1735693200000 }], [{ 0: 1704067200000 }]],
  },
  'pages of candles leave none out between them': {
    // Pages of three candles cover 00:00 to 02:00 and 03:00 to 05:00. As both ends are included,
    // the second page starts a full hour after the end of the first. An empty page must not end
    // the reading, since a later one may still have candles.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/USDT', '1h', Date.UTC(2025, 0, 1), undefined, {
        until: Date.UTC(2025, 0, 1, 5),
        paginate: true,
        maxEntriesPerRequest: 3,
      }),
    dialogue: {
      'GET /api/v4/spot/candlesticks?currency_pair=BTC_USDT&interval=1h&from=1735689600&to=1735696800': [],
      'GET /api/v4/spot/candlesticks?currency_pair=BTC_USDT&interval=1h&from=1735700400&to=1735707600': [],
    },
  },
  'pages of months begin with the first one, too': {
    // The start is not a multiple of 30 days since the epoch. Rounding it up, as is done for
    // hours, would leave out the candle of January, so it is sent as given. The eighth value of
    // the row is ignored.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/USDT', '30d', Date.UTC(2024, 0, 1), undefined, {
        until: Date.UTC(2024, 5, 1),
        paginate: true,
      }),
    dialogue: {
      'GET /api/v4/spot/candlesticks?currency_pair=BTC_USDT&interval=30d&from=1704067200&to=1717200000': [
        ['1704067200', '14', '2', '4', '0.5', '1', '7', 'true'],
      ],
    },
    returns: [[1704067200000, 1, 4, 0.5, 2, 7]],
  },
  'a contract trade gives its seconds in a field of milliseconds and is sold below zero': {
    // Despite the field's name, 1735787045.9 counts seconds and becomes 1735787045900, here with
    // its fraction kept. The sign of the size gives the side and is dropped from the amount, -3
    // being a sale of 3. The limit is lowered from 5000 to 1000.
    call: (exchange) => exchange.fetchTrades('BTC/USDT:USDT', 1735787045678, 5000),
    dialogue: {
      'GET /api/v4/futures/usdt/trades?contract=BTC_USDT&from=1735787045&limit=1000': [
        { id: 1, create_time_ms: 1735787045.9, contract: 'BTC_USDT', size: -3, price: '10' },
      ],
    },
    returns: [{ timestamp: 1735787045900, side: 'sell', amount: 3, symbol: 'BTC/USDT:USDT' }],
  },
  'own trades of a unified account bring up to three fees': {
    // The same field now does hold milliseconds, as a string, so the unit has to depend on the
    // value or the market. A fee of zero is left out, and the point fee is booked in GATEPOINT.
    // The cost is 2 * 10 = 20.
    call: (exchange) => exchange.fetchMyTrades(),
    settings: unified,
    dialogue: {
      'GET /api/v4/spot/my_trades?account=unified': [
        {
          id: '1',
          create_time_ms: '1735787045678.12',
          currency_pair: 'BTC_USDT',
          side: 'buy',
          amount: '2',
          price: '10',
          fee: '0.1',
          fee_currency: 'BTC',
          gt_fee: '0',
          point_fee: '0.3',
        },
      ],
    },
    returns: [
      {
        timestamp: 1735787045678,
        symbol: 'BTC/USDT',
        cost: 20,
        fees: [
          { cost: 0.1, currency: 'BTC' },
          { cost: 0.3, currency: 'GATEPOINT' },
        ],
      },
    ],
  },
  'pages of own spot trades begin now, and go on past a week without any': {
    // The first page ends a minute after now. Each later page ends one millisecond before the
    // oldest trade found so far and reaches 30 days back, so the trade of 45 days ago comes with
    // the second page. The empty third page ends the reading, and the result is put in order from
    // old to new.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT', undefined, undefined, { paginate: true }),
    settings: classic,
    dialogue: {
      [ownTradesTo(now + 60_000)]: [ownTrade('2', now - 20 * day)],
      [ownTradesTo(now - 20 * day - 1)]: [ownTrade('1', now - 45 * day)],
      [ownTradesTo(now - 45 * day - 1)]: [],
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'of more own spot trades than a page holds, those of the first week with any come': {
    // The full range gives 1000 trades, all a day old, so older ones may have been cut off. The
    // adapter then keeps the start and ends the range after 7 days, which is 23 days before now,
    // and after 14 days, 16 before now. The first range with a trade decides; using the full page
    // would return a trade of yesterday as the oldest.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT', now - 30 * day, 1),
    settings: classic,
    dialogue: {
      [ownTradesTo(now)]: Array.from({ length: 1000 }, (_, index) => ownTrade(`${index}`, now - day)),
      [ownTradesTo(now).replace(/\d+$/, (to) => `${Number(to) - 23 * 86_400}`)]: [],
      [ownTradesTo(now).replace(/\d+$/, (to) => `${Number(to) - 16 * 86_400}`)]: [
        ownTrade('first', now - 20 * day),
      ],
    },
    returns: [{ id: 'first' }],
  },
  'an order that was open for a month stands among those of the range in which it has ended': {
    // Ranges go by the time of ending: the order created 39 days ago comes with the second range,
    // though its creation lies in the first. The reading starts a second early, and the second
    // range starts a second before the end of the first, so nothing falls between them. The result
    // is sorted by creation, which puts long before short.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT', now - 40 * day, undefined, { paginate: true }),
    settings: classic,
    dialogue: {
      [endedOrders(1732331044, 1734923044)]: [endedOrder('short', 20)],
      [endedOrders(1734923043, 1735787045)]: [endedOrder('long', 39)],
    },
    returns: [{ id: 'long' }, { id: 'short' }],
  },
  'the trades of an order come when it has ended: a history that is not read to its end may lack older ones':
    {
      // The one page allowed covers the oldest 30 of the 40 days and ends 10 days and a second
      // before now. Later pages could still bring trades that belong before those found, so the
      // partial list is refused instead of returned.
      call: (exchange) => {
        // The message quotes this number, so that the caller knows which setting stopped the
        // reading.
        const params = { paginate: true, paginationCalls: 1 };
        return exchange.fetchMyTrades('BTC/USDT', now - 40 * day, undefined, params);
      },
      settings: classic,
      dialogue: { [ownTradesTo(now - 10 * day - 1000)]: [ownTrade('1', now - 35 * day)] },
      throws: new BadRequest('gate fetchMyTrades() must be read to its end: raise paginationCalls (1)'),
    },
  'a history of orders that have ended is also read by their status': {
    // The exchange serves both orders because both ended within the range. The one created 39 days
    // ago is then dropped, since the start asked for is compared with the time of creation.
    call: (exchange) =>
      exchange.fetchOrdersByStatus('finished', 'BTC/USDT', now - 5 * day, undefined, { paginate: true }),
    settings: classic,
    dialogue: { [endedOrders(1735355044, 1735787045)]: [endedOrder('short', 4), endedOrder('long', 39)] },
    returns: [{ id: 'short' }],
  },
  'a history of positions has those that were closed since then, however long they had been open': {
    // The start applies to the closing time here. The long position was opened at 1730000000, well
    // before the start, but closed at 1735700000, so it must stay. Comparing its opening time
    // instead would lose it.
    call: (exchange) =>
      exchange.fetchPositionsHistory(undefined, now - 5 * day, undefined, { paginate: true, type: 'swap' }),
    settings: classic,
    dialogue: {
      'GET /api/v4/futures/usdt/position_close?from=1735355044&limit=100&to=1735787045': [
        { contract: 'BTC_USDT', first_open_time: 1735700000, time: 1735787000, side: 'short', pnl: '2' },
        { contract: 'BTC_USDT', first_open_time: 1730000000, time: 1735700000, side: 'long', pnl: '1' },
      ],
    },
    returns: [{ realizedPnl: 1 }, { realizedPnl: 2 }],
  },
  'the size of a contract that is no longer listed is unknown, and so is its cost': {
    // ETH_USDT is known as a spot pair only. Borrowing that pair's data would give a wrong cost,
    // so the cost stays undefined. The listed contract has a size of 1, hence 5 * 100 = 500.
    call: (exchange) => exchange.fetchMyTrades(undefined, undefined, undefined, { type: 'swap' }),
    settings: classic,
    dialogue: {
      'GET /api/v4/futures/usdt/my_trades_timerange': [
        { trade_id: '1', create_time: 1, contract: 'ETH_USDT', size: 5, price: '100' },
        { trade_id: '2', create_time: 2, contract: 'BTC_USDT', size: 5, price: '100' },
      ],
    },
    returns: [{ amount: 5, cost: undefined }, { cost: 500 }],
  },
  'own option trades are asked for with their underlying': {
    // The underlying is required beside the contract and is the part of the id before the date.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT:USDT-250328-60000-C'),
    settings: classic,
    dialogue: {
      'GET /api/v4/options/my_trades?contract=BTC_USDT-20250328-60000-C&underlying=BTC_USDT': [],
    },
  },
  'funding payments name their contract, some only in a text': {
    // The first entry names its contract before the colon of the text, the second in a field; both
    // have to be recognised. The amounts are in BTC, the currency that settles the contract.
    call: (exchange) => exchange.fetchFundingHistory('BTC/USD:BTC', 1735787045678),
    dialogue: {
      'GET /api/v4/futures/btc/account_book?contract=BTC_USD&type=fund&from=1735787045&limit=1000': [
        { time: 1735787046.5, text: 'BTC_USD:6086261', change: '-0.01' },
        { time: 1735787047, text: '', contract: 'BTC_USD', change: '0.02' },
      ],
    },
    returns: [{ code: 'BTC', amount: -0.01, timestamp: 1735787046500 }, { amount: 0.02 }],
  },
  'a page of perpetuals that is full has another one behind it': {
    // A page of 1000 equals the limit, so another is asked for with that offset. The second page
    // repeats the last entry of the first, which must do no harm, and its two entries end the
    // reading.
    call: async (exchange) => (await exchange.fetchFundingRates(['BTC/USDT:USDT']))['BTC/USDT:USDT'],
    dialogue: {
      'GET /api/v4/futures/usdt/contracts?limit=1000': perpetuals,
      'GET /api/v4/futures/usdt/contracts?limit=1000&offset=1000': [perpetuals.at(-1), { name: 'BTC_USDT' }],
    },
    returns: { symbol: 'BTC/USDT:USDT' },
  },
  'spot markets have no funding': {
    // The check is made on the market itself, so no request is sent for a pair that cannot have a
    // rate.
    call: (exchange) => exchange.fetchFundingRate('BTC/USDT'),
    dialogue: {},
    throws: new BadSymbol('gate fetchFundingRate() supports swap contracts only'),
  },
  'a contract that is newer than the markets is not the pair of the same id': {
    // Looking up ETH_USDT by id alone would find the spot pair ETH/USDT. The symbol is built from
    // the id and the settlement currency instead.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: { 'GET /api/v4/futures/usdt/positions': [{ contract: 'ETH_USDT', size: 5 }] },
    returns: [{ symbol: 'ETH/USDT:USDT' }],
  },
  'a position in cross margin has the leverage that was set for it': {
    // A leverage of 0 marks cross margin, so the figure is taken from cross_leverage_limit, which
    // also avoids a division by zero. The margin is 1000 / 10 = 100 plus 0.75 for closing. A
    // negative size means short, an opening time of 0 means unknown, and the position that was not
    // asked for is filtered out.
    call: (exchange) => exchange.fetchPositions(['BTC/USDT:USDT']),
    dialogue: {
      'GET /api/v4/futures/usdt/positions': [
        {
          contract: 'BTC_USDT',
          size: -5,
          leverage: '0',
          cross_leverage_limit: '10',
          value: '1000',
          open_time: 0,
        },
        { contract: 'BTC_USD', size: 1, leverage: '10', value: '1000' },
      ],
    },
    returns: [
      {
        side: 'short',
        contracts: 5,
        marginMode: 'cross',
        leverage: 10,
        initialMargin: 100.75,
        timestamp: undefined,
      },
    ],
  },
  'an isolated one binds its share and the fee of closing it': {
    // A leverage other than 0 marks isolated margin and is used directly. The share is the margin
    // over the value: 100.75 / 1000 = 0.10075.
    call: (exchange) => exchange.fetchPosition('BTC/USD:BTC'),
    dialogue: {
      'GET /api/v4/futures/btc/positions/BTC_USD': {
        contract: 'BTC_USD',
        size: 1,
        leverage: '10',
        value: '1000',
      },
    },
    returns: {
      side: 'long',
      marginMode: 'isolated',
      initialMargin: 100.75,
      initialMarginPercentage: 0.10075,
    },
  },
  'margin of an inverse contract is in its settlement currency': {
    // Adding and reducing share one address, where the sign tells them apart: reducing by 0.5 is
    // sent as -0.5.
    call: (exchange) => exchange.reduceMargin('BTC/USD:BTC', 0.5),
    dialogue: {
      'POST /api/v4/futures/btc/positions/BTC_USD/margin?change=-0.5': { contract: 'BTC_USD', margin: '2' },
    },
    returns: { code: 'BTC', total: 2 },
  },
  'leverage tiers follow from the steps of the risk limit, one without steps': {
    // With steps of 1000 up to 2000 there are two tiers. In the second the maintenance rate
    // doubles to 0.01 and the leverage halves to 50. A step of 0 would never get to the maximum,
    // so that contract has one tier from 0 up to 9.
    call: (exchange) => exchange.fetchLeverageTiers(['BTC/USDT:USDT', 'BTC/USDT:USDT-250328']),
    dialogue: {
      'GET /api/v4/futures/usdt/contracts?limit=1000': [
        {
          name: 'BTC_USDT',
          maintenance_rate: '0.005',
          leverage_max: '100',
          risk_limit_step: '1000',
          risk_limit_max: '2000',
        },
        {
          name: 'BTC_USDT_20250328',
          maintenance_rate: '0.01',
          leverage_max: '50',
          risk_limit_step: '0',
          risk_limit_max: '9',
        },
      ],
    },
    returns: {
      'BTC/USDT:USDT': [
        { tier: 1, minNotional: 0, maxNotional: 1000, maintenanceMarginRate: 0.005, maxLeverage: 100 },
        { tier: 2, minNotional: 1000, maxNotional: 2000, maintenanceMarginRate: 0.01, maxLeverage: 50 },
      ],
      'BTC/USDT:USDT-250328': [{ tier: 1, maxNotional: 9, maxLeverage: 50 }],
    },
  },
  'ledger times are milliseconds or seconds with a fraction': {
    // The unit is told by the size of the number: 1735787046123 is taken as it is, 1735787047.25
    // is multiplied by 1000. The balance before is the one after less the change, 10 + 2.5 = 12.5.
    // A type without a common name, such as bonus, is passed on.
    call: (exchange) => exchange.fetchLedger(undefined, 1735787045678, undefined, { until: 1735787050999 }),
    dialogue: {
      'GET /api/v4/spot/account_book?from=1735787045&limit=1000&to=1735787050': [
        { time: 1735787046123, currency: 'BTC', change: '-2.5', balance: '10', type: 'dnw' },
        { time: 1735787047.25, currency: 'BTC', change: '1', balance: '11', type: 'bonus' },
      ],
    },
    returns: [
      { timestamp: 1735787046123, direction: 'out', amount: 2.5, before: 12.5, type: 'deposit/withdraw' },
      { timestamp: 1735787047250, direction: 'in', type: 'bonus' },
    ],
  },
  'contracts have a ledger for each currency that settles them, whose entries do not name it': {
    // For swaps the currency picks the account, and without one usdt is used. An explicit settle
    // outranks the currency, so the third entry is in USDT although BTC was asked for. Delivery
    // has no account in BTC, and failureOf turns that rejection into text so that it can stand
    // among the results.
    call: async (exchange) => [
      await exchange.fetchLedger('BTC', undefined, undefined, { type: 'swap' }),
      await exchange.fetchLedger(undefined, undefined, undefined, { type: 'swap' }),
      await exchange.fetchLedger('BTC', undefined, undefined, { type: 'future', settle: 'usdt' }),
      await failureOf(exchange.fetchLedger('BTC', undefined, undefined, { type: 'future' })),
    ],
    dialogue: {
      'GET /api/v4/futures/btc/account_book': [{ time: 1, contract: 'BTC_USD', change: '0.01', type: 'pnl' }],
      'GET /api/v4/futures/usdt/account_book': [{ time: 1, contract: 'BTC_USDT', change: '5', type: 'pnl' }],
      'GET /api/v4/delivery/usdt/account_book': [{ time: 1, change: '7', type: 'pnl' }],
    },
    returns: [
      [{ currency: 'BTC', amount: 0.01 }],
      [{ currency: 'USDT', amount: 5 }],
      [{ currency: 'USDT', amount: 7 }],
      'NotSupported: gate fetchLedger() knows no future account in BTC, only in usdt',
    ],
  },
  'settlements come as a plain list or within a result': {
    // Both calls send the same request, so inTurn has to hand out a different answer each time to
    // cover the two shapes.
    call: async (exchange) => [
      ...(await exchange.fetchMySettlementHistory('BTC/USDT:USDT-250328-60000-C')),
      ...(await exchange.fetchMySettlementHistory('BTC/USDT:USDT-250328-60000-C')),
    ],
    dialogue: {
      'GET /api/v4/options/my_settlements?underlying=BTC_USDT&contract=BTC_USDT-20250328-60000-C': inTurn(
        [{ contract: 'BTC_USDT-20250328-60000-C', time: 1, settle_price: '5' }],
        { result: { list: [{ contract: 'BTC_USDT-20250328-60000-C', time: 2, settle_price: '6' }] } },
      ),
    },
    returns: [{ price: 5 }, { price: 6 }],
  },
  'what is left of a liquidation does not count; an hour of them can be asked for': {
    // Only the filled part counts: 10 - 4 = 6 contracts, worth 6 * 100 = 600. A negative size was
    // a short position, which is closed by buying. The end asked for lies 10000 seconds after the
    // start and is cut to 3600, giving 1735790600.
    call: (exchange) =>
      exchange.fetchLiquidations('BTC/USDT:USDT', 1735787000000, undefined, { until: 1735797000000 }),
    dialogue: {
      'GET /api/v4/futures/usdt/liq_orders?contract=BTC_USDT&from=1735787000&limit=1000&to=1735790600': [
        { contract: 'BTC_USDT', size: -10, left: -4, fill_price: '100', time: 1735787045 },
      ],
    },
    returns: [{ contracts: 6, side: 'buy', quoteValue: 600 }],
  },
  'an inverse contract stands for dollars, and that of an option tells only the loss': {
    // 600 inverse contracts are 600 dollars, and 600 / 2000 = 0.3 BTC. The option has no price in
    // its answer, so the loss of 7 serves as the quote value, without its sign. Long positions are
    // closed by selling in both cases.
    call: async (exchange) => [
      ...(await exchange.fetchMyLiquidations('BTC/USD:BTC')),
      ...(await exchange.fetchMyLiquidations('BTC/USDT:USDT-250328-60000-C')),
    ],
    dialogue: {
      'GET /api/v4/futures/btc/liquidates?contract=BTC_USD': [
        { contract: 'BTC_USD', size: '600', left: '0', liq_price: '2000' },
      ],
      'GET /api/v4/options/position_close?contract=BTC_USDT-20250328-60000-C&underlying=BTC_USDT': [
        { contract: 'BTC_USDT-20250328-60000-C', settle_size: '2', side: 'long', pnl: '-7' },
      ],
    },
    returns: [
      { baseValue: 0.3, quoteValue: 600, side: 'sell' },
      { baseValue: 2, quoteValue: 7, side: 'sell' },
    ],
  },
  'the tiers of one market count in the currency that settles it': {
    // The limits in the answer are upper ends, so the lower end of a tier is the limit of the one
    // before it: the second runs from 100000 to 200000.
    call: (exchange) => exchange.fetchMarketLeverageTiers('BTC/USDT:USDT'),
    dialogue: {
      'GET /api/v4/futures/usdt/risk_limit_tiers?contract=BTC_USDT': [
        { risk_limit: '100000', leverage_max: '100' },
        { risk_limit: '200000', leverage_max: '50' },
      ],
    },
    returns: [{ currency: 'USDT' }, { minNotional: 100000, maxNotional: 200000 }],
  },
  'leverage tiers of spot markets are refused': {
    // With neither symbols nor a type given, the call falls to spot, which is refused before
    // anything is sent.
    call: (exchange) => exchange.fetchLeverageTiers(),
    dialogue: {},
    throws: new BadRequest('gate fetchLeverageTiers only supports swap and future'),
  },
  'a group that the test system lacks is refused before anything is sent': {
    // The preset sends the balance to the unified group, which has no address on the test system.
    // Falling back to the live one would mix the two systems, so the call stops with an error.
    call: (exchange) => exchange.fetchBalance(),
    settings: { ...unified, sandbox: true },
    dialogue: {},
    throws: new NotSupported('gate does not have a testnet for the unified market type.'),
  },
});
