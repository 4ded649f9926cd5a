/*
 * Checks the poloniex adapter with scripted requests and answers, in two groups. The first loads
 * its markets from the exchange's lists and then resolves networks and addresses with them; the
 * second is handed a spot pair and a perpetual. Since the two kinds of market have different
 * paths, field names and answer shapes, many cases fix which of them a call must use. Signed
 * headers and time ranges are built from the harness's now, and an empty dialogue means that the
 * call must fail before any request.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  InsufficientFunds,
  InvalidAddress,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { poloniex } from '../../../marlix/exchanges/poloniex/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const day = 86_400_000;
/**
 * The perpetual trades in lots of 1, which is why sizes of contracts are cut to whole numbers
 * while margins must not be.
 */
const markets = [
  { id: 'BTC_USDT', symbol: 'BTC/USDT' },
  { id: 'BTC_USDT_PERP', symbol: 'BTC/USDT:USDT', precision: { amount: 1, price: 0.01 } },
];

/**
 * The signed lines are method, path and fields, joined by line breaks; the digest is base64. The
 * time is in milliseconds and must also appear among the signed fields.
 */
const signed = (...lines: string[]) => ({
  key: 'key',
  signtimestamp: String(now),
  signature: createHmac('sha256', 'secret').update(lines.join('\n')).digest('base64'),
});

const perpetual = {
  symbol: 'BTC_USDT_PERP',
  bCcy: 'BTC',
  qCcy: 'USDT',
  sCcy: 'USDT',
  ctType: 'LINEAR',
  alias: '',
};
/**
 * Kept apart from the contract list so that the sandbox case can show that contracts are not
 * requested there.
 */
const spotLoading = {
  'GET /v2/currencies': [
    { coin: 'USDT', networkList: [{ blockchain: 'TRX', decimals: 6, withdrawFee: '1' }] },
    { coin: 'XRP', networkList: [{ blockchain: 'XRP', depositAddress: 'rShared' }] },
  ],
  'GET /markets': [
    {
      symbol: 'BTC_USDT',
      baseCurrencyName: 'BTC',
      quoteCurrencyName: 'USDT',
      state: 'NORMAL',
      symbolTradeLimit: { priceScale: 2, quantityScale: 6 },
    },
  ],
};
/**
 * The dated future copies the currencies of the perpetual, so both would claim the symbol
 * BTC/USDT:USDT if the alias were ignored.
 */
const loading = {
  ...spotLoading,
  'GET /v3/market/allInstruments': {
    code: 200,
    data: [perpetual, { ...perpetual, symbol: 'BTC_USDT_0328', alias: 'quarter' }],
  },
};

// No markets are given, so each dialogue starts with the lists that the adapter loads.
testAdapter(poloniex, credentials, undefined, {
  'a dated future does not take the place of the perpetual': {
    // Scales count decimals here: 2 gives a price step of 0.01, and 6 an amount step of 0.000001.
    // The dated future is filed under its own id.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: loading,
    returns: {
      'BTC/USDT': { active: true, precision: { amount: 0.000001, price: 0.01 } },
      'BTC/USDT:USDT': { id: 'BTC_USDT_PERP', swap: true },
      BTC_USDT_0328: { future: true, linear: true },
    },
  },
  'the sandbox loads spot markets, and refuses what concerns contracts': {
    // The dialogue has no contract list, so loading must not ask for one, and the refusal comes
    // from the call itself.
    call: (exchange) => exchange.fetchPositions(),
    settings: { sandbox: true },
    dialogue: spotLoading,
    throws: new NotSupported(),
  },
  'an address that all users share makes the answer a tag': {
    // The network lists rShared as its deposit address, so the '12345' in the answer is no address
    // but the tag that tells users apart.
    call: (exchange) => exchange.fetchDepositAddress('XRP', { network: 'XRP' }),
    dialogue: { ...loading, 'GET /wallets/addresses?currency=XRP': { XRP: '12345' } },
    returns: { address: 'rShared', tag: '12345' },
  },
  'no address is asked for on a network that the currency does not list': {
    // USDT lists only TRX, so the call ends after loading, without asking for an address.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'BTC' }),
    dialogue: loading,
    throws: new InvalidAddress(),
  },
  'a withdrawal names its network as the exchange does': {
    // The caller's TRC20 is translated to TRX, and the tag goes out under two keys with the same
    // value.
    call: (exchange) => exchange.withdraw('USDT', 10, 'Taddress', '7', { network: 'TRC20' }),
    dialogue: { ...loading, 'POST /v2/wallets/withdraw': { withdrawalRequestsId: 33 } },
    body: {
      coin: 'USDT',
      amount: '10',
      address: 'Taddress',
      network: 'TRX',
      addressTag: '7',
      paymentId: '7',
    },
    returns: { id: '33', type: 'withdrawal', currency: 'USDT', status: 'pending' },
  },
});

