/*
 * Runs the bitmex adapter through scripted dialogues: a case makes one or more calls, its dialogue
 * maps expected requests to canned answers, and the remaining fields state the expected headers,
 * body, result or error. The fixtures at the top are shared, so a changed scale, lot size or
 * multiplier shifts the expected numbers of many cases. All cases but the three that call
 * privatePostOrder directly spread or pass the loading dialogue, because amounts can't be
 * converted before assets and instruments are known. Query strings are part of the dialogue keys,
 * so they pin down how symbols, times and page sizes are sent.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitmex } from '../../../marlix/exchanges/bitmex/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * Seconds, not milliseconds, and five ahead of the harness clock; the signature below covers this
 * same number, so header and digest must agree.
 */
const expires = Math.floor(now / 1000) + 5;
/**
 * The digest runs over verb, path with query, expiry and raw body, joined without separators. The
 * body must therefore be the exact JSON text sent, key order included; requests without a body
 * sign an empty string.
 */
const signed = (request: string, body = '') => ({
  'api-key': 'key',
  'api-expires': String(expires),
  'api-signature': createHmac('sha256', 'secret')
    .update(request + expires + body)
    .digest('hex'),
});

/**
 * The scale is the number of decimals between the unit the exchange counts in and the coin: 8
 * makes 150000000 XBt equal 1.5 BTC. XBT has exactly one network, which the withdrawal without a
 * network choice relies on, while USDT lists none.
 */
const assets = [
  {
    asset: 'XBT',
    currency: 'XBt',
    scale: 8,
    networks: [{ asset: 'btc', withdrawalFee: 20000, withdrawalEnabled: true }],
  },
  { asset: 'USDT', currency: 'USDt', scale: 6 },
];
const ofBitcoin = { underlying: 'XBT', state: 'Open', lotSize: 100, tickSize: 0.5, maxOrderQty: 1000 };
/**
 * The multiplier is negative and in XBt: its size, 100000000 / 10^8, gives the expected contract
 * size of 1.
 */
const inverse = {
  ...ofBitcoin,
  quoteCurrency: 'USD',
  settlCurrency: 'XBt',
  isInverse: true,
  multiplier: -100000000,
};
/**
 * One instrument for each kind of market the cases need: inverse perpetual, dated future, linear
 * perpetual, spot pair, and one whose typ fits none of these. XBTZ23 must stay absent, as a later
 * case depends on its being unknown.
 */
const instruments = [
  { ...inverse, symbol: 'XBTUSD', typ: 'FFWCSX', positionCurrency: 'USD', initMargin: 0.01 },
  { ...inverse, symbol: 'XBTH25', typ: 'FFCCSX', expiry: '2025-03-28T12:00:00.000Z' },
  {
    ...ofBitcoin,
    symbol: 'XBTUSDT',
    typ: 'FFWCSX',
    quoteCurrency: 'USDT',
    settlCurrency: 'USDt',
    underlyingToPositionMultiplier: 1000000,
  },
  { ...ofBitcoin, symbol: 'XBT_USDT', typ: 'IFXXXP', quoteCurrency: 'USDT', isInverse: false },
  { symbol: 'P_VOTE', typ: 'NEWTYP' },
];
/** Every amount depends on the units of the currencies, so each case loads them. */
const loading = { 'GET /api/v1/wallet/assets': assets, 'GET /api/v1/instrument/active': instruments };

const swap = 'BTC/USD:BTC';
const sent = { symbol: 'XBTUSD', orderQty: 100, text: 'MARLIX' };
/**
 * Checks the order body and answers with a bare id. The fields common to the orders of that case
 * come from the object above, so a case names only what differs.
 */
const placed = (body: Dict) => reply({ expects: { body: { ...sent, ...body } }, body: { orderID: 'o1' } });
const trails = { pegPriceType: 'TrailingStopPeg' };

const atHour = (hour: number) => Date.UTC(2025, 0, 1, hour);
/**
 * The exchange stamps a candle with its close, so closedAt(1) is the candle that opened at hour 0.
 */
