/*
 * Runs the bitfinex adapter against scripted replies and compares what it sends and what it
 * returns. Each case of the two testAdapter tables pairs a call with a dialogue, which maps
 * requests to replies, and with the expected body, headers, result or error. The first table
 * passes no markets, so its cases read them from the catalogue; the second hands the markets over
 * and needs no catalogue. Most replies are positional lists from the helpers below, where a
 * value's place is its meaning. The last test leaves the tables and measures the pacing of
 * requests on a fake clock.
 */
import { createHmac } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidNonce,
  InvalidOrder,
  NotSupported,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { bitfinex } from '../../../marlix/exchanges/bitfinex/index.ts';
import { completeMarket, inTurn, now, reply, testAdapter } from '../harness.ts';

/**
 * The signature helper below repeats this secret, so the two must change together.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * Amounts have eight decimals. A price has five significant digits and no more than eight
 * decimals: 99.12345 is sent as 99.123, and 0.00000123456 as 0.00000123.
 */
const precision = { amount: 8, price: 5 };
const [spot, swap] = ['BTC/USD', 'BTC/USDT:USDT'];
/**
 * The colon in the second id matters: it stays as it is in a path and in the signed text, but
 * becomes %3A in a query.
 */
const markets = [
  { id: 'tBTCUSD', symbol: spot, precision },
  { id: 'tBTCF0:USTF0', symbol: swap, precision },
];

/** A row with these values at their places. */
const row = (length: number, values: { [place: number]: unknown }) =>
  Array.from({ length }, (_, place) => values[place] ?? null);
/**
 * The data sits at place 4, and places 5 to 7 hold a code, the status and a text. An error message
 * joins those three, as in "ERROR: Too late (#7)".
 */
const envelope = (data: unknown, status = 'SUCCESS', text = 'success') => [
  now,
  'req',
  null,
  null,
  data,
  7,
  status,
  text,
];
/**
 * Place 6 is the amount that is left and place 7 the original one, both negative for a sale; by
 * default 1 of 1.5 is left. Place 13 is the status text, 16 the price or a stop order's trigger,
 * 17 the average fill price and 19 a stop order's limit.
 */
const order = (values = {}) =>
  row(32, { 0: 5, 3: 'tBTCUSD', 6: -1, 7: -1.5, 8: 'EXCHANGE LIMIT', 13: 'ACTIVE', 16: 100, ...values });
/**
 * Computed apart from the adapter, so that a change in what the adapter signs shows up as a
 * different digest.
 */
const signature = (text: string) => createHmac('sha384', 'secret').update(text).digest('hex');
/**
 * Turns a failure into the class of its error, so that one case can compare several failures. A
 * call that succeeds yields its own result, which then does not equal the expected class.
 */
const classOf = (call: Promise<unknown>) => call.catch((error) => error.constructor);

/**
 * In the first reply, place 0 holds the ids, 2 the names, 7 the fees, 8 the methods with their
 * currencies and 9 the flags for deposit and withdrawal. The second reply has one list for each
 * part of its address: pairs, futures, securities and margin pairs.
 */
const catalogue = {
  'GET /v2/conf/pub:list:currency,*': row(11, {
    0: ['BTC', 'UST', 'USTF0'],
    2: [['UST', 'Tether']],
    7: [['UST', [0, 5]]],
    8: [
      ['TETHERUSX', ['UST']],
      ['TETHERUSE', ['UST', 'BTC']],
      ['LNX', ['BTC']],
    ],
    9: [['TETHERUSX', 1, 0]],
  }),
  'GET /v2/conf/pub:info:pair,pub:info:pair:futures,pub:list:pair:securities,pub:list:pair:margin': [
    [['BTCUST', [null, null, null, '0.001', '2000']]],
    [['BTCF0:USTF0', []]],
    [],
    ['BTCUST'],
  ],
};