testAdapter(poloniex, credentials, markets, {
  'a query is signed in sorted order, with the time among its fields': {
    // In the signed text the time stands between accountType and zone, as sorting demands, but it
    // is not part of the URL. The space must be encoded as %20 in both. The exchange's STR is
    // returned as XLM.
    call: (exchange) => exchange.fetchBalance({ zone: 'a b' }),
    dialogue: {
      'GET /accounts/balances?accountType=SPOT&zone=a%20b': [
        { balances: [{ currency: 'STR', available: '2', hold: '0.5' }] },
      ],
    },
    headers: signed('GET', '/accounts/balances', `accountType=SPOT&signTimestamp=${now}&zone=a%20b`),
    returns: { XLM: { free: 2, used: 0.5, total: 2.5 } },
  },
  'a cancel without fields has no body': {
    // The slash in the client id has to be escaped, or it would split the path. The signature
    // covers only the time, and the empty body must not become '{}'. A pending cancel still counts
    // as open.
    call: (exchange) => exchange.cancelOrder('', 'BTC/USDT', { clientOrderId: 'c/1', trigger: true }),
    dialogue: { 'DELETE /smartorders/cid:c%2F1': { orderId: '1', state: 'PENDING_CANCEL', code: 200 } },
    headers: signed('DELETE', '/smartorders/cid:c%2F1', `signTimestamp=${now}`),
    body: '',
    returns: { id: '1', status: 'open' },
  },
  "a contract order is cancelled by the caller's own id": {
    // With an empty order id, the caller's own id must be enough, and no empty ordId may be sent.
    call: (exchange) => exchange.cancelOrder('', 'BTC/USDT:USDT', { clOrdId: 'c1' }),
    dialogue: { 'DELETE /v3/trade/order': { code: 200, data: { ordId: '1' } } },
    body: { symbol: 'BTC_USDT_PERP', clOrdId: 'c1' },
    returns: { id: '1' },
  },
  'which does not cancel all orders of spot': {
    // The contract key clOrdId does not identify a spot order, so no id is left, and the call must
    // stop before a request without one goes out.
    call: (exchange) => exchange.cancelOrder('', 'BTC/USDT', { clOrdId: 'c1' }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a cancel of the orders of one contract names it under both keys': {
    // For a request with a body, the signed line holds the JSON text after requestBody=, followed
    // by the time.
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT:USDT'),
    dialogue: { 'DELETE /v3/trade/allOrders': { code: 200, data: [{ ordId: '1' }] } },
    headers: signed(
      'DELETE',
      '/v3/trade/allOrders',
      `requestBody={"symbols":["BTC_USDT_PERP"],"symbol":"BTC_USDT_PERP"}&signTimestamp=${now}`,
    ),
    returns: [{ id: '1', symbol: 'BTC/USDT:USDT' }],
  },
  'a cancel of trigger orders leaves the plain orders of a contract alone': {
    // Falling back to the plain cancel would remove orders that the caller did not mean.
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT:USDT', { trigger: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the price of a stop market buy only works out its cost': {
    // A market buy on spot is sized in quote currency: 2 * 100 = 200, not 2 * 105. The price
    // itself is not sent, since the type is STOP and not STOP_LIMIT.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 2, 100, { triggerPrice: 105 }),
    dialogue: { 'POST /smartorders': { id: '1' } },
    body: { symbol: 'BTC_USDT', side: 'BUY', type: 'STOP', stopPrice: 105, amount: '200' },
  },
  'post-only is a type, not a time in force': {
    // The type becomes LIMIT_MAKER and replaces the time in force. One-way mode gives posSide
    // BOTH, and size and price go out as text.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'limit', 'sell', 2, 100, {
        timeInForce: 'PO',
        hedged: false,
        marginMode: 'isolated',
        clientOrderId: 'c1',
      }),
    dialogue: { 'POST /v3/trade/order': { code: 200, data: { ordId: '1' } } },
    body: {
      symbol: 'BTC_USDT_PERP',
      side: 'SELL',
      mgnMode: 'ISOLATED',
      posSide: 'BOTH',
      clOrdId: 'c1',
      type: 'LIMIT_MAKER',
      sz: '2',
      px: '100',
    },
    returns: { id: '1', symbol: 'BTC/USDT:USDT' },
  },
  'a market buy of contracts is cut to lots': {
    // The size stays in contracts, 2.5 cut to 2; the price must not turn it into a cost as it does
    // on spot.
    call: (exchange) => exchange.createOrder('BTC/USDT:USDT', 'market', 'buy', 2.5, 100),
    dialogue: { 'POST /v3/trade/order': { code: 200, data: { ordId: '1' } } },
    body: { symbol: 'BTC_USDT_PERP', side: 'BUY', type: 'MARKET', sz: '2' },
  },
  'and is never sized by a cost': {
    // A contract order has its size in lots, so 50 USDT cannot be passed on as one.
    call: (exchange) => exchange.createMarketBuyOrderWithCost('BTC/USDT:USDT', 50),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a stop-limit order whose trigger moves keeps its type': {
    // The type is sent along although only the trigger changes. The answer holds just the new id
    // 2, so side and type are taken from the arguments.
    call: (exchange) =>
      exchange.editOrder('1', 'BTC/USDT', 'limit', 'sell', undefined, undefined, { stopPrice: 90 }),
    dialogue: { 'PUT /smartorders/1': { id: '2' } },
    body: { type: 'STOP_LIMIT', stopPrice: 90 },
    returns: { id: '2', side: 'sell', type: 'limit' },
  },
  'an order that is no longer open tells its own status': {
    // The open orders contain only 2, so order 1 is looked up on its own and gives canceled.
    call: (exchange) => exchange.fetchOrderStatus('1'),
    dialogue: { 'GET /orders?limit=2000': [{ id: '2' }], 'GET /orders/1': { id: '1', state: 'CANCELED' } },
    returns: 'canceled',
  },
  'a trigger order is found by its client id, and what it placed tells its fate': {
    // An id that already starts with cid: must not get the prefix twice. The order it placed is
    // partly filled, so the status is open, and 2 - 1 = 1 remains.
    call: (exchange) => exchange.fetchOrder('', 'BTC/USDT', { clientOrderId: 'cid:c1', trigger: true }),
    dialogue: {
      'GET /smartorders/cid:c1?symbol=BTC_USDT': [
        {
          id: '5',
          type: 'STOP_LIMIT',
          state: 'TRIGGERED',
          quantity: '2',
          triggeredOrder: { id: '6', state: 'PARTIALLY_FILLED', filledQuantity: '1', avgPrice: '90' },
        },
      ],
    },
    returns: { id: '5', type: 'limit', status: 'open', filled: 1, average: 90, remaining: 1 },
  },
  'own trades of contracts since a time are the oldest of the largest page': {
    // The rows come newest first. The limit of 1 is therefore applied here, after sorting, and not
    // sent; otherwise t2 could take the place of t1.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT:USDT', 1, 1),
    dialogue: {
      'GET /v3/trade/order/trades?symbol=BTC_USDT_PERP&sTime=1&limit=100': {
        code: 200,
        data: [
          { id: 't2', cTime: 3 },
          { id: 't1', cTime: 2 },
        ],
      },
    },
    returns: [{ id: 't1' }],
  },
  'the whole history of own trades comes by ranges of 90 days': {
    // The first range spans exactly 90 days, from 100 days back to 10 days back, and the next
    // starts one millisecond before that end, so no trade falls between them.
    call: (exchange) =>
      exchange.fetchMyTrades('BTC/USDT:USDT', now - 100 * day, undefined, { paginate: true }),
    dialogue: {
      [`GET /v3/trade/order/trades?*&sTime=${now - 100 * day - 1}&limit=100&eTime=${now - 10 * day - 1}`]: {
        data: [{ id: 't1', cTime: now - 50 * day }],
      },
      [`GET /v3/trade/order/trades?*&sTime=${now - 10 * day - 2}&limit=100&eTime=${now}`]: {
        data: [{ id: 't2', cTime: now - 1 }],
      },
    },
    returns: [{ id: 't1' }, { id: 't2' }],
  },
  'nobody knows what a contract has cost that is no longer listed': {
    // The unlisted contract keeps its raw id, and its cost stays undefined because its contract
    // size is unknown. The listed one costs 5 * 10 = 50.
    call: (exchange) => exchange.fetchMyTrades(undefined, undefined, undefined, { type: 'swap' }),
    dialogue: {
      'GET /v3/trade/order/trades': {
        data: [
          { symbol: 'XYZ_USDT_PERP', trdId: '1', px: '5', qty: '10', cTime: 1 },
          { symbol: 'BTC_USDT_PERP', trdId: '2', px: '5', qty: '10', cTime: 2 },
        ],
      },
    },
    returns: [
      { symbol: 'XYZ_USDT_PERP', amount: 10, cost: undefined },
      { symbol: 'BTC/USDT:USDT', cost: 50 },
    ],
  },
  'payments come in one answer, however many they are': {
    // A hundred rows could pass for a full page, and 900 days for several ranges. Reading on would
    // ask for more than there is, or count deposits twice.
    call: async (exchange) =>
      (await exchange.fetchDeposits('USDT', now - 900 * day, undefined, { paginate: true })).length,
    dialogue: {
      'GET /wallets/activity?*': {
        deposits: Array.from({ length: 100 }, (_, index) => ({
          depositNumber: index,
          currency: 'USDT',
          amount: '1',
          timestamp: Math.floor(now / 1000) - index,
        })),
      },
    },
    returns: 100,
  },
  'a page of open contract orders is always a full one': {
    // The limit of 1 is applied after reading 100, and without a start time the newest order is
    // the one kept.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USDT:USDT', undefined, 1),
    dialogue: {
      'GET /v3/trade/order/opens?symbol=BTC_USDT_PERP&limit=100': {
        data: [
          { ordId: '1', cTime: 1 },
          { ordId: '2', cTime: 2 },
        ],
      },
    },
    returns: [{ id: '2' }],
  },
  'spot books are flat lists, and candles have their time in one of two places': {
    // The flat list alternates price and size, so 3, 30, 2, 20 makes two asks, sorted by price.
    // Candles list low, high, open, close and have to be rearranged. Their start time is at index
    // 12 for spot and at index 7 for contracts.
    call: (exchange) =>
      Promise.all([
        exchange.fetchOrderBook('BTC/USDT'),
        exchange.fetchOHLCV('BTC/USDT'),
        exchange.fetchOHLCV('BTC/USDT:USDT', '1h', 5, 10, { until: 99 }),
      ]),
    dialogue: {
      'GET /markets/BTC_USDT/orderBook': { asks: ['3', '30', '2', '20'], bids: [] },
      'GET /markets/BTC_USDT/candles?interval=MINUTE_1': [
        [1, 4, 2, 3, 0, 9, 0, 0, 0, 0, 0, 'MINUTE_1', 60, 119],
      ],
      'GET /v3/market/candles?symbol=BTC_USDT_PERP&interval=HOUR_1&sTime=5&limit=10&eTime=99': {
        data: [['1', '4', '2', '3', '0', '9', '0', '70', '80']],
      },
    },
    returns: [
      {
        asks: [
          [2, 20],
          [3, 30],
        ],
      },
      [[60, 2, 4, 1, 3, 9]],
      [[70, 2, 4, 1, 3, 9]],
    ],
  },
  'a child chain adds a network to its parent and does not replace it': {
    // The parent names USDTTRON as a child, so that entry's fee of 1 belongs to USDT under TRC20,
    // while the parent's own 5 remains the general fee.
    call: (exchange) => exchange.fetchDepositWithdrawFees(['USDT']),
    dialogue: {
      'GET /currencies?includeMultiChainCurrencies=true': [
        { USDT: { blockchain: 'ETH', withdrawalFee: '5', childChains: ['USDTTRON'] } },
        { USDTTRON: { blockchain: 'TRX', withdrawalFee: '1' } },
      ],
    },
    returns: {
      USDT: {
        withdraw: { fee: 5 },
        networks: { ERC20: { withdraw: { fee: 5 } }, TRC20: { withdraw: { fee: 1 } } },
      },
    },
  },
  'the amount of a past withdrawal is what arrived': {
    // A fee is taken off the amount, 10 - 1 = 9; without one, 10 stays. USDTTRON counts as USDT.
    // The start of 1500 ms is cut to second 1, and both lists are merged in order of time.
    call: (exchange) => exchange.fetchDepositsWithdrawals('USDT', 1500),
    dialogue: {
      'GET /wallets/activity?start=1&end=1735787045': {
        deposits: [{ depositNumber: 1, currency: 'USDT', amount: '10', timestamp: 3, status: 'COMPLETED' }],
        withdrawals: [
          { withdrawalNumber: 2, currency: 'USDTTRON', amount: '10', fee: '1', timestamp: 2 },
          { withdrawalNumber: 3, currency: 'USDT', amount: '10', timestamp: 4 },
        ],
      },
    },
    returns: [
      { id: '2', type: 'withdrawal', amount: 9, fee: { cost: 1 }, timestamp: 2000 },
      { type: 'deposit', amount: 10, status: 'ok' },
      { id: '3', type: 'withdrawal', amount: 10 },
    ],
  },
  'the collateral of a position is its margin, and one for both sides names its own': {
    // The notional is margin times leverage, 27 * 10 = 270. Under posSide BOTH the direction has
    // to be read from side, so SELL gives short.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /v3/trade/position/opens': {
        data: [
          { symbol: 'BTC_USDT_PERP', posSide: 'LONG', qty: '3', openAvgPx: '90000', im: '27', lever: '10' },
          { symbol: 'BTC_USDT_PERP', posSide: 'BOTH', side: 'SELL' },
        ],
      },
    },
    returns: [{ side: 'long', collateral: 27, notional: 270 }, { side: 'short' }],
  },
  'a margin is money, and is not cut to lots': {
    // The lot of 1 would cut 5.25 to 5, so the amount must bypass the rounding used for order
    // sizes.
    call: (exchange) => exchange.reduceMargin('BTC/USDT:USDT', 5.25),
    dialogue: { 'POST /v3/trade/position/margin': { code: 200, data: { amt: '5.25', type: 'REDUCE' } } },
    body: { symbol: 'BTC_USDT_PERP', amt: '5.25', type: 'REDUCE', posMode: 'BOTH' },
    returns: { type: 'reduce', amount: 5.25, status: 'ok' },
  },
  'a refusal raises the class of its code': {
    // The status 400 alone does not tell the reason; the code in the body does, and the message
    // quotes that body.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100),
    dialogue: { 'POST /orders': reply({ status: 400, body: { code: 21709 } }) },
    throws: new InsufficientFunds('poloniex {"code":21709}'),
  },
});
