/*
 * Runs the weex adapter through scripted requests and answers, for spot under /api/v3 and for
 * swaps under /capi/v3. BTCUSDT is the id of a spot market and of a swap, so many cases turn on
 * which of them a request or an answer belongs to. The helper signed rebuilds the headers of a
 * request from its text and time, and inTurn gives successive answers to one address. The first
 * table loads its markets from the dialogue, the second has them given.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import {
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { weex } from '../../../marlix/exchanges/weex/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * The password is sent along as access-passphrase, while the secret is used for the signature
 * alone.
 */
const credentials = { apiKey: 'key', secret: 'secret', password: 'phrase' };
const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * ETHUSDT is listed for spot only, which lets a case below meet a swap that the markets do not
 * know.
 */
const markets = [
  ...[spot, swap].map((symbol) => ({ id: 'BTCUSDT', symbol })),
  { id: 'ETHUSDT', symbol: 'ETH/USDT' },
];

/**
 * The text is the method, path, query and body without separators, and the time goes in front of
 * it. The same time must stand in the header and in the signed text.
 */
const signed = (text: string, time = now) => ({
  'access-key': 'key',
  'access-passphrase': 'phrase',
  'access-timestamp': String(time),
  'access-sign': createHmac('sha256', 'secret')
    .update(time + text)
    .digest('base64'),
});

const pair = { symbol: 'BTCUSDT', baseAsset: 'BTC', quoteAsset: 'USDT' };
/**
 * The cases give no order id of their own, so the adapter makes one. Its prefix and length are
 * fixed, 35 characters in all, and the rest is matched by its form.
 */
const generatedId = expect.stringMatching(/^s-JDHK660282-\w{22}$/);
const positions = 'GET /capi/v3/account/position/singlePosition?symbol=BTCUSDT';
/**
 * Selling on the long side closes a position, even though this answer says reduceOnly: false. The
 * case of the edit relies on that contradiction.
 */
const closing = {
  orderId: 'o1',
  side: 'SELL',
  positionSide: 'LONG',
  reduceOnly: false,
  timeInForce: 'POST_ONLY',
  status: 'NEW',
};
const long = { symbol: 'BTCUSDT', side: 'LONG', size: '1' };

testAdapter(weex, credentials, undefined, {
  'a spot market and a swap share their id, and a quote belongs to the kind that was asked for': {
    // The quotes are awaited first, which loads the markets that the spread then reads. The steps
    // of the spot market are taken as they are, but those of the swap follow from counts of
    // decimals: 3 gives 0.001 and 1 gives 0.1. The contractVal of 0.00001 is not the contract
    // size, which stays 1.
    call: async (exchange) => ({ quotes: await exchange.fetchBidsAsks([swap]), ...exchange.markets }),
    dialogue: {
      'GET /api/v3/coins': [],
      'GET /api/v3/exchangeInfo': {
        symbols: [{ ...pair, stepSize: '0.0001', tickSize: '0.01', enableTrade: true }],
      },
      'GET /capi/v3/market/exchangeInfo': {
        symbols: [
          { ...pair, marginAsset: 'USDT', quantityPrecision: 3, pricePrecision: 1, contractVal: 0.00001 },
        ],
      },
      'GET /capi/v3/market/ticker/bookTicker': { symbol: 'BTCUSDT', bidPrice: '99' },
    },
    returns: {
      quotes: { [swap]: { bid: 99 } },
      [spot]: { active: true, taker: 0.001, precision: { amount: 0.0001, price: 0.01 } },
      [swap]: {
        linear: true,
        contractSize: 1,
        taker: 0.0008,
        feeSide: 'quote',
        precision: { amount: 0.001, price: 0.1 },
      },
    },
  },
});