const closedAt = (hour: number) => ({
  timestamp: new Date(atHour(hour)).toISOString(),
  open: 1,
  high: 1,
  low: 1,
  close: 1,
  volume: 1,
});
/**
 * Builds the dialogue key of one candle page. URLSearchParams escapes the colons as the request
 * does, and endTime stands before startTime because the key has to match the query text.
 */
function pageOf(start: string, end: string) {
  const range = new URLSearchParams({ endTime: `2025-01-01T${end}Z`, startTime: `2025-01-01T${start}Z` });
  return `GET /api/v1/trade/bucketed?symbol=XBTUSD&binSize=1h&partial=true&count=2&${range}`;
}

testAdapter(bitmex, credentials, undefined, {
  'contract sizes are real amounts, also when markets are asked for alone; public requests are signed': {
    // An initMargin of 0.01 gives a top leverage of 1 / 0.01 = 100, and an
    // underlyingToPositionMultiplier of 1000000 gives a contract size of 0.000001. The same
    // maxOrderQty of 1000 limits the cost of the inverse market but the amount of the linear one.
    // The spot pair has inverse undefined although the instrument says false, and the unknown typ
    // is kept without a type rather than dropped.
    call: (exchange) => exchange.fetchMarkets(),
    dialogue: loading,
    headers: signed('GET/api/v1/instrument/active'),
    returns: [
      {
        symbol: swap,
        inverse: true,
        linear: false,
        contractSize: 1,
        limits: { leverage: { max: 100 }, cost: { max: 1000 } },
      },
      { symbol: 'BTC/USD:BTC-250328', future: true },
      { symbol: 'BTC/USDT:USDT', linear: true, contractSize: 0.000001, limits: { amount: { max: 1000 } } },
      { symbol: 'BTC/USDT', spot: true, inverse: undefined },
      { symbol: 'P_VOTE', type: undefined, spot: false, contract: false },
    ],
  },
  'a balance is scaled, and a currency of unknown unit does not cost the others': {
    // Used is the margin balance less what is available: 2 - 1.5 = 0.5. NEw isn't among the
    // assets, so its total stays undefined instead of passing off raw units as coins.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...loading,
      'GET /api/v1/user/margin?currency=all': [
        { currency: 'XBt', availableMargin: 150000000, marginBalance: 200000000 },
        { currency: 'NEw', availableMargin: 5, marginBalance: 5 },
      ],
    },
    headers: signed('GET/api/v1/user/margin?currency=all'),
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 }, NEW: { total: undefined } },
  },
  'a spot order counts in smallest units both ways, and its body is signed': {
    // 0.0123456 BTC is 1234560 units, cut to the lot size of 100 as 1234500; the price 100.2 goes
    // to the tick at 100. On the way back 1234500 becomes 0.012345 and a cumQty of 500 becomes
    // 0.000005.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'buy', 0.0123456, 100.2, { timeInForce: 'IOC' }),
    dialogue: {
      ...loading,
      'POST /api/v1/order': {
        orderID: 'o1',
        orderQty: 1234500,
        cumQty: 500,
        timeInForce: 'ImmediateOrCancel',
      },
    },
    headers: signed(
      'POST/api/v1/order',
      '{"symbol":"XBT_USDT","side":"Buy","orderQty":1234500,"ordType":"Limit","text":"MARLIX","timeInForce":"ImmediateOrCancel","price":100}',
    ),
    returns: { amount: 0.012345, filled: 0.000005, timeInForce: 'IOC' },
  },
  'side and direction choose the type of a waiting order and the sign of its distance': {
    // A sell that waits for a rise is an IfTouched order, one that waits for a fall is a Stop. The
    // trailing distance is positive above the market and negative below it. In the third order the
    // caller's own execInst, LastPrice, wins over the triggerPriceType, while ReduceOnly is still
    // added. The answers are given in turn, so the order of these calls matters.
    call: async (exchange) => {
      const sell = (params: Dict) => exchange.createOrder(swap, 'market', 'sell', 100, undefined, params);
      await sell({ trailingAmount: 10, triggerDirection: 'ascending' });
      await sell({ trailingAmount: 10, triggerDirection: 'below' });
      await sell({
        triggerPrice: 90,
        triggerDirection: 'descending',
        reduceOnly: true,
        execInst: 'LastPrice',
        triggerPriceType: 'mark',
      });
      // For a buy the pairing is reversed: waiting for a fall makes it LimitIfTouched. The trigger
      // price 96.1 is sent as 96, on the tick of 0.5, and PO travels as an execInst next to the
      // chosen price.
      await exchange.createOrder(swap, 'limit', 'buy', 100, 95, {
        stopPrice: 96.1,
        triggerDirection: 'below',
        triggerPriceType: 'index',
        timeInForce: 'PO',
      });
    },
    dialogue: {
      ...loading,
      'POST /api/v1/order': inTurn(
        placed({ side: 'Sell', ordType: 'MarketIfTouched', pegOffsetValue: 10, ...trails }),
        placed({ side: 'Sell', ordType: 'Stop', pegOffsetValue: -10, ...trails }),
        placed({ side: 'Sell', ordType: 'Stop', stopPx: 90, execInst: 'ReduceOnly,LastPrice' }),
        placed({
          side: 'Buy',
          ordType: 'LimitIfTouched',
          stopPx: 96,
          price: 95,
          execInst: 'ParticipateDoNotInitiate,IndexPrice',
        }),
      ),
    },
  },
  'a trigger needs its direction': {
    // The trigger price alone can't tell a Stop from an IfTouched order, so the call fails before
    // an order is sent; the dialogue has no answer for one.
    call: (exchange) => exchange.createOrder(swap, 'market', 'buy', 100, undefined, { triggerPrice: 90 }),
    dialogue: loading,
    throws: new ArgumentsRequired(
      'bitmex createOrder() requires a triggerDirection argument, one of (above, below)',
    ),
  },
  'a trailing order would lose its trigger price': {
    // Both a trigger price and a trailing amount are given, and the call is refused rather than
    // one of them being silently dropped.
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'buy', 100, undefined, {
        stopPx: 90,
        trailingAmount: 5,
        triggerDirection: 'above',
      }),
    dialogue: loading,
    throws: new NotSupported(),
  },
  'a stop at the market would lose its limit': {
    // Stop executes at the market, so the limit of 89 would have nowhere to go.
    call: (exchange) => exchange.createOrder(swap, 'Stop', 'sell', 100, 89, { stopPx: 90 }),
    dialogue: loading,
    throws: new NotSupported(),
  },
  'an inverse order is counted in contracts and costs coins': {
    // The contract is worth 1 USD, so 100 filled at 50000 cost 100 / 50000 = 0.002 BTC. An
    // execInst of Close counts as reduce-only.
    call: (exchange) => exchange.fetchOrder('o1'),
    dialogue: {
      ...loading,
      'GET /api/v1/order?reverse=true&filter=%7B%22orderID%22%3A%22o1%22%7D': [
        {
          orderID: 'o1',
          symbol: 'XBTUSD',
          orderQty: 300,
          cumQty: 100,
          leavesQty: 200,
          avgPx: 50000,
          execInst: 'Close',
        },
      ],
    },
    returns: { amount: 300, filled: 100, remaining: 200, cost: 0.002, reduceOnly: true, postOnly: false },
  },
  'the latest fills have prices of their own, and cost and fee in the currency that settles them': {
    // The limit of 1 isn't sent as count: funding entries share this list, and with count=1 the
    // only row could be one of them. The price is lastPx, not the order's average. The cost is
    // 200000 / 10^8 = 0.002 without its sign, whereas the fee keeps its sign, and a negative one
    // marks the maker.
    call: (exchange) => exchange.fetchMyTrades(undefined, undefined, 1),
    dialogue: {
      ...loading,
      'GET /api/v1/execution/tradeHistory?reverse=true&count=500': [
        { symbol: 'XBTUSD', execType: 'Funding', lastQty: 100, lastPx: 50000 },
        {
          symbol: 'XBTUSD',
          execType: 'Trade',
          lastQty: 100,
          lastPx: 50100,
          avgPx: 50000,
          execCost: -200000,
          execComm: -50,
          settlCurrency: 'XBt',
        },
      ],
    },
    returns: [
      {
        amount: 100,
        price: 50100,
        cost: 0.002,
        takerOrMaker: 'maker',
        fee: { cost: -0.0000005, currency: 'BTC' },
      },
    ],
  },
  'so are the margins of a position': {
    // The sign of currentQty becomes the side, leaving 100 contracts. The percentage is profit
    // over initial margin: 5000 / 20000 = 25 %.
    call: (exchange) => exchange.fetchPositions([swap]),
    dialogue: {
      ...loading,
      'GET /api/v1/position': [
        { symbol: 'XBTUSD', currentQty: -100, homeNotional: -0.002, initMargin: 20000, unrealisedPnl: 5000 },
      ],
    },
    returns: [
      { side: 'short', contracts: 100, initialMargin: 0.0002, unrealizedPnl: 0.00005, percentage: 25 },
    ],
  },
  'closed orders are picked out of a whole page': {
    // The newest order is still open, so a count of 1 would have returned nothing closed. The
    // limit is applied after filtering and keeps the latest match, o2.
    call: (exchange) => exchange.fetchClosedOrders(swap, undefined, 1),
    dialogue: {
      ...loading,
      'GET /api/v1/order?symbol=XBTUSD&reverse=true&count=500': [
        { orderID: 'o3', symbol: 'XBTUSD', ordStatus: 'New', timestamp: '2025-01-01T00:00:03Z' },
        { orderID: 'o2', symbol: 'XBTUSD', ordStatus: 'Filled', timestamp: '2025-01-01T00:00:02Z' },
        { orderID: 'o1', symbol: 'XBTUSD', ordStatus: 'Filled', timestamp: '2025-01-01T00:00:01Z' },
      ],
    },
    returns: [{ id: 'o2', status: 'closed' }],
  },
  'an order of a future that has expired has no cost, for nobody knows how much a contract counts': {
    // XBTZ23 isn't among the loaded instruments, so its id serves as the symbol and the filled
    // quantity stays in contracts.
    call: (exchange) => exchange.fetchClosedOrders(),
    dialogue: {
      ...loading,
      'GET /api/v1/order?reverse=true&count=500': [
        { orderID: 'o1', symbol: 'XBTZ23', ordStatus: 'Filled', orderQty: 1000, cumQty: 1000, avgPx: 50000 },
      ],
    },
    returns: [{ id: 'o1', symbol: 'XBTZ23', filled: 1000, average: 50000, cost: undefined }],
  },
  'but a page that the caller turns to is no longer than he says': {
    // With an explicit start the limit goes out as count, since a longer page would overlap the
    // caller's next one. The answer comes newest first and is returned oldest first.
    call: (exchange) => exchange.fetchClosedOrders(swap, undefined, 2, { start: 500 }),
    dialogue: {
      ...loading,
      'GET /api/v1/order?symbol=XBTUSD&reverse=true&count=2&start=500': [
        { orderID: 'o2', symbol: 'XBTUSD', ordStatus: 'Filled', timestamp: '2025-01-01T00:00:02Z' },
        { orderID: 'o1', symbol: 'XBTUSD', ordStatus: 'Filled', timestamp: '2025-01-01T00:00:01Z' },
      ],
    },
    returns: [{ id: 'o1' }, { id: 'o2' }],
  },
  'a cancel that finds nothing is no success': {
    // An empty list comes back as a successful answer, so the failure has to be read from its
    // emptiness.
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { ...loading, 'DELETE /api/v1/order': [] },
    body: { orderID: 'o1' },
    throws: new OrderNotFound(),
  },
  'nor is one whose entry has an error': {
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { ...loading, 'DELETE /api/v1/order': [{ orderID: 'o1', error: 'Not now' }] },
    throws: new ExchangeError('bitmex cancelOrder() failed: Not now'),
  },
  'of several cancels the refused one is rejected, and one that timed out is open': {
    // An error outweighs the status beside it: o2 is rejected, not closed. A timeout doesn't tell
    // whether the cancel took effect, so o3 has no status.
    call: (exchange) => exchange.cancelOrders(['o1', 'o2', 'o3']),
    dialogue: {
      ...loading,
      'DELETE /api/v1/order': [
        { orderID: 'o1', ordStatus: 'Canceled' },
        { orderID: 'o2', ordStatus: 'Filled', error: 'Unable to cancel order due to existing state: Filled' },
        { orderID: 'o3', error: 'Request timed out' },
      ],
    },
    returns: [
      { id: 'o1', status: 'canceled' },
      { id: 'o2', status: 'rejected' },
      { id: 'o3', status: undefined },
    ],
  },
  'the countdown is in milliseconds': {
    call: (exchange) => exchange.cancelAllOrdersAfter(45_000),
    dialogue: { ...loading, 'POST /api/v1/order/cancelAllAfter': {} },
    body: { timeout: 45_000 },
  },
  'candles are asked for by their close and stamped with their opening': {
    // The candle opening at 00:00 closes at 01:00, so startTime is moved one hour on and the
    // returned time one hour back. The spot volume is scaled too: 50000000 / 10^8 = 0.5.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1h', Date.UTC(2025, 0, 1)),
    dialogue: {
      ...loading,
      'GET /api/v1/trade/bucketed?symbol=XBT_USDT&binSize=1h&partial=true&startTime=2025-01-01T01%3A00%3A00.000Z':
        [{ timestamp: '2025-01-01T01:00:00Z', open: 1, high: 4, low: 0.5, close: 2, volume: 50000000 }],
    },
    returns: [[Date.UTC(2025, 0, 1), 1, 4, 0.5, 2, 0.5]],
  },
  'no candle is lost between two pages': {
    // Two candles per page make the first window end one millisecond before the opening at 02:00,
    // which is 02:59:59.999 once shifted to closing times. The second starts at that very instant,
    // so the candle closing at 03:00 falls into it and none is missed or doubled.
    call: (exchange) =>
      exchange.fetchOHLCV(swap, '1h', atHour(0), undefined, {
        paginate: true,
        until: atHour(3),
        maxEntriesPerRequest: 2,
      }),
    dialogue: {
      ...loading,
      [pageOf('01:00:00.000', '02:59:59.999')]: [closedAt(1), closedAt(2)],
      [pageOf('02:59:59.999', '04:00:00.000')]: [closedAt(3), closedAt(4)],
    },
    returns: [0, 1, 2, 3].map((hour) => [atHour(hour), 1, 1, 1, 1, 1]),
  },
  'liquidations, which have no time, are not sorted out by it': {
    // The since of 5 ms is still sent to the exchange, but the entry without a timestamp must
    // survive any filtering by time.
    call: (exchange) => exchange.fetchLiquidations(swap, 5),
    dialogue: {
      ...loading,
      'GET /api/v1/liquidation?symbol=XBTUSD&startTime=1970-01-01T00%3A00%3A00.005Z': [
        { symbol: 'XBTUSD', side: 'Buy', price: 9 },
      ],
    },
    returns: [{ symbol: swap, side: 'buy', price: 9 }],
  },
  'the funding history of a series names the currency by its id': {
    // Only the part before the colon is translated, BTC to XBt; the series name passes unchanged.
    call: (exchange) => exchange.fetchFundingRateHistory('BTC:perpetual'),
    dialogue: {
      ...loading,
      'GET /api/v1/funding?symbol=XBt%3Aperpetual&reverse=true': [{ symbol: 'XBTUSD', fundingRate: 0.0001 }],
    },
    returns: [{ symbol: swap, fundingRate: 0.0001 }],
  },
  'a ledger entry, of whichever currency, tells the balance before it': {
    // The balance before is the one after with the movement undone: 0.009 + 0.001 = 0.01. The
    // amount loses its sign to the direction, and an entry without a time gets 0.
    call: (exchange) => exchange.fetchLedger(),
    dialogue: {
      ...loading,
      'GET /api/v1/user/walletHistory?currency=all': [
        { currency: 'XBt', amount: -100000, walletBalance: 900000 },
      ],
    },
    returns: [{ direction: 'out', amount: 0.001, after: 0.009, before: 0.01, timestamp: 0 }],
  },
  'a withdrawal is cut to whole units and carries the one-time code': {
    // 0.010000009 BTC is 1000000.9 units and is cut to 1000000, so no more than the requested
    // amount leaves. The body is matched by a pattern because the code derived from the twofa
    // setting isn't spelled out here, only its six digits.
    call: (exchange) => exchange.withdraw('BTC', 0.010000009, 'bc1qabc', undefined, { network: 'BTC' }),
    settings: { twofa: 'JBSWY3DPEHPK3PXP' },
    dialogue: {
      ...loading,
      'POST /api/v1/user/requestWithdrawal': {
        transactID: 'w1',
        transactType: 'Withdrawal',
        amount: -1000000,
        tx: 'hash',
      },
    },
    body: /^\{"currency":"XBt","amount":1000000,"address":"bc1qabc","network":"btc","otpToken":"\d{6}"\}$/,
    returns: { id: 'w1', type: 'withdrawal', amount: 0.01, txid: 'hash' },
  },
  'the only network of a coin needs no choice': {
    // XBT lists just the network btc, so it is filled in without a network parameter; without a
    // twofa setting the body has no otpToken.
    call: (exchange) => exchange.withdraw('BTC', 0.01, 'bc1qabc'),
    dialogue: { ...loading, 'POST /api/v1/user/requestWithdrawal': { transactID: 'w1' } },
    body: { currency: 'XBt', amount: 1000000, address: 'bc1qabc', network: 'btc' },
  },
  'a page of funding alone is not the end of the trades': {
    // The first page yields no trades after filtering, yet paging goes on from the oldest raw
    // entry: 12:00:00.000 less one millisecond becomes the next endTime. Judging by the filtered
    // list would stop here and lose t1.
    call: (exchange) =>
      exchange.fetchMyTrades(undefined, undefined, undefined, { paginate: true, paginationCalls: 2 }),
    dialogue: {
      ...loading,
      'GET /api/v1/execution/tradeHistory?reverse=true&count=500': [
        { symbol: 'XBTUSD', execType: 'Funding', timestamp: '2025-01-01T12:00:00.000Z' },
      ],
      'GET /api/v1/execution/tradeHistory?reverse=true&count=500&endTime=2025-01-01T11%3A59%3A59.999Z': [
        { symbol: 'XBTUSD', execType: 'Trade', trdMatchID: 't1', timestamp: '2024-12-01T00:00:00.000Z' },
      ],
    },
    returns: [{ id: 't1', symbol: swap }],
  },
  'a deposit address has its memo': {
    // TRC20 is sent as tron and comes back as TRC20, although the USDT asset lists no networks;
    // the memo is returned as tag.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: {
      ...loading,
      'GET /api/v1/user/depositAddressInformation?currency=USDt&network=tron': {
        address: 'Tabc',
        memo: '42',
      },
    },
    returns: { currency: 'USDT', network: 'TRC20', address: 'Tabc', tag: '42' },
  },
  'a page is no deposit address': {
    // The answer arrives as text with no error status, so its shape has to be checked before an
    // address is read from it.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: { ...loading, 'GET /api/v1/user/depositAddressInformation*': '<p>Maintenance</p>' },
    throws: new BadResponse(),
  },
  'an error is known by its text': {
    // Status 400 alone would give BadRequest, as the last case shows, so the message must be
    // looked at first.
    call: (exchange) => exchange.privatePostOrder(),
    dialogue: {
      'POST /api/v1/order': reply({
        status: 400,
        body: { error: { message: 'Account has insufficient Available Balance, 5 XBt required' } },
      }),
    },
    throws: new InsufficientFunds(),
  },
  'an overloaded exchange has refused nothing, whatever the status': {
    // A caller may treat BadRequest as final, but this message asks for another try, so it
    // outranks the 400.
    call: (exchange) => exchange.privatePostOrder(),
    dialogue: {
      'POST /api/v1/order': reply({
        status: 400,
        body: { error: { message: 'The system is currently overloaded. Please try again later.' } },
      }),
    },
    throws: new ExchangeNotAvailable(),
  },
  'else by its status; the format goes into the query and leaves no body': {
    // No known text matches Odd, which leaves the status to decide. The _format parameter moves
    // into the path that is signed, and the signature then covers an empty body.
    call: (exchange) => exchange.privatePostOrder({ _format: 'csv' }),
    dialogue: {
      'POST /api/v1/order?_format=csv': reply({ status: 400, body: { error: { message: 'Odd' } } }),
    },
    body: '',
    headers: signed('POST/api/v1/order?_format=csv'),
    throws: new BadRequest('bitmex {"error":{"message":"Odd"}}'),
  },
});