testAdapter(bitfinex, credentials, undefined, {
  'markets and currencies come as lists of the configuration': {
    // Three ids give two codes, because UST and USTF0 are both USDT. The fee is the second number
    // of [0, 5]. The flags 1 and 0 open TRC20 for deposits and close it for withdrawals, while
    // TETHERUSE has no flags and so reports no deposits.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.codes, exchange.currency('USDT')],
    dialogue: catalogue,
    returns: [
      {
        'BTC/USDT': { id: 'tBTCUST', margin: true, limits: { amount: { min: 0.001, max: 2000 } } },
        [swap]: { id: 'tBTCF0:USTF0', baseId: 'BTCF0', settleId: 'USDT', linear: true },
      },
      ['BTC', 'USDT'],
      {
        name: 'Tether',
        fee: 5,
        deposit: true,
        withdraw: false,
        networks: { TRC20: { id: 'tetherusx' }, ERC20: { deposit: false } },
      },
    ],
  },
  'a withdrawal names its network by the method, and takes the tag from the parameters too': {
    // JavaScript prints 1e-7 in exponent form, so the body proves that the amount is written out
    // in decimals. The fee of -5 at place 8 of the reply comes back as a cost of 5.
    call: (exchange) =>
      exchange.withdraw('USDT', 1e-7, 'address', undefined, { networkCode: 'TRC20', tag: 'memo' }),
    dialogue: {
      ...catalogue,
      'POST /v2/auth/w/withdraw': envelope([9, null, 'tetherusx', 'memo', null, 1e-7, null, null, -5]),
    },
    body: {
      method: 'tetherusx',
      wallet: 'exchange',
      amount: '0.0000001',
      address: 'address',
      payment_id: 'memo',
    },
    returns: { id: '9', network: 'TRC20', status: 'pending', fee: { cost: 5 } },
  },
  'a withdrawal with the id 0 or null has failed, whatever the status says': {
    // Both envelopes say SUCCESS, so the id alone gives the failure away, and the message is taken
    // from the envelope's text. Catching inside the map keeps the first failure from hiding the
    // second.
    call: (exchange) =>
      Promise.all(
        [1, 2].map((amount) =>
          exchange
            .withdraw('USDT', amount, 'address', undefined, { network: 'ERC20' })
            .catch((error) => error.message),
        ),
      ),
    dialogue: {
      ...catalogue,
      'POST /v2/auth/w/withdraw': inTurn(
        envelope([0], 'SUCCESS', 'Invalid address'),
        envelope([null], 'SUCCESS', 'Invalid address'),
      ),
    },
    returns: Array(2).fill('bitfinex withdraw() failed: Invalid address'),
  },
  'the derivatives wallet holds the currency under an id of its own': {
    // The swap account is the wallet called margin, so the target currency USTF0 is what sets this
    // transfer apart from one to spot margin. The amount keeps its nine decimals, and the result
    // is given under the common code USDT.
    call: (exchange) => exchange.transfer('USDT', 1.234567891, 'spot', 'swap'),
    dialogue: {
      ...catalogue,
      'POST /v2/auth/w/transfer': envelope([
        now,
        'exchange',
        'margin',
        null,
        'UST',
        'USTF0',
        null,
        1.234567891,
      ]),
    },
    body: { amount: '1.234567891', currency: 'UST', currency_to: 'USTF0', from: 'exchange', to: 'margin' },
    returns: { status: 'ok', currency: 'USDT', amount: 1.234567891 },
  },
  'where there is a pool, the own address is the tag': {
    // Place 5 is filled only where deposits go to a shared address. Then the address at place 4
    // tells whose deposit it is and must be returned as the tag.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: { ...catalogue, 'POST /v2/auth/w/deposit/address': envelope(row(6, { 4: 'own', 5: 'pool' })) },
    body: { method: 'tetherusx', wallet: 'exchange', op_renew: 0 },
    returns: { network: 'TRC20', address: 'pool', tag: 'own' },
  },
  "a coin's only network counts whatever it is called, but no other does in its place": {
    // The catalogue lists BTC under TETHERUSE too, yet the method sent is lnx, so a Tether method
    // does not count as a network of BTC. Asking for TRC20 must raise instead of falling back to
    // the one network there is, as the caller would get an address on the wrong chain.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('BTC'),
      await classOf(exchange.fetchDepositAddress('BTC', { network: 'TRC20' })),
    ],
    dialogue: { ...catalogue, 'POST /v2/auth/w/deposit/address': envelope(row(6, { 4: 'address' })) },
    body: { method: 'lnx', wallet: 'exchange', op_renew: 0 },
    returns: [{ address: 'address' }, ArgumentsRequired],
  },
});