testAdapter(weex, credentials, markets, {
  "a request is signed with the exchange's time": {
    // The difference of 1500 ms is subtracted from our clock. The slash at the end of the path
    // belongs to the signed text, which has to match the address exactly.
    call: (exchange) => exchange.fetchBalance(),
    settings: { options: { timeDifference: 1500 } },
    dialogue: { 'GET /api/v3/account/': { balances: [{ asset: 'BTC', free: '1', locked: '2' }] } },
    headers: signed('GET/api/v3/account/', now - 1500),
    returns: { BTC: { free: 1, used: 2, total: 3 } },
  },
  'a stop loss is a conditional order on the other side of the position': {
    // A sell that stops a loss belongs to a long position, hence LONG. The stop of 90 becomes
    // triggerPrice, and the generated id goes under clientAlgoId here and not under
    // newClientOrderId.
    call: (exchange) =>
      exchange.createStopLossOrder(swap, 'market', 'sell', 2, undefined, 90, { triggerPriceType: 'mark' }),
    dialogue: { 'POST /capi/v3/algoOrder': { orderId: 'a1' } },
    body: {
      symbol: 'BTCUSDT',
      side: 'SELL',
      quantity: '2',
      type: 'STOP_MARKET',
      positionSide: 'LONG',
      triggerPrice: '90',
      SlWorkingType: 'MARK_PRICE',
      clientAlgoId: generatedId,
    },
    returns: { id: 'a1', symbol: swap },
  },
  'a limit order may have its price among the parameters': {
    // The price argument is undefined, so the parameter fills it; GTC is added because the caller
    // names no time in force.
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 2, undefined, { price: '100' }),
    dialogue: { 'POST /api/v3/order': { orderId: 'o1' } },
    body: {
      symbol: 'BTCUSDT',
      side: 'BUY',
      type: 'LIMIT',
      quantity: '2',
      price: '100',
      timeInForce: 'GTC',
      newClientOrderId: generatedId,
    },
  },
  'attached exits keep their kind of price': {
    // A sell without further terms opens a short, so its profit is taken below the price, at 80,
    // and its loss stopped above, at 110. A kind of price is given for the stop alone, and none is
    // made up for the take-profit.
    call: (exchange) =>
      exchange.createOrderWithTakeProfitAndStopLoss(swap, 'limit', 'sell', 2, 100, 80, 110, {
        stopLossPriceType: 'last',
      }),
    dialogue: { 'POST /capi/v3/order': { orderId: 'o1' } },
    body: {
      symbol: 'BTCUSDT',
      side: 'SELL',
      quantity: '2',
      type: 'LIMIT',
      price: '100',
      positionSide: 'SHORT',
      timeInForce: 'GTC',
      newClientOrderId: generatedId,
      slTriggerPrice: '110',
      SlWorkingType: 'CONTRACT_PRICE',
      tpTriggerPrice: '80',
    },
  },
  'and do not lose a limit price': {
    // An attached exit is sent with its trigger price alone, so the limit of 89 has no field to go
    // into. Dropping it would change the order, hence the refusal.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 2, 100, { stopLoss: { triggerPrice: 90, price: 89 } }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a post-only order goes out under the name of the exchange alone': {
    // The common name PO is refused before anything is sent, so a caller never gets an ordinary
    // limit order in place of a post-only one.
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 2, 100, { timeInForce: 'PO' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'but stays post-only, and on its side of the position, when it is changed': {
    // An edit is a cancel followed by a new order. The old one is read for its terms and read
    // again as CANCELED, which is why its address answers in turn. The call gives neither side of
    // position nor time in force, so LONG and POST_ONLY come from the old order. The new one is
    // sent with reduceOnly: true, because selling a long closes it.
    call: (exchange) => exchange.editOrder('o1', swap, 'limit', 'sell', 2, 100),
    dialogue: {
      'GET /capi/v3/order?orderId=o1': inTurn(closing, { ...closing, status: 'CANCELED' }),
      'DELETE /capi/v3/order?orderId=o1': { orderId: 'o1' },
      'POST /capi/v3/order': { orderId: 'o2' },
    },
    body: {
      symbol: 'BTCUSDT',
      side: 'SELL',
      quantity: '2',
      type: 'LIMIT',
      price: '100',
      positionSide: 'LONG',
      reduceOnly: true,
      timeInForce: 'POST_ONLY',
      newClientOrderId: generatedId,
    },
  },
  'several stops are not cancelled as plain orders': {
    // The list endpoint takes plain orders, so the ids of conditional ones must not be sent there.
    // With trigger: false the call goes through, as a later case shows.
    call: (exchange) => exchange.cancelOrders(['1'], swap, { trigger: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'and one that waits is not looked for among them, and told as gone': {
    // A search among the plain orders would end in "not found", and a caller could take the stop
    // for gone while it still waits.
    call: (exchange) => exchange.fetchOrder('1', swap, { trigger: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'candles of swaps since a time come from the history, and a later end asks for no others': {
    // The end is 60,000 + 2 × 60,000 - 1 = 179,999, just before a third candle, and the later
    // "until" does not move it. The answer still has a third candle at 180,000, which must be cut
    // off.
    call: (exchange) => exchange.fetchOHLCV(swap, '1m', 60_000, 2, { until: 6_000_000 }),
    dialogue: {
      'GET /capi/v3/market/historyKlines?symbol=BTCUSDT&interval=1m&startTime=60000&endTime=179999': [
        1, 2, 3,
      ].map((minute) => [minute * 60_000, '1', '1', '1', '1', '5']),
    },
    returns: [
      [60_000, 1, 1, 1, 1, 5],
      [120_000, 1, 1, 1, 1, 5],
    ],
  },
  'near the present they end now': {
    // Without a limit the end would lie in the future, so it is held at the present.
    call: (exchange) => exchange.fetchOHLCV(swap, '1m', now - 60_000),
    dialogue: {
      [`GET /capi/v3/market/historyKlines?symbol=BTCUSDT&interval=1m&startTime=${now - 60_000}&endTime=${now}`]:
        [],
    },
    returns: [],
  },
  'closed orders are picked out of a whole page': {
    // The limit of 1 is not sent, since the newest order may be an open one, as here. Two of the
    // three are filled, with times 0 and 1, and the newer of them is kept.
    call: (exchange) => exchange.fetchClosedOrders(spot, undefined, 1),
    dialogue: {
      'GET /api/v3/allOrders?symbol=BTCUSDT&limit=1000': ['FILLED', 'FILLED', 'NEW'].map((status, time) => ({
        orderId: String(time),
        symbol: 'BTCUSDT',
        status,
        time,
      })),
    },
    returns: [{ id: '1' }],
  },
  'the change of a day follows from its prices': {
    // 199 / 200 - 1 = -0.005, which is -0.5 percent. The exchange's field holds the fraction
    // despite its name, so taking it as percent would be wrong by a factor of 100.
    call: (exchange) => exchange.fetchTicker(spot),
    dialogue: {
      'GET /api/v3/market/ticker/24hr?symbol=BTCUSDT': [
        { symbol: 'BTCUSDT', priceChangePercent: '-0.005', openPrice: '200', lastPrice: '199' },
      ],
    },
    returns: { percentage: -0.5 },
  },
  'the cancel of several orders has a signed body, and tells which was refused': {
    // This DELETE has its ids in the body, so the body follows the path in the signed text. One
    // refused order does not fail the call; it comes back as rejected beside the cancelled one.
    call: (exchange) => exchange.cancelOrders(['1', '2'], swap, { trigger: false }),
    dialogue: {
      'DELETE /capi/v3/batchOrders': {
        orderList: [
          { orderId: '1', success: true, errorMessage: '' },
          { orderId: '2', success: false, errorMessage: 'FAILED_ORDER_NOT_FOUND' },
        ],
      },
    },
    headers: signed('DELETE/capi/v3/batchOrders{"orderIdList":["1","2"]}'),
    returns: [
      { id: '1', status: 'canceled' },
      { id: '2', status: 'rejected' },
    ],
  },
  'that of one order is signed with its query, and raises when it is refused': {
    // The id stands in the query and there is no body. The answer repeats the id even though
    // nothing was cancelled, so errorMsg has to be looked at first.
    call: (exchange) => exchange.cancelOrder('2', swap, { trigger: true }),
    dialogue: { 'DELETE /capi/v3/algoOrder?orderId=2': { orderId: '2', errorMsg: 'FAILED_ORDER_NOT_FOUND' } },
    headers: signed('DELETE/capi/v3/algoOrder?orderId=2'),
    throws: new OrderNotFound(),
  },
  'the market type reaches every page, and a partly filled order is not closed': {
    // Pages go back in time: the oldest order of the first has the time 5, so the next one ends at
    // 4, and an empty page ends the search. Losing the type on the way would send the second
    // request to the spot endpoint.
    call: (exchange) =>
      exchange.fetchClosedOrders(undefined, undefined, undefined, { type: 'swap', paginate: true }),
    dialogue: {
      'GET /capi/v3/order/history?limit=1000': [
        { orderId: '1', symbol: 'BTCUSDT', status: 'FULL_FILL', time: 5 },
        { orderId: '2', symbol: 'BTCUSDT', status: 'PARTIAL_FILL', time: 6 },
      ],
      'GET /capi/v3/order/history?limit=1000&endTime=4': [],
    },
    returns: [{ id: '1', symbol: swap }],
  },
  'a position of a contract that is newer than the markets is not that of its pair': {
    // ETHUSDT is known as a spot market only. The answer comes from the endpoint for contracts, so
    // the symbol must be that of a swap.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: { 'GET /capi/v3/account/position/allPosition': [long, { ...long, symbol: 'ETHUSDT' }] },
    returns: [{ symbol: swap }, { symbol: 'ETH/USDT:USDT' }],
  },
  'a position is closed by its side while it is the only one': {
    // The request names just the symbol, so the positions are read first to make sure that nothing
    // else would be closed. A sell closes the long, and the short of size 0 does not count as a
    // position.
    call: (exchange) => exchange.closePosition(swap, 'sell'),
    dialogue: {
      [positions]: [long, { ...long, side: 'SHORT', size: '0' }],
      'POST /capi/v3/closePositions': [{ successOrderId: 'o1', errorMsg: '' }],
    },
    body: { symbol: 'BTCUSDT' },
    returns: { id: 'o1' },
  },
  'but not when the other would go with it': {
    // Both sides are open, and the request has no field to choose one; nothing may be sent.
    call: (exchange) => exchange.closePosition(swap, 'sell'),
    dialogue: { [positions]: [long, { ...long, side: 'SHORT' }] },
    throws: new NotSupported(),
  },
  'an empty list says that there was none, an empty answer nothing': {
    // The calls run one after the other and so meet the four answers in order. An empty list means
    // that nothing was open: undefined for one position, [] for all. An answer that is no list
    // proves nothing and raises BadResponse. Without a side the positions are not read first.
    call: async (exchange) => [
      await exchange.closePosition(swap),
      await exchange.closePosition(swap).catch((error) => error.constructor.name),
      await exchange.closeAllPositions(),
      await exchange.closeAllPositions().catch((error) => error.constructor.name),
    ],
    dialogue: { 'POST /capi/v3/closePositions': inTurn([], '', [], {}) },
    returns: [undefined, 'BadResponse', [], 'BadResponse'],
  },
  'one position that stays open fails the call': {
    // One of the two was closed, but a result with that one alone would hide that the other is
    // still open.
    call: (exchange) => exchange.closeAllPositions(),
    dialogue: {
      'POST /capi/v3/closePositions': [{ successOrderId: 'o1', success: true }, { success: false }],
    },
    throws: new InvalidOrder(),
  },
  'the ledger of contracts comes for one currency, that of spot for all': {
    // For swaps the currency and the limit of 1 go to the exchange. For spot the currency is
    // picked out afterwards, so 100 are asked for: a request for one entry could bring just the
    // BTC one. A negative income is money going out.
    call: async (exchange) => [
      await exchange.fetchLedger('USDT', undefined, 1, { type: 'swap' }),
      await exchange.fetchLedger('USDT', undefined, 1),
    ],
    dialogue: {
      'POST /capi/v3/account/income': reply({
        body: { items: [{ billId: 1, asset: 'USDT', income: '-2' }] },
        expects: { body: { asset: 'USDT', limit: 1 } },
      }),
      'POST /api/v3/account/bills': reply({
        body: [
          { billId: 2, coinName: 'BTC' },
          { billId: 3, coinName: 'USDT' },
        ],
        expects: { body: { limit: 100 } },
      }),
    },
    returns: [[{ id: '1', direction: 'out' }], [{ id: '3' }]],
  },
  'a page of the ledger that the caller turns to comes whole': {
    // Two entries come back despite the limit of 1. Cutting the page would lose the second, which
    // the next page would not bring again.
    call: (exchange) => exchange.fetchLedger(undefined, undefined, 1, { type: 'funding', pageIndex: 2 }),
    dialogue: { 'POST /api/v3/account/fundingBills': { items: [{ billId: 2 }, { billId: 3 }] } },
    returns: [{ id: '2' }, { id: '3' }],
  },
  'the message "success" is no error': {
    // The exchange puts a code and a message into good answers as well, so their presence alone
    // must not raise. Type 2 stands for a reduction, and amount and currency are known from the
    // call, as the answer has neither.
    call: (exchange) => exchange.reduceMargin(swap, 5, { positionId: '7' }),
    dialogue: { 'POST /capi/v3/account/positionMargin': { code: '200', msg: 'success' } },
    body: { isolatedPositionId: '7', amount: '5', type: 2 },
    returns: { status: 'ok', type: 'reduce', amount: 5, code: 'USDT' },
  },
  'any other is, and its text counts before its code': {
    // The code is too general to tell the cause, while the text names the lack of funds.
    call: (exchange) => exchange.createMarketSellOrder(spot, 1),
    dialogue: { 'POST /api/v3/order': { code: -1000, msg: 'available amount not enough' } },
    throws: new InsufficientFunds(),
  },
  'an order whose answer tells of a time-out may have been placed': {
    // Elsewhere success: false is a refusal and gives InvalidOrder. Here it leaves open whether
    // the order exists, so a caller must look before sending it again.
    call: (exchange) => exchange.createMarketSellOrder(spot, 1),
    dialogue: { 'POST /api/v3/order': { success: false, errorMessage: 'Request timed out' } },
    throws: new ExchangeNotAvailable(),
  },
});
