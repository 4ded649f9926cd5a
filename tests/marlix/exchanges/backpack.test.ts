/*
 * Checks how the backpack adapter turns calls into signed requests and answers into unified
 * records. An entry makes a call, its dialogue pairs a method and path with a canned answer, and
 * the headers, body, result or error beside them are what is expected. The first table loads
 * markets and currencies from such answers, the second starts from a ready list. Expected
 * signatures are computed here with node:crypto, apart from the adapter's own signing.
 */
import { createPrivateKey, sign } from 'node:crypto';
import {
  ArgumentsRequired,
  BadRequest,
  NotSupported,
  OrderNotFound,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { backpack } from '../../../marlix/exchanges/backpack/index.ts';
import { now, testAdapter } from '../harness.ts';

/**
 * An Ed25519 seed is 32 bytes. The expected signatures use these alone, so the adapter must take
 * just the first half of the decoded 64-byte secret.
 */
const seed = Buffer.alloc(32, 7);
// A secret may hold the public key behind the seed.
const credentials = { apiKey: 'key', secret: Buffer.concat([seed, Buffer.alloc(32, 9)]).toString('base64') };
const markets = [
  { id: 'SOL_USDC', symbol: 'SOL/USDC' },
  { id: 'SOL_USDC_PERP', symbol: 'SOL/USDC:USDC' },
];

/**
 * Node does not take a bare seed as DER, so these 16 bytes go before its 32.
 */
const pkcs8Head = Buffer.from('302e020100300506032b657004220420', 'hex');
const key = createPrivateKey({ key: Buffer.concat([pkcs8Head, seed]), format: 'der', type: 'pkcs8' });
/**
 * Ed25519 does its own hashing, hence null for the algorithm, and it gives the same signature for
 * the same input, so strings can be compared. Time and window follow behind the sorted fields.
 */
const signatureOf = (text: string, window = 5000) =>
  sign(null, Buffer.from(`${text}&timestamp=${now}&window=${window}`), key).toString('base64');
const second = Math.floor(now / 1000);
const pair = { baseSymbol: 'SOL', quoteSymbol: 'USDC', orderBookState: 'Open' };

testAdapter(backpack, credentials, undefined, {
  'currencies with their chains; a market of an unknown kind gives way to the spot market': {
    // The array is filled from left to right, so currencies is read after loading has ended. The
    // RFQ entry shares base and quote with the spot one and comes later, yet SOL/USDC must keep
    // the id SOL_USDC. A maximum withdrawal of '0' is read as no maximum.
    call: async (exchange) => [Object.values(await exchange.loadMarkets()), exchange.currencies],
    dialogue: {
      'GET /api/v1/assets': [
        {
          symbol: 'USDC',
          tokens: [
            { blockchain: 'Ethereum', withdrawEnabled: true, withdrawalFee: '2', maximumWithdrawal: '0' },
          ],
        },
        { symbol: 'SOL', tokens: [] },
      ],
      'GET /api/v1/markets': [
        {
          ...pair,
          symbol: 'SOL_USDC',
          marketType: 'SPOT',
          filters: { price: { tickSize: '0.01' }, quantity: { stepSize: '0.1' } },
        },
        { ...pair, symbol: 'SOL_USDC_PERP', marketType: 'PERP' },
        { ...pair, symbol: 'SOL_USDC_RFQ', marketType: 'RFQ' },
      ],
    },
    returns: [
      [
        { symbol: 'SOL/USDC', id: 'SOL_USDC', margin: true, precision: { amount: 0.1, price: 0.01 } },
        { symbol: 'SOL/USDC:USDC', linear: true, contractSize: 1 },
      ],
      {
        USDC: {
          withdraw: true,
          fee: 2,
          networks: { ERC20: { id: 'Ethereum', limits: { withdraw: { max: undefined } } } },
        },
        SOL: { active: false, deposit: false },
      },
    ],
  },
});

testAdapter(backpack, credentials, markets, {
  'a request without fields signs its instruction and the time; what is staked is not free': {
    // Locked and staked add up to what is used: 0.2 + 0.1 = 0.3, and with 1 free the total is 1.3.
    // The changed window must reach both the header and the signed text.
    call: (exchange) => exchange.fetchBalance(),
    settings: { options: { recvWindow: 10000 } },
    dialogue: { 'GET /api/v1/capital': { SOL: { available: '1', locked: '0.2', staked: '0.1' } } },
    headers: {
      'x-api-key': 'key',
      'x-window': '10000',
      'x-signature': signatureOf('instruction=balanceQuery', 10000),
    },
    returns: { SOL: { free: 1, used: 0.3, total: 1.3 } },
  },
  'fields are signed in the order of their names': {
    // JavaScript takes a date and time without an offset for local time, so the adapter has to
    // read it as UTC to give the same result in any time zone; the .5 is 500 ms.
    call: (exchange) => exchange.fetchMyTrades('SOL/USDC', 1, 5, { until: 9 }),
    dialogue: {
      'GET /wapi/v1/history/fills?fillType=User&from=1&limit=5&sortDirection=Asc&symbol=SOL_USDC&to=9': [
        {
          tradeId: 3,
          side: 'Ask',
          isMaker: true,
          fee: '0.1',
          feeSymbol: 'USDC',
          timestamp: '2025-01-01T00:00:00.5',
        },
      ],
    },
    headers: {
      'x-signature': signatureOf(
        'instruction=fillHistoryQueryAll&fillType=User&from=1&limit=5&sortDirection=Asc&symbol=SOL_USDC&to=9',
      ),
    },
    returns: [
      {
        id: '3',
        side: 'sell',
        takerOrMaker: 'maker',
        timestamp: Date.UTC(2025, 0, 1) + 500,
        fee: { cost: 0.1, currency: 'USDC' },
      },
    ],
  },
  'a batch signs each order behind the instruction, and keeps a refused entry in its place': {
    // Instruction and sorted fields are repeated per order, while time and window follow once at
    // the end. The refused entry holds its index, so that a caller can match answers to orders by
    // position.
    call: (exchange) =>
      exchange.createOrders([
        {
          symbol: 'SOL/USDC',
          type: 'limit',
          side: 'buy',
          amount: 1,
          price: 90,
          params: { timeInForce: 'PO' },
        },
        { symbol: 'SOL/USDC', type: 'market', side: 'sell', amount: 2 },
      ]),
    dialogue: {
      'POST /api/v1/orders': [{ id: '1', status: 'New', createdAt: 5 }, { code: 'INSUFFICIENT_FUNDS' }],
    },
    headers: {
      'x-signature': signatureOf(
        'instruction=orderExecute&orderType=Limit&postOnly=true&price=90&quantity=1&side=Bid&symbol=SOL_USDC' +
          '&instruction=orderExecute&orderType=Market&quantity=2&side=Ask&symbol=SOL_USDC',
      ),
    },
    returns: [{ id: '1', status: 'open', timestamp: 5 }, { status: 'rejected' }],
  },
  'with a trigger the amount has another name': {
    // The 0.5 goes out as triggerQuantity and is read back from there as the amount. The client id
    // turns into a number, and 90.004 is rounded to 90. The stop loss names no price of its own,
    // so it gets no limit price.
    call: (exchange) =>
      exchange.createOrder('SOL/USDC:USDC', 'limit', 'buy', 0.5, 100, {
        triggerPrice: 99,
        clientOrderId: '42',
        selfTradePrevention: 'EXPIRE_BOTH',
        stopLoss: { triggerPrice: 90.004 },
        takeProfit: { triggerPrice: 120, price: 119 },
      }),
    dialogue: { 'POST /api/v1/order': { id: '1', triggerQuantity: '0.5', status: 'TriggerPending' } },
    body: {
      symbol: 'SOL_USDC_PERP',
      side: 'Bid',
      orderType: 'Limit',
      price: '100',
      triggerQuantity: '0.5',
      triggerPrice: '99',
      clientId: 42,
      selfTradePrevention: 'RejectBoth',
      stopLossTriggerPrice: '90',
      takeProfitTriggerPrice: '120',
      takeProfitLimitPrice: '119',
    },
    returns: { id: '1', amount: 0.5, status: 'open' },
  },
  'a limit order has a price, also while it waits': {
    call: (exchange) => exchange.createOrder('SOL/USDC', 'limit', 'buy', 1, undefined, { triggerPrice: 90 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'nor is a client id sent that the exchange does not know': {
    // 4294967296 is 2^32, one more than an unsigned 32-bit integer holds; the 42 above fits.
    call: (exchange) =>
      exchange.createOrder('SOL/USDC', 'limit', 'buy', 1, 90, { clientOrderId: '4294967296' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'an open order is found by its client id, which must not stand beside its id': {
    // An empty id leaves the client id to find the order. Given both, the id wins and clientId
    // stays out of the query.
    call: async (exchange) => [
      await exchange.fetchOpenOrder('', 'SOL/USDC', { clientOrderId: '42' }),
      await exchange.fetchOpenOrder('1', 'SOL/USDC', { clientOrderId: '42' }),
    ],
    dialogue: {
      'GET /api/v1/order?clientId=42&symbol=SOL_USDC': { id: '1', clientId: 42 },
      'GET /api/v1/order?orderId=1&symbol=SOL_USDC': { id: '1' },
    },
    returns: [{ id: '1', clientOrderId: '42' }, { id: '1' }],
  },
  'an exit without a trigger is not dropped': {
    // The exit has a stopPrice where a triggerPrice is needed. Ordering without it would leave the
    // caller with a position that has no stop.
    call: (exchange) =>
      exchange.createOrder('SOL/USDC', 'market', 'buy', 1, undefined, { stopLoss: { stopPrice: 90 } }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a cost is no quantity': {
    // The 50 counts USDC, so it goes out as quoteQuantity; as quantity it would sell 50 SOL.
    call: (exchange) => exchange.createMarketOrderWithCost('SOL/USDC', 'sell', 50),
    dialogue: { 'POST /api/v1/order': { id: '1' } },
    body: { symbol: 'SOL_USDC', side: 'Ask', orderType: 'Market', quoteQuantity: '50' },
  },
  'candles count back from their end, in seconds': {
    // 1_000_000_999 ms is cut to 1000000 s. With neither start nor limit given, the start lies 100
    // candles earlier: 1000000 - 100 * 3600 = 640000.
    call: (exchange) =>
      exchange.fetchMarkOHLCV('SOL/USDC:USDC', '1h', undefined, undefined, { until: 1_000_000_999 }),
    dialogue: {
      'GET /api/v1/klines?endTime=1000000&interval=1h&priceType=Mark&startTime=640000&symbol=SOL_USDC_PERP': [
        { start: '1970-01-12 13:00:00', open: '1', high: '4', low: '0.5', close: '2', volume: '7' },
      ],
    },
    returns: [[Date.UTC(1970, 0, 12, 13), 1, 4, 0.5, 2, 7]],
  },
  'a whole history of them is asked for by its range': {
    // One hourly candle counted back would start at second - 3600. Paginated, the start follows
    // from since instead; as since equals now, it lies one second before the end.
    call: (exchange) => exchange.fetchOHLCV('SOL/USDC', '1h', now, 1, { paginate: true }),
    dialogue: {
      [`GET /api/v1/klines?endTime=${second}&interval=1h&startTime=${second - 1}&symbol=SOL_USDC`]: [],
    },
    returns: [],
  },
  'open interest counts contracts': {
    call: (exchange) => exchange.fetchOpenInterest('SOL/USDC:USDC'),
    dialogue: { 'GET /api/v1/openInterest?symbol=SOL_USDC_PERP': [{ openInterest: '5' }] },
    returns: { openInterestAmount: 5, openInterestValue: undefined },
  },
  'the time may be a bare number': {
    call: (exchange) => exchange.fetchTime(),
    dialogue: { 'GET /api/v1/time': '1753131712992' },
    returns: 1753131712992,
  },
  'a position is short when its quantity is below zero, whatever it has cost, and leaves out the open orders':
    {
      // The sign of netQuantity gives the side, even against a positive netCost, and its size
      // gives the contracts; notional is 1 * 125 from the mark price. The exposure of 9 must not
      // show up. An empty list of symbols filters nothing out.
      call: (exchange) => exchange.fetchPositions([]),
      dialogue: {
        'GET /api/v1/position': [
          {
            symbol: 'SOL_USDC_PERP',
            netCost: '80',
            netQuantity: '-1',
            netExposureQuantity: '9',
            markPrice: '125',
          },
        ],
      },
      returns: [{ symbol: 'SOL/USDC:USDC', side: 'short', contracts: 1, notional: 125, hedged: false }],
    },
  'deposits of one coin stand among others, until the time asked for': {
    // The query names no coin, so the filter runs on the answer. Passing on the limit of 1 could
    // bring back just the USDC deposit, hence limit=1000.
    call: (exchange) => exchange.fetchDeposits('SOL', 1, 1, { until: 9 }),
    dialogue: {
      'GET /wapi/v1/capital/deposits?from=1&limit=1000&to=9': [
        { id: 3, symbol: 'USDC' },
        { id: 2, symbol: 'SOL', status: 'senderVerificationRequired', createdAt: '2025-01-01T00:00:00' },
      ],
    },
    returns: [{ id: '2', status: 'pending' }],
  },
  'a deposit address names the network that it was asked for': {
    // The answer holds an address but no chain, so the network has to come from the request.
    call: (exchange) => exchange.fetchDepositAddress('USDC', { network: 'ERC20' }),
    dialogue: { 'GET /wapi/v1/capital/deposit/address?blockchain=Ethereum': { address: '0xabc' } },
    returns: { currency: 'USDC', network: 'ERC20', address: '0xabc' },
  },
  'a withdrawal names its blockchain': {
    call: (exchange) => exchange.withdraw('USDC', 5, '0xabc', undefined, { network: 'ERC20' }),
    dialogue: {
      'POST /wapi/v1/capital/withdrawals': { id: 7, blockchain: 'Ethereum', status: 'information required' },
    },
    body: { symbol: 'USDC', quantity: '5', address: '0xabc', blockchain: 'Ethereum' },
    returns: { id: '7', network: 'ERC20', status: 'pending' },
  },
  'and is refused without one': {
    call: (exchange) => exchange.withdraw('USDC', 5, '0xabc'),
    dialogue: {},
    throws: new BadRequest('backpack withdraw() requires a network parameter'),
  },
  'an order that is gone is not found': {
    call: (exchange) => exchange.cancelOrder('1', 'SOL/USDC'),
    dialogue: { 'DELETE /api/v1/order': { code: 'RESOURCE_NOT_FOUND', message: 'Not found' } },
    throws: new OrderNotFound(),
  },
  'the message of an error is looked up too': {
    call: (exchange) => exchange.cancelOrder('1', 'SOL/USDC'),
    dialogue: { 'DELETE /api/v1/order': { code: 'X', message: 'TOO_MANY_REQUESTS' } },
    body: { orderId: '1', symbol: 'SOL_USDC' },
    throws: new RateLimitExceeded(),
  },
});
