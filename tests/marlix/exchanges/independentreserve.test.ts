/*
 * Checks the independentreserve adapter by pairing each call with the requests it should send,
 * canned answers and the unified result or error expected back. Expected private bodies are built
 * by a signing helper that computes the HMAC on its own, so a change in field order, nonce or
 * number spelling shows up as a different signature. Nonces derive from the harness's now, which
 * makes the bodies predictable. Where a case makes several private calls in a row, each takes the
 * next nonce, and the case's body describes the last request.
 */
import { createHmac } from 'node:crypto';
import { AuthenticationError, BadRequest, NotSupported, OrderNotFound } from '../../../marlix/base/errors.ts';
import { independentreserve } from '../../../marlix/exchanges/independentreserve.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * The signing helper repeats these two values as literals, so change them together or the
 * signatures stop matching.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [{ id: 'Xbt/Aud', symbol: 'BTC/AUD', baseId: 'Xbt', quoteId: 'Aud' }];
/**
 * Nonces count whole seconds, while now is in milliseconds. A second call within the same second
 * is expected to use this value plus one.
 */
const second = Math.floor(now / 1000);

/**
 * Builds the login fields that open a private request body. The pairs must be given as key=value
 * text in the order the adapter signs them, because the HMAC covers the joined string and
 * reordering two of them changes it.
 */
function login(operation: string, pairs: string[], nonce = second) {
  const text = [
    `https://api.independentreserve.com/Private/${operation}`,
    'apiKey=key',
    `nonce=${nonce}`,
    ...pairs,
  ].join(',');
  // The key order matters too: cases that spread this object into JSON.stringify compare text,
  // where apiKey, nonce and signature come before the operation's own fields.
  return {
    apiKey: 'key',
    nonce,
    signature: createHmac('sha256', 'secret').update(text).digest('hex').toUpperCase(),
  };
}

const pair = { primaryCurrencyCode: 'Xbt', secondaryCurrencyCode: 'Aud' };
/**
 * The signed form of the pair object above; both must hold the same codes in the same order.
 */
const signedPair = ['primaryCurrencyCode=Xbt', 'secondaryCurrencyCode=Aud'];

// Runs without preset markets, since here the market list is itself the result.
testAdapter(independentreserve, credentials, undefined, {
  'every primary currency trades against every secondary one': {
    // Two primaries times two secondaries give four markets, with the primary as the outer loop.
    // The id keeps the exchange's Xbt while the symbol says BTC.
    call: (exchange) => exchange.fetchMarkets(),
    dialogue: {
      'GET /Public/GetValidPrimaryCurrencyCodes': ['Xbt', 'Eth'],
      'GET /Public/GetValidSecondaryCurrencyCodes': ['Aud', 'Nzd'],
      'GET /Public/GetOrderMinimumVolumes': { Xbt: 0.0001 },
    },
    returns: [
      { id: 'Xbt/Aud', symbol: 'BTC/AUD', limits: { amount: { min: 0.0001 } } },
      { symbol: 'BTC/NZD' },
      { symbol: 'ETH/AUD' },
      { symbol: 'ETH/NZD' },
    ],
  },
});