testAdapter(bitfinex, credentials, markets, {
  'the path is signed with its colon, and two requests of one millisecond get different nonces': {
    // The clock gives both requests the same millisecond, so the second nonce is raised to now +
    // 1, and the expected headers are those of the second request. The signed text is /api, the
    // path, the nonce and the body, without a separator.
    call: async (exchange) => [await exchange.fetchOpenOrders(swap), await exchange.fetchOpenOrders(swap)],
    dialogue: { 'POST https://api.bitfinex.com/v2/auth/r/orders/tBTCF0:USTF0': [] },
    body: '{}',
    headers: {
      'bfx-apikey': 'key',
      'bfx-nonce': `${now + 1}`,
      'bfx-signature': signature(`/api/v2/auth/r/orders/tBTCF0:USTF0${now + 1}{}`),
    },
  },
  'a balance is that of one wallet': {
    // In a row, 3 is the total, 0.5 the debt and 1 the free part, which leaves 2 as used. Swap and
    // margin share the wallet margin and are told apart by the currency id: USTF0 gives 2 and UST
    // gives 7, both as USDT.
    call: async (exchange) => [
      await exchange.fetchBalance(),
      (await exchange.fetchBalance({ type: 'swap' })).total,
      (await exchange.fetchBalance({ type: 'margin' })).total,
    ],
    dialogue: {
      'POST /v2/auth/r/wallets': [
        ['exchange', 'BTC', 3, 0.5, 1],
        ['margin', 'UST', 7, 0, 7],
        ['margin', 'USTF0', 2, 0, 2],
      ],
    },
    returns: [{ BTC: { free: 1, used: 2, total: 3, debt: 0.5 } }, { USDT: 2 }, { USDT: 7 }],
  },
  'no other account is empty or passes for it': {
    // An empty dialogue means that the error is raised before a request is sent. An empty balance
    // would read as an account without funds.
    call: (exchange) => exchange.fetchBalance({ type: 'earn' }),
    dialogue: {},
    throws: new NotSupported('bitfinex fetchBalance() does not support the type earn'),
  },
  'the raw book has the price in second place and the side in the sign, and comes in few lengths': {
    // The caller wants 2 levels, but 25 are requested and the cut is made here. It has to follow
    // the sorting: cutting the bids 99, 98, 100 as they arrive would lose the best one.
    call: (exchange) => exchange.fetchOrderBook(spot, 2),
    dialogue: {
      'GET /v2/book/tBTCUSD/R0?len=25': [
        [1, 99, 1],
        [4, 98, 1],
        [2, 100, 2],
        [3, 101, -3],
      ],
    },
    returns: {
      bids: [
        [100, 2],
        [99, 1],
      ],
      asks: [[101, 3]],
    },
  },
  'tickers with and without their id': {
    // A single ticker starts with the bid, while a row of the list starts with its id, which moves
    // the other fields. The change 0.0123 of a pair is a fraction and becomes 1.23 percent; the 4
    // of the funding row is kept as it is.
    call: async (exchange) => [await exchange.fetchTicker(spot), await exchange.fetchTickers()],
    dialogue: {
      'GET /v2/ticker/tBTCUSD': [99, 1, 101, 1, 1, 0.0123, 100, 5, 110, 90],
      'GET /v2/tickers?symbols=ALL': [row(17, { 0: 'fUSD', 2: 0.1, 9: 4, 10: 0.2 })],
    },
    returns: [
      { bid: 99, ask: 101, percentage: 1.23, last: 100, low: 90 },
      { fUSD: { bid: 0.1, percentage: 4, last: 0.2 } },
    ],
  },
  'without a start the newest candles are asked for': {
    // The newest candles come first and are turned round for the caller. The columns change as
    // well: the exchange puts the close before the high and the low, so 1, 2, 4, 0.5 becomes 1, 4,
    // 0.5, 2.
    call: (exchange) => exchange.fetchOHLCV(spot, '1d'),
    dialogue: {
      'GET /v2/candles/trade:1D:tBTCUSD/hist?limit=100&sort=-1': [
        [2, 1, 2, 4, 0.5, 7],
        [1, 1, 1, 1, 1, 1],
      ],
    },
    returns: [
      [1, 1, 1, 1, 1, 1],
      [2, 1, 4, 0.5, 2, 7],
    ],
  },
  'the price of a stop order is its trigger, there and back': {
    // The trigger takes the field price, and the limit moves to price_aux_limit; reading the reply
    // swaps them back. The caller's flag 64 is added to the 5120 that postOnly and reduceOnly make
    // together, which gives 5184. The amount is negative because it is a sale.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 1.500000009, 99.12345, {
        triggerPrice: 100,
        postOnly: true,
        reduceOnly: true,
        flags: 64,
      }),
    dialogue: {
      'POST /v2/auth/w/order/submit': envelope([
        order({
          3: 'tBTCF0:USTF0',
          8: 'STOP LIMIT',
          12: 5184,
          13: 'PARTIALLY FILLED @ 99(-0.5)',
          19: 99.123,
        }),
      ]),
    },
    body: {
      symbol: 'tBTCF0:USTF0',
      type: 'STOP LIMIT',
      amount: '-1.5',
      price: '100',
      price_aux_limit: '99.123',
      flags: 5184,
    },
    returns: {
      symbol: swap,
      type: 'limit',
      side: 'sell',
      triggerPrice: 100,
      price: 99.123,
      postOnly: true,
      filled: 0.5,
      status: 'open',
    },
  },
  "the limit of a stop order may have the exchange's own name": {
    // No price is given here, so the check for a missing limit has to accept price_aux_limit from
    // the parameters.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'buy', 1, undefined, { triggerPrice: 100, price_aux_limit: '101' }),
    dialogue: { 'POST /v2/auth/w/order/submit': envelope([order()]) },
    body: {
      symbol: 'tBTCF0:USTF0',
      type: 'STOP LIMIT',
      amount: '1',
      price: '100',
      price_aux_limit: '101',
    },
  },
  'a refused entry of a batch stays in its place': {
    // The outer envelope succeeds while each entry has a status of its own. The refused order has
    // no client id in its row, so the 3 comes from the request, which works only if results keep
    // the order of the requests. Margin mode drops the word EXCHANGE from the type.
    call: (exchange) =>
      exchange.createOrders([
        {
          symbol: spot,
          type: 'limit',
          side: 'buy',
          amount: 1,
          price: 0.00000123456,
          params: { timeInForce: 'IOC', clientOrderId: '3' },
        },
        { symbol: spot, type: 'market', side: 'sell', amount: 1.5, params: { marginMode: 'cross' } },
      ]),
    dialogue: {
      'POST /v2/auth/w/order/multi': envelope([envelope([order()], 'ERROR'), envelope([order()])]),
    },
    body: {
      ops: [
        ['on', { symbol: 'tBTCUSD', type: 'EXCHANGE IOC', amount: '1', price: '0.00000123', cid: 3 }],
        ['on', { symbol: 'tBTCUSD', type: 'MARKET', amount: '-1.5' }],
      ],
    },
    returns: [
      { status: 'rejected', clientOrderId: '3' },
      { id: '5', status: 'open' },
    ],
  },
  'a client id that is no whole number is refused': {
    // The exchange takes this id as a number, cid, so a text like this cannot be sent.
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 1, 100, { clientOrderId: 'mine' }),
    dialogue: {},
    throws: new BadRequest(),
  },
  'an order that is no longer active is found in the history, where its rest is cancelled': {
    // The active orders are asked first and the history second. A partly filled order in the
    // history will not be filled further, so the status text that means open among active orders
    // means canceled here.
    call: (exchange) => exchange.fetchOrder('5'),
    dialogue: {
      'POST /v2/auth/r/orders': [],
      'POST /v2/auth/r/orders/hist': [order({ 13: 'PARTIALLY FILLED @ 99(-0.5)', 17: 99 })],
    },
    body: { id: [5] },
    returns: { status: 'canceled', amount: 1.5, filled: 0.5 },
  },
  'without a fill, the amount is what is left after a change': {
    // The row still names 1.5 as the original amount, and 1.5 - 1 would pass for a fill of 0.5.
    // The average price of 0 shows that nothing was filled, so the amount is the 1 that is left.
    call: (exchange) => exchange.editOrder('5', spot, 'limit', 'sell', 1),
    dialogue: { 'POST /v2/auth/w/order/update': envelope(order({ 17: 0 })) },
    returns: { amount: 1, filled: 0 },
  },
  'after a change and a fill, neither the original amount nor the fill that the status names is too large': {
    // For a changed order, which has an earlier type at place 9, the fill is the larger of
    // original minus left and the first fill in the status text. Row one: 0.1 - 0.2 is negative,
    // so 0.05 counts and the amount is 0.2 + 0.05 = 0.25. Row four: 1 - 0.3 = 0.7 beats 0.4. The
    // null in the last row marks an order that was not changed, so 1 - 0.8 = 0.2 is exact and the
    // 0.4 is ignored. Null is needed there because undefined would take the default.
    call: (exchange) => exchange.fetchOpenOrders(spot),
    dialogue: {
      'POST /v2/auth/r/orders/tBTCUSD': [
        ['PARTIALLY FILLED @ 100.0(-0.05)', -0.2, -0.1],
        ['EXECUTED @ 100.0(0.2): was PARTIALLY FILLED @ 100.0(0.3)', 0, 0.1],
        ['INSUFFICIENT BALANCE (G1) was: PARTIALLY FILLED @ 100.0(1e-7)', 0.1, 0.1],
        ['PARTIALLY FILLED @ 100.0(0.4)', 0.3, 1],
        ['CANCELED', 2, 1],
        ['PARTIALLY FILLED @ 100.0(0.4)', 0.8, 1, null],
      ].map(([status, left, original, typeBefore = 'EXCHANGE LIMIT']) =>
        order({ 6: left, 7: original, 9: typeBefore, 13: status, 17: 100 }),
      ),
    },
    returns: [
      { side: 'sell', amount: 0.25, filled: 0.05, remaining: 0.2, cost: 5 },
      { amount: 0.2, filled: 0.2 },
      { amount: 0.1000001, filled: 1e-7, status: 'canceled' },
      { amount: 1, filled: 0.7 },
      { amount: 2, filled: 0 },
      { amount: 1, filled: 0.2 },
    ],
  },
  'the new limit of a stop order would move its trigger, whatever names the order': {
    // The field price holds the trigger of a stop order, so 87 sent as a price would replace the
    // 90. The adapter therefore looks the order up and raises before an update goes out. The
    // second call finds its order by the client id at place 2, and the third meets a trailing
    // stop.
    call: async (exchange) => [
      await classOf(exchange.editOrder('5', spot, 'limit', 'sell', 1, 87)),
      await classOf(exchange.editOrder('', spot, 'limit', 'sell', 1, 87, { cid: 3 })),
      await classOf(exchange.editOrder('5', spot, 'limit', 'sell', 1, 87)),
    ],
    dialogue: {
      'POST /v2/auth/r/orders/tBTCUSD': inTurn(
        [order({ 8: 'EXCHANGE STOP LIMIT', 16: 90, 19: 88 })],
        [order({ 2: 3, 8: 'EXCHANGE STOP LIMIT', 16: 90, 19: 88 })],
        [order({ 8: 'EXCHANGE TRAILING STOP', 16: 90, 18: 5 })],
      ),
    },
    returns: [InvalidOrder, InvalidOrder, InvalidOrder],
  },
  'beside its trigger, or under the name that the exchange has for it, the limit is changed alone': {
    // Neither call needs a lookup, since it is clear which field is meant. In the second the
    // trigger must stay out of the body, or it would be changed along with the limit.
    call: async (exchange) => [
      await exchange.editOrder('5', spot, 'limit', 'sell', 1, 87, { triggerPrice: 90 }),
      await exchange.editOrder('5', spot, 'limit', 'sell', 1, undefined, { price_aux_limit: '87' }),
    ],
    dialogue: {
      'POST /v2/auth/w/order/update': inTurn(
        reply({
          expects: { body: { id: 5, amount: '-1', price: '90', price_aux_limit: '87' } },
          body: envelope(order()),
        }),
        envelope(order()),
      ),
    },
    body: { id: 5, amount: '-1', price_aux_limit: '87' },
  },
  'a plain order is looked up once, and then followed as often as its price changes': {
    // The lookup has a single reply in store, so the second edit must rely on what the first one
    // learned about the order.
    call: async (exchange) => {
      await exchange.editOrder('5', spot, 'limit', 'sell', 1, 101);
      // The expected body is that of this call, with the price 102.
      return exchange.editOrder('5', spot, 'limit', 'sell', 1, 102);
    },
    dialogue: {
      'POST /v2/auth/r/orders/tBTCUSD': inTurn([order()]),
      'POST /v2/auth/w/order/update': envelope(order()),
    },
    body: { id: 5, amount: '-1', price: '102' },
    returns: { id: '5' },
  },
  'an amount that rounds to 0 is refused': {
    // With eight decimals, 1e-13 becomes 0, and a zero has no sign left to tell the side.
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 1e-13, 100),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'and so is a price': {
    // Five significant digits alone would keep 1e-13; the limit of eight decimals turns it into 0.
    call: (exchange) => exchange.createOrder(spot, 'limit', 'buy', 1, 1e-13),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'IOC would lose the trigger': {
    // IOC is sent as the order type, in the very field that would have to say STOP LIMIT.
    call: (exchange) =>
      exchange.createOrder(spot, 'limit', 'buy', 1, 100, { triggerPrice: 99, timeInForce: 'IOC' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a new amount without a side would be a sale': {
    // The side travels as the sign of the amount, so an amount without a side cannot be sent
    // correctly.
    call: (exchange) => exchange.editOrder('5', spot, 'limit', '', 1),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'neither the leading digits of a text nor a rounded number name the order': {
    // Reading 5abc leniently would cancel order 5. 9007199254740993 is 2^53 + 1, which a number
    // cannot hold, so it would turn into the id of a neighbour. The client id 5.5 is no whole
    // number either.
    call: (exchange) =>
      Promise.all([
        ...['5abc', '9007199254740993'].map((id) => classOf(exchange.cancelOrder(id))),
        classOf(exchange.editOrder('', spot, 'limit', 'buy', 1, 100, { clientOrderId: '5.5' })),
      ]),
    dialogue: {},
    returns: [BadRequest, BadRequest, BadRequest],
  },
  'a cancel is judged by the status of its envelope': {
    // The reply carries a complete order, so reading the data alone would report a cancel that did
    // not happen.
    call: (exchange) => exchange.cancelOrder('5'),
    dialogue: { 'POST /v2/auth/w/order/cancel': envelope(order(), 'ERROR', 'Too late') },
    body: { id: 5 },
    throws: new ExchangeError('bitfinex ERROR: Too late (#7)'),
  },
  'a charge is a positive fee': {
    // The exchange writes a charge as a negative number, so -0.1 becomes a cost of 0.1. The sign
    // of the amount gives the side, and 0.5 at a price of 100 costs 50.
    call: (exchange) => exchange.fetchOrderTrades('5', spot),
    dialogue: {
      'POST /v2/auth/r/order/tBTCUSD:5/trades': [
        [1, 'tBTCUSD', 2, 5, -0.5, 100, 'EXCHANGE LIMIT', 100, 1, -0.1, 'UST'],
      ],
    },
    returns: [
      {
        side: 'sell',
        amount: 0.5,
        cost: 50,
        type: 'limit',
        takerOrMaker: 'maker',
        fee: { cost: 0.1, currency: 'USDT' },
      },
    ],
  },
  'without a limit, the longest lists are asked for, and no list is asked for longer ones': {
    call: async (exchange) => {
      // A start without an end is closed with the current time, and sort 1 asks for the oldest
      // trades first.
      await exchange.fetchMyTrades(spot, 1);
      await exchange.fetchDepositsWithdrawals();
      // The 5 is not passed on: the request still asks for 1000 entries, and until becomes the
      // end.
      await exchange.fetchDepositsWithdrawals('BTC', 1, 5, { until: 9 });
    },
    dialogue: {
      'POST /v2/auth/r/trades/tBTCUSD/hist': reply({
        expects: { body: { start: 1, end: now, limit: 2500, sort: 1 } },
        body: [],
      }),
      'POST /v2/auth/r/movements/hist': reply({ expects: { body: { limit: 1000 } }, body: [] }),
      'POST /v2/auth/r/movements/BTC/hist': [],
    },
    body: { start: 1, end: 9, limit: 1000 },
  },
  'movements and ledger entries tell their direction by the sign': {
    // Amounts lose their sign once it has told the direction. The ledger gives the balance after
    // the entry, so 9 after a change of -1 means 10 before it.
    call: async (exchange) => [
      ...(await exchange.fetchDepositsWithdrawals()),
      ...(await exchange.fetchLedger()),
    ],
    dialogue: {
      'POST /v2/auth/r/movements/hist': [
        row(22, { 0: 1, 1: 'BTC', 2: 'BITCOIN', 9: 'COMPLETED', 12: -0.5, 13: -0.01 }),
      ],
      'POST /v2/auth/r/ledgers/hist': [row(9, { 0: 2, 1: 'UST', 5: -1, 6: 9, 8: 'Transfer fees @ wallet' })],
    },
    returns: [
      { type: 'withdrawal', amount: 0.5, network: 'BTC', status: 'ok', fee: { cost: 0.01 } },
      { type: 'fee', currency: 'USDT', direction: 'out', before: 10 },
    ],
  },
  'rows may get more fields at their end': {
    // Fields must be found by counting from the start, not by the length of a row. Rows of the
    // current status begin with the market id and those of the history do not, so the open
    // interest is at place 18 in the one and at 17 in the other.
    call: async (exchange) => [
      await exchange.fetchDepositsWithdrawals(),
      await exchange.fetchOpenInterestHistory(swap),
      await exchange.fetchOpenInterest(swap),
      await exchange.withdraw('BTC', 1, 'address', undefined, { network: 'BTC' }),
    ],
    settings: { currencies: { BTC: { id: 'BTC', code: 'BTC', networks: { BTC: { id: 'bitcoin' } } } } },
    dialogue: {
      'POST /v2/auth/r/movements/hist': [22, 23, 40].map((length) =>
        row(length, { 0: length, 1: 'BTC', 12: 1 }),
      ),
      'GET /v2/status/deriv/tBTCF0:USTF0/hist?sort=-1': [23, 24, 40].map((length) =>
        row(length, { 0: length, 17: length }),
      ),
      'GET /v2/status/deriv?keys=tBTCF0%3AUSTF0': [row(23, { 0: 'tBTCF0:USTF0', 1: 5, 18: 7 })],
      'POST /v2/auth/w/withdraw': [...envelope([9]), 'more'],
    },
    returns: [
      [22, 23, 40].map((length) => ({ id: String(length), type: 'deposit', amount: 1 })),
      [23, 24, 40].map((length) => ({ timestamp: length, openInterestAmount: length })),
      { timestamp: 5, openInterestAmount: 7 },
      { id: '9', type: 'withdrawal' },
    ],
  },
  'rows of the status history lack the market id, and come oldest first': {
    // Without a start the newest rows are requested and must be reversed; with a start they
    // already arrive in ascending order and must not be. The symbol comes from the call, as the
    // rows do not name it.
    call: async (exchange) => [
      await exchange.fetchFundingRateHistory(swap),
      await exchange.fetchOpenInterestHistory(swap, undefined, 1),
    ],
    dialogue: {
      'GET /v2/status/deriv/tBTCF0:USTF0/hist?sort=-1': [
        row(23, { 0: 2, 11: 0.2, 17: 20 }),
        row(23, { 0: 1, 11: 0.1, 17: 10 }),
      ],
      'GET /v2/status/deriv/tBTCF0:USTF0/hist?start=1&sort=1': [
        row(23, { 0: 1, 11: 0.1, 17: 10 }),
        row(23, { 0: 2, 11: 0.2, 17: 20 }),
      ],
    },
    returns: [
      [{ symbol: swap, timestamp: 1, fundingRate: 0.1 }, { fundingRate: 0.2 }],
      [{ symbol: swap, timestamp: 1, openInterestAmount: 10 }, { openInterestAmount: 20 }],
    ],
  },
  'a list of an error raises at any status; a transfer reads its text alone': {
    // An empty list with status 400 must not pass for having no positions. Code 10001 with a text
    // about the balance means insufficient funds, but after a transfer with the bare text "no" it
    // stays a general error.
    call: async (exchange) => {
      const classes = [];
      // The calls run one after another, so each class lines up with its reply.
      for (let turn = 0; turn < 6; turn++) classes.push(await classOf(exchange.fetchPositions()));
      return [...classes, await classOf(exchange.transfer('BTC', 1, 'spot', 'margin'))];
    },
    dialogue: {
      'POST /v2/auth/r/positions': inTurn(
        ['error', 10114, 'nonce: small'],
        reply({ status: 500, body: ['error', 10001, 'not enough exchange balance'] }),
        reply({ status: 400, body: [] }),
        reply({ status: 500, body: ['error', 10299, 'amount: too small'] }),
        reply({ status: 500, body: '' }),
        reply({ status: 403, body: { error: 'ERR_RATE_LIMIT' } }),
      ),
      'POST /v2/auth/w/transfer': ['error', 10001, 'no'],
    },
    returns: [
      InvalidNonce,
      InsufficientFunds,
      ExchangeNotAvailable,
      ExchangeError,
      ExchangeNotAvailable,
      RateLimitExceeded,
      ExchangeError,
    ],
  },
});

// Without this the fake clock would outlive the test that installed it.
afterEach(() => void vi.useRealTimers());

// Starts more calls than the limits allow, moves the clock by hand and counts what was sent at
// each stop.
test('an endpoint with a limit of its own has its own minute, and no order waits for it', async () => {
  // The send times are read from performance.now(), which has to move with this clock.
  vi.useFakeTimers();
  const exchange = new bitfinex(credentials);
  // Setting the markets directly avoids a request for them, which would fit none of the counters.
  exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
  // Each key is a word to look for in the address, and the order of the keys is the order of the
  // counts below.
  const sent: { [name: string]: number[] } = {
    candles: [],
    tickers: [],
    trades: [],
    address: [],
    orders: [],
  };
  const begun = performance.now();
  // Records when a request leaves and answers at once, so that waiting comes from the adapter
  // alone. An address without one of the words would throw here.
  exchange.fetch = async (address) => {
    const name = Object.keys(sent).find((word) => address.includes(word));
    sent[name!]!.push(performance.now() - begun);
    return [];
  };
  // All 124 calls begin together and are not awaited yet, since they finish only when the clock
  // moves.
  const calls = Array.from({ length: 31 }, () => [
    exchange.fetchOHLCV(spot),
    exchange.fetchTickers(),
    exchange.fetchTrades(spot),
    exchange.privatePostAuthWDepositAddress(),
  ]).flat();
  await vi.advanceTimersByTimeAsync(30_000);
  const counts = () => Object.values(sent).map(({ length }) => length);
  // Each endpoint has used up its own allowance, and 39 calls are still held back.
  expect(counts()).toEqual([30, 30, 15, 10, 0]);
  // The mean gap between candle requests stays below 725 ms (21,000 / 29), although three other
  // lists are sending too.
  expect(sent.candles![29]).toBeLessThan(21_000);

  // These start while the four other endpoints are blocked, so a shared queue would hold them up.
  const first = exchange.fetchOpenOrders();
  const next = exchange.fetchOpenOrders();
  await vi.advanceTimersByTimeAsync(1400);
  expect(sent.orders).toHaveLength(2);
  // Orders skip the others' wait but still keep a distance between themselves.
  expect(sent.orders![1]! - sent.orders![0]!).toBeGreaterThanOrEqual(675);
  await vi.advanceTimersByTimeAsync(29_500);
  // The clock stands at 60.9 seconds, and the held calls have not moved.
  expect(counts()).toEqual([30, 30, 15, 10, 2]);
  // The 31 address requests need four rounds of ten a minute, which fits into this time.
  await vi.advanceTimersByTimeAsync(200_000);
  // Awaiting every call makes a late rejection fail the test.
  await Promise.all([...calls, first, next]);
});