testAdapter(independentreserve, credentials, markets, {
  'a balance; the second nonce of a second is higher': {
    // The calls are awaited one after the other, so the fees take the nonce second and the balance
    // takes second + 1. Used funds are derived: 3 total less 2 available leaves 1.
    call: async (exchange) => [await exchange.fetchTradingFees(), await exchange.fetchBalance()],
    dialogue: {
      'POST /Private/GetBrokerageFees': [{ CurrencyCode: 'Xbt', Fee: 0.004 }],
      'POST /Private/GetAccounts': [{ CurrencyCode: 'Xbt', AvailableBalance: 2, TotalBalance: 3 }],
    },
    body: JSON.stringify(login('GetAccounts', [], second + 1)),
    returns: [{ 'BTC/AUD': { maker: 0.004, taker: 0.004 } }, { BTC: { free: 2, used: 1, total: 3 } }],
  },
  "fields are signed in the exchange's order, and numbers as the body writes them": {
    // JSON writes 0.0000001 as 1e-7, so the signed text has to say volume=1e-7 as well; a plain
    // decimal there would sign something other than what is sent.
    call: (exchange) =>
      exchange.createOrder('BTC/AUD', 'limit', 'buy', 1e-7, 100.126, {
        clientOrderId: 'c1',
        timeInForce: 'Moc',
      }),
    dialogue: { 'POST /Private/PlaceLimitOrder': { OrderGuid: 'o1' } },
    body: JSON.stringify({
      ...login('PlaceLimitOrder', [
        ...signedPair,
        'orderType=LimitBid',
        'price=100.126',
        'volume=1e-7',
        'timeInForce=Moc',
        'clientId=c1',
      ]),
      ...pair,
      orderType: 'LimitBid',
      price: 100.126,
      volume: 1e-7,
      timeInForce: 'Moc',
      clientId: 'c1',
    }),
    returns: { id: 'o1' },
  },
  'a market order neither sends nor signs a price; it may be sized in dollars': {
    // The price of 100 is passed on purpose and must appear in neither the body nor the signed
    // pairs.
    call: (exchange) =>
      exchange.createOrder('BTC/AUD', 'market', 'sell', 2, 100, {
        clientOrderId: 'c1',
        volumeCurrencyType: 'Secondary',
      }),
    dialogue: { 'POST /Private/PlaceMarketOrder': { OrderGuid: 'o1' } },
    body: JSON.stringify({
      ...login('PlaceMarketOrder', [
        ...signedPair,
        'orderType=MarketOffer',
        'volume=2',
        'volumeCurrencyType=Secondary',
        'clientId=c1',
      ]),
      ...pair,
      orderType: 'MarketOffer',
      volume: 2,
      volumeCurrencyType: 'Secondary',
      clientId: 'c1',
    }),
  },
  'a limit order that ends at once or only rests has a word of its own': {
    call: async (exchange) => {
      // The expected words Ioc, Fok and Moc follow this order, so the orders are placed in
      // sequence. Each pattern is anchored at the closing brace, which proves that no postOnly
      // field trails behind.
      for (const params of [{ timeInForce: 'IOC' }, { timeInForce: 'FOK' }, { postOnly: true }]) {
        await exchange.createOrder('BTC/AUD', 'limit', 'buy', 2, 100, params);
      }
    },
    dialogue: {
      'POST /Private/PlaceLimitOrder': inTurn(
        ...['Ioc', 'Fok', 'Moc'].map((word) =>
          reply({
            expects: { body: new RegExp(`"volume":2,"timeInForce":"${word}"}$`) },
            body: { OrderGuid: 'o1' },
          }),
        ),
      ),
    },
  },
  'a time in force that the exchange may not know is refused, and any at the market': {
    call: (exchange) => {
      // The second call shows that postOnly does not hide an unknown time in force by replacing it
      // with Moc.
      const calls = [
        exchange.createOrder('BTC/AUD', 'limit', 'buy', 2, 100, { timeInForce: 'GTD' }),
        exchange.createOrder('BTC/AUD', 'limit', 'buy', 2, 100, { timeInForce: 'GTD', postOnly: true }),
        exchange.createOrder('BTC/AUD', 'market', 'buy', 2, undefined, { timeInForce: 'FOK' }),
      ];
      // Catching each rejection separately lets all three be compared; a bare Promise.all would
      // stop at the first. The empty dialogue means that refusal comes before any request.
      return Promise.all(calls.map((call) => call.catch((error) => error.constructor)));
    },
    dialogue: {},
    returns: [NotSupported, NotSupported, NotSupported],
  },
  'a parameter takes the place of its field; an order tells type and side in one word': {
    // The given pageIndex is signed and sent in its usual place before pageSize. From the answer,
    // 3 ordered less 2 filled leaves 1, and the fee is 2 × 0.005 = 0.01 BTC.
    call: (exchange) => exchange.fetchClosedOrders(undefined, undefined, undefined, { pageIndex: 2 }),
    dialogue: {
      'POST /Private/GetClosedOrders': {
        Data: [
          {
            OrderGuid: 'o1',
            PrimaryCurrencyCode: 'Xbt',
            SecondaryCurrencyCode: 'Aud',
            OrderType: 'LimitOffer',
            Status: 'PartiallyFilledAndExpired',
            TimeInForce: 'Moc',
            Volume: 3,
            VolumeFilled: 2,
            FeePercent: 0.005,
          },
        ],
      },
    },
    body: { ...login('GetClosedOrders', ['pageIndex=2', 'pageSize=50']), pageIndex: 2, pageSize: 50 },
    returns: [
      {
        symbol: 'BTC/AUD',
        type: 'limit',
        side: 'sell',
        status: 'canceled',
        postOnly: true,
        remaining: 1,
        fee: { cost: 0.01, currency: 'BTC' },
      },
    ],
  },
  'the value of an open order is not what it has cost': {
    // Filled is 2 − 1 = 1, so the cost is 1 × 900 = 900. The reported Value of 1800 covers the
    // whole volume.
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      'POST /Private/GetOpenOrders': {
        Data: [{ OrderGuid: 'o1', Volume: 2, Outstanding: 1, AvgPrice: 900, Value: 1800 }],
      },
    },
    returns: [{ filled: 1, cost: 900 }],
  },
  "an order is found by the caller's own id; beside an id, that is not sent": {
    // When both ids are given, only orderGuid is signed and sent. The second lookup has just the
    // caller's id, which travels as clientId.
    call: async (exchange) => [
      await exchange.fetchOrder('o1', 'BTC/AUD', { clientOrderId: 'c1' }),
      await exchange.fetchOrderWithClientOrderId('c1', 'BTC/AUD'),
    ],
    dialogue: {
      'POST /Private/GetOrderDetails': inTurn(
        reply({
          expects: { body: { ...login('GetOrderDetails', ['orderGuid=o1']), orderGuid: 'o1' } },
          body: { OrderGuid: 'o1' },
        }),
        { OrderGuid: 'o2' },
      ),
    },
    body: { ...login('GetOrderDetails', ['clientId=c1'], second + 1), clientId: 'c1' },
    returns: [{ id: 'o1' }, { id: 'o2' }],
  },
  'an order sized in dollars has cost them; one of which nothing is filled has no average': {
    // Volumes here are in the secondary currency, so 70 is the cost and 70 / 14000 = 0.005 the
    // filled amount. With a null average the ordered 70 cannot be converted, hence an undefined
    // amount, while filled and cost are still 0.
    call: async (exchange) => [await exchange.fetchOrder('o1'), await exchange.fetchOrder('o2')],
    dialogue: {
      'POST /Private/GetOrderDetails': inTurn(
        ...[
          { VolumeFilled: 70, AvgPrice: 14_000, Status: 'Filled' },
          { VolumeFilled: 0, AvgPrice: null, Status: 'Cancelled' },
        ].map((own) => ({ OrderGuid: 'o1', VolumeOrdered: 70, VolumeCurrencyType: 'Secondary', ...own })),
      ),
    },
    returns: [
      { cost: 70, filled: 0.005, amount: 0.005 },
      { cost: 0, filled: 0, amount: undefined },
    ],
  },
  'own trades of one market are picked out of the largest page': {
    // The request names no market, so filtering happens on the answer. A page cut to the limit of
    // 1 could hold just the Eth trade and lose the wanted one.
    call: (exchange) => exchange.fetchMyTrades('BTC/AUD', undefined, 1),
    dialogue: {
      'POST /Private/GetTrades': {
        Data: ['Eth', 'Xbt'].map((coin) => ({
          TradeGuid: coin,
          PrimaryCurrencyCode: coin,
          SecondaryCurrencyCode: 'Aud',
        })),
      },
    },
    body: { ...login('GetTrades', ['pageIndex=1', 'pageSize=5000']), pageIndex: 1, pageSize: 5000 },
    returns: [{ id: 'Xbt' }],
  },
  'those of a time are asked for, be it 0': {
    // A since of 0 is a real time, the epoch, and a truthiness test would drop it.
    call: (exchange) => exchange.fetchMyTrades(undefined, 0, undefined, { until: 1000 }),
    dialogue: { 'POST /Private/GetTrades': { Data: [] } },
    body: {
      ...login('GetTrades', [
        'pageIndex=1',
        'pageSize=5000',
        'fromTimestampUtc=1970-01-01T00:00:00.000Z',
        'toTimestampUtc=1970-01-01T00:00:01.000Z',
      ]),
      pageIndex: 1,
      pageSize: 5000,
      fromTimestampUtc: '1970-01-01T00:00:00.000Z',
      toTimestampUtc: '1970-01-01T00:00:01.000Z',
    },
    returns: [],
  },
  'a withdrawal carries its tag': {
    // Unlike order volumes, the amount is sent as a string. The pattern checks the end of the
    // body, leaving the login fields aside.
    call: (exchange) => exchange.withdraw('BTC', 0.5, 'bc1abc', '77'),
    dialogue: {
      'POST /Private/WithdrawDigitalCurrency': {
        TransactionGuid: 'w1',
        Amount: { Total: 0.5, Fee: 0.1 },
        Destination: { Address: 'bc1abc', Tag: '77' },
      },
    },
    body: /"primaryCurrencyCode":"Xbt","withdrawalAddress":"bc1abc","amount":"0.5","destinationTag":"77"}$/,
    returns: { id: 'w1', type: 'withdrawal', amount: 0.5, tagTo: '77', fee: { currency: 'BTC', cost: 0.1 } },
  },
  'its network cannot be chosen': {
    // The error names networkCode although the caller wrote network, and nothing is sent.
    call: (exchange) => exchange.withdraw('BTC', 0.5, 'bc1abc', undefined, { network: 'BTC' }),
    dialogue: {},
    throws: new BadRequest('independentreserve withdraw () does not accept params["networkCode"]'),
  },
  'a refusal is told by its code': {
    // Status 400 alone would not say which error this is; the ErrorCode decides.
    call: (exchange) => exchange.fetchOrder('o1'),
    dialogue: {
      'POST /Private/GetOrderDetails': reply({ status: 400, body: { ErrorCode: 'RecordDoesNotExist' } }),
    },
    throws: new OrderNotFound(),
  },
  'without a code, an error is told by the status': {
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'POST /Private/CancelOrder': reply({ status: 401, body: { Message: 'Invalid key' } }) },
    throws: new AuthenticationError(),
  },
});
