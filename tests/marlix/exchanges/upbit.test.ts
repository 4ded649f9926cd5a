/*
 * Checks the upbit adapter against scripted dialogues: a case makes a call, lists the requests it
 * may send with their answers, and states what must be returned or thrown. Two tables go to
 * testAdapter. The first passes no markets and answers the market list itself, the second starts
 * from two ready markets. The helper signed recomputes the signature and the query hash with
 * node:crypto, so the adapter's own signing code is not what judges it. Cases with an empty
 * dialogue demand that the call fails before it sends a request.
 */
import { createHash, createHmac } from 'node:crypto';
import { expect } from 'vitest';
import {
  AddressPending,
  ArgumentsRequired,
  ExchangeError,
  InsufficientFunds,
} from '../../../marlix/base/errors.ts';
import { upbit } from '../../../marlix/exchanges/upbit/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

/**
 * These values must agree with the literals in signed, which expects the access key "key" and
 * signs with "secret".
 */
const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * In milliseconds, as the times that callers give.
 */
const day = 86_400_000;
/**
 * The id has the quote currency first and the symbol has it last, so KRW-BTC is BTC/KRW.
 */
const markets = [
  { id: 'KRW-BTC', symbol: 'BTC/KRW' },
  { id: 'KRW-USDT', symbol: 'USDT/KRW' },
];
/**
 * For a bid of type "price" the field price is the money to spend, here 50 won, and not a price
 * per coin.
 */
const buy = { side: 'bid', ord_type: 'price', price: '50', state: 'cancel' };
/**
 * Both end in the state "cancel", but o2 has bought 4 coins for 49 of its 50 won, while o3 has
 * bought nothing. The executed volume is what tells them apart.
 */
const endedBuys = [
  { ...buy, uuid: 'o2', created_at: '2025-01-02', executed_volume: '4', executed_funds: '49' },
  { ...buy, uuid: 'o3', created_at: '2025-01-01', executed_volume: '0', executed_funds: '0' },
];
const placed = { 'POST /v1/orders': { uuid: 'o1', market: 'KRW-BTC' } };

/** A token under the secret, whose claims hold the hash of the query if there is one. */
const signed = (query?: string) => ({
  authorization: expect.toSatisfy((value: string) => {
    // A value without dots leaves no signature, and the comparison below then fails it.
    const [header, claims = '', signature] = value.replace(/^Bearer /, '').split('.');
    // The signature covers the encoded text as it was sent, so this holds whatever the order of
    // the claims in their JSON.
    expect(signature).toBe(createHmac('sha256', 'secret').update(`${header}.${claims}`).digest('base64url'));
    // The nonce is a new one for each token, so its form is matched and not its value. Without a
    // query the spread adds nothing, and toEqual then fails a token that carries a hash.
    expect(JSON.parse(Buffer.from(claims, 'base64url').toString())).toEqual({
      access_key: 'key',
      nonce: expect.stringMatching(/^[\da-f-]{36}$/),
      ...(query && {
        query_hash: createHash('sha512').update(query).digest('hex'),
        query_hash_alg: 'SHA512',
      }),
    });
    // The replace above leaves a value without the prefix as it is, so the prefix needs this test
    // of its own.
    return value.startsWith('Bearer ');
  }),
});

testAdapter(upbit, credentials, undefined, {
  'an id has the quote currency first, which decides the fee': {
    // The order of the properties matters: awaiting the balance loads the markets, and the spread
    // reads them afterwards. The other way round it would read them before they are there. KRW as
    // quote gives a fee of 0.0005, BTC as quote 0.0025.
    call: async (exchange) => ({ balance: await exchange.fetchBalance(), ...exchange.markets }),
    dialogue: {
      'GET https://api.upbit.com/v1/market/all': [{ market: 'KRW-BTC' }, { market: 'BTC-ETH' }],
      'GET /v1/accounts': [{ currency: 'BTC', balance: '2', locked: '1' }],
    },
    headers: signed(),
    returns: {
      'BTC/KRW': { id: 'KRW-BTC', taker: 0.0005 },
      'ETH/BTC': { maker: 0.0025 },
      balance: { BTC: { free: 2, used: 1, total: 3 } },
    },
  },
});

testAdapter(upbit, credentials, markets, {
  'a body is hashed as a query; post-only goes and comes as a time in force': {
    // The body is compared as text, because the hash covers the same fields in the same order. The
    // price 10.126 is rounded to 10.13, and the space in "a b" stays a plain space in the hashed
    // text.
    call: (exchange) =>
      exchange.createOrder('BTC/KRW', 'limit', 'sell', 2, 10.126, { postOnly: true, clientOrderId: 'a b' }),
    dialogue: { 'POST /v1/orders': { uuid: 'o1', market: 'KRW-BTC', time_in_force: 'post_only' } },
    body: '{"market":"KRW-BTC","side":"ask","ord_type":"limit","price":"10.13","volume":"2","identifier":"a b","time_in_force":"post_only"}',
    headers: signed(
      'market=KRW-BTC&side=ask&ord_type=limit&price=10.13&volume=2&identifier=a b&time_in_force=post_only',
    ),
    returns: { id: 'o1', symbol: 'BTC/KRW', timeInForce: 'PO', postOnly: true },
  },
  'post-only excludes the prevention of self-trades': {
    // The two terms contradict each other, so the order must be refused without a request.
    call: (exchange) =>
      exchange.createOrder('BTC/KRW', 'limit', 'buy', 2, 10, {
        timeInForce: 'PO',
        selfTradePrevention: 'reduce',
      }),
    dialogue: {},
    throws: new ExchangeError(),
  },
  'a market buy has what it spends in its price; a test has an endpoint of its own': {
    // 2 coins at 3 won make a price of 6, and no volume is sent.
    call: (exchange) => exchange.createOrder('BTC/KRW', 'market', 'buy', 2, 3, { test: true }),
    dialogue: { 'POST /v1/orders/test': {} },
    body: { market: 'KRW-BTC', side: 'bid', ord_type: 'price', price: '6' },
  },
  'so has a buy at the best price': {
    // The cost of 50 goes out as the price unchanged, while "best" takes the place of the order
    // type "price".
    call: (exchange) =>
      exchange.createMarketBuyOrderWithCost('BTC/KRW', 50, { ordType: 'best', timeInForce: 'IOC' }),
    dialogue: placed,
    body: { market: 'KRW-BTC', side: 'bid', ord_type: 'best', price: '50', time_in_force: 'ioc' },
  },
  'a limit order at the best price is sized as one at the market': {
    // The buy is turned into money, 2 × 10 = 20, and sent without a volume. The sells keep their
    // volume of 2 and send no price, although 10 was given.
    call: async (exchange) => {
      const best = { ordType: 'best', timeInForce: 'IOC' };
      await exchange.createOrder('BTC/KRW', 'limit', 'buy', 2, 10, best);
      // These are the same terms as in best under their names for a replacement. Both edits must
      // send the same body, which the one reply for that address checks.
      const edited = { newOrdType: 'best', newTimeInForce: 'IOC' };
      await exchange.editOrder('o1', 'BTC/KRW', 'limit', 'sell', 2, 10, edited);
      return exchange.editOrder('o1', 'BTC/KRW', 'limit', 'sell', 2, 10, best);
    },
    dialogue: {
      'POST /v1/orders': reply({
        expects: {
          body: { market: 'KRW-BTC', side: 'bid', ord_type: 'best', price: '20', time_in_force: 'ioc' },
        },
        body: { uuid: 'o1' },
      }),
      'POST /v1/orders/cancel_and_new': reply({
        expects: {
          body: { prev_order_uuid: 'o1', new_ord_type: 'best', new_volume: '2', new_time_in_force: 'ioc' },
        },
        body: { new_order_uuid: 'o2' },
      }),
    },
  },
  'which needs a time in force': {
    // The message is part of the expectation, since it tells the caller which parameter to add.
    call: (exchange) => exchange.createOrder('BTC/KRW', 'market', 'sell', 2, undefined, { ordType: 'best' }),
    dialogue: {},
    throws: new ArgumentsRequired(
      'upbit createOrder() requires a timeInForce parameter for best type orders',
    ),
  },
  'a replacement tells nothing of the old order': {
    // The old order is named by clientOrderId and the new one by newClientOrderId; mixing them up
    // would replace the wrong order. The uuid and the price of 9 in the answer are those of the
    // old order, so the id has to come from new_order_uuid and the price stays undefined.
    call: (exchange) =>
      exchange.editOrder('', 'BTC/KRW', 'limit', 'buy', 2, 10, {
        clientOrderId: 'old',
        newClientOrderId: 'new',
        timeInForce: 'FOK',
      }),
    dialogue: {
      'POST /v1/orders/cancel_and_new': { uuid: 'o1', new_order_uuid: 'o2', market: 'KRW-BTC', price: '9' },
    },
    body: {
      prev_order_identifier: 'old',
      new_ord_type: 'limit',
      new_price: '10',
      new_volume: '2',
      new_identifier: 'new',
      new_time_in_force: 'fok',
    },
    returns: { id: 'o2', symbol: 'BTC/KRW', price: undefined },
  },
  "an order is found by the caller's own id; beside an id, that is not sent": {
    // In the first call the id o1 wins and c1 is left out of the query; the second asks by c1
    // alone.
    call: async (exchange) => [
      await exchange.fetchOrder('o1', 'BTC/KRW', { clientOrderId: 'c1' }),
      await exchange.fetchOrderWithClientOrderId('c1', 'BTC/KRW'),
    ],
    dialogue: { 'GET /v1/order?uuid=o1': { uuid: 'o1' }, 'GET /v1/order?identifier=c1': { uuid: 'o2' } },
    returns: [{ id: 'o1' }, { id: 'o2' }],
  },
  'the trades of a market buy tell what it has spent': {
    // The cost is the sum of the funds, 18 + 22 = 40, and not the 50 that was meant to be spent.
    // The average is 40 / 4 = 10, and the fees add up to 0.3. The trades do not name their order,
    // so they get the id of the order that holds them.
    call: (exchange) => exchange.fetchOrder('o1'),
    dialogue: {
      'GET /v1/order?uuid=o1': {
        uuid: 'o1',
        market: 'KRW-BTC',
        side: 'bid',
        ord_type: 'price',
        price: '50',
        executed_volume: '4',
        trades: [
          { uuid: 't1', side: 'bid', price: '9', volume: '2', funds: '18', bid_fee: '0.1' },
          { uuid: 't2', side: 'bid', price: '11', volume: '2', funds: '22', bid_fee: '0.2' },
        ],
      },
    },
    returns: {
      type: 'market',
      side: 'buy',
      cost: 40,
      average: 10,
      fee: { cost: 0.3, currency: 'KRW' },
      trades: [{ order: 'o1' }, { order: 'o1' }],
    },
  },
  'a query is hashed without its escapes; a market that is gone still has its quote first': {
    // The address has the colon as %3A, but the hash is taken over "order_by=a:b". KRW-OLD is not
    // among the markets, so its symbol has to be built from the two halves of the id.
    call: (exchange) => exchange.fetchOpenOrders(undefined, undefined, 5, { order_by: 'a:b' }),
    dialogue: {
      'GET /v1/orders/open?limit=5&order_by=a%3Ab': [{ uuid: 'o1', market: 'KRW-OLD', state: 'wait' }],
    },
    headers: signed('limit=5&order_by=a:b'),
    returns: [{ symbol: 'OLD/KRW', status: 'open' }],
  },
  'a market buy that has bought is closed, though it ends as cancelled': {
    // Closed orders need the lists of both states, cancelled ones just that of "cancel". The limit
    // of the caller is not sent: 1000 are read, sorted by what they have bought and cut
    // afterwards. A request for one cancelled order could otherwise bring o2 alone, which counts
    // as closed. The cost of 49 comes from the executed funds.
    call: async (exchange) => [
      ...(await exchange.fetchClosedOrders(undefined, undefined, 5, { until: 9 })),
      ...(await exchange.fetchCanceledOrders(undefined, undefined, 1)),
      ...(await exchange.fetchClosedOrders(undefined, 7, 5)),
    ],
    dialogue: {
      'GET /v1/orders/closed?state=done&limit=1000&end_time=9': [{ uuid: 'o1', state: 'done' }],
      'GET /v1/orders/closed?state=cancel&limit=1000&end_time=9': endedBuys,
      'GET /v1/orders/closed?state=cancel&limit=1000': endedBuys,
      'GET /v1/orders/closed?state=done&start_time=7&limit=1000': [],
      'GET /v1/orders/closed?state=cancel&start_time=7&limit=1000': [],
    },
    returns: [
      { id: 'o1' },
      { id: 'o2', status: 'closed', cost: 49 },
      { id: 'o3', status: 'canceled', cost: 0 },
    ],
  },
  'a limit order has cost what the exchange says; a history of orders is read seven days at a time': {
    // Ten days take two windows. The first begins one millisecond before the wanted start and
    // lasts exactly seven days; the second begins one millisecond before the first ends, so no
    // instant falls between them. The average is 190 / 2 = 95, below the limit price of 100.
    call: (exchange) => exchange.fetchClosedOrders('BTC/KRW', now - 10 * day, undefined, { paginate: true }),
    dialogue: Object.fromEntries(
      [
        { from: now - 10 * day - 1, to: now - 3 * day - 1, uuid: 'o1' },
        { from: now - 3 * day - 2, to: now, uuid: 'o2' },
      ].flatMap(({ from, to, uuid }) => {
        // Two windows with two states each make four addresses.
        const address = (state: string) =>
          `GET /v1/orders/closed?state=${state}&market=KRW-BTC&start_time=${from}&limit=1000&end_time=${to}`;
        const order = { uuid, ord_type: 'limit', price: '100', executed_volume: '2', executed_funds: '190' };
        // A day before its end lies inside either window, also the second, which is little more
        // than three days long.
        const created_at = new Date(to - day).toISOString();
        return [
          [address('done'), [{ ...order, created_at }]],
          [address('cancel'), []],
        ];
      }),
    ),
    returns: [{ id: 'o1', price: 100, average: 95, cost: 190 }, { id: 'o2' }],
  },
  "some sites answer a cancel with a list; the caller's own id may name the order": {
    // The same endpoint answers once with a list of one order and once with the order itself, and
    // both must give an order.
    call: async (exchange) => [
      await exchange.cancelOrder('o1'),
      await exchange.cancelOrder('', undefined, { identifier: 'c1' }),
    ],
    dialogue: {
      'DELETE /v1/order?uuid=o1': [{ uuid: 'o1' }],
      'DELETE /v1/order?identifier=c1': { uuid: 'o2' },
    },
    returns: [{ id: 'o1' }, { id: 'o2' }],
  },
  'candles count back from their end, and their times are UTC': {
    // The end is derived from start and limit: 0 + 2 × 4 hours is 08:00. The time in the answer
    // names no zone, and JavaScript would read it as local time; as UTC, 04:00 is 14,400,000.
    call: (exchange) => exchange.fetchOHLCV('BTC/KRW', '4h', 0, 2),
    dialogue: {
      'GET /v1/candles/minutes/240?market=KRW-BTC&count=2&to=1970-01-01T08%3A00%3A00.000Z': [
        { candle_date_time_utc: '1970-01-01T04:00:00', opening_price: 1, trade_price: 2 },
      ],
    },
    returns: [[14_400_000, 1, undefined, undefined, 2, undefined]],
  },
  'a whole history holds the candle at its end': {
    // The end sent is one millisecond after the wanted one, so that the candle which begins at
    // 04:00 still lies before it.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/KRW', '4h', 0, undefined, { paginate: true, until: 14_400_000 }),
    dialogue: { 'GET /v1/candles/minutes/240?market=KRW-BTC&count=200&to=1970-01-01T04%3A00%3A00.001Z': [] },
  },
  'so does a single list': {
    // The same extra millisecond is needed without paging. No limit is given, so 200 candles are
    // asked for.
    call: (exchange) => exchange.fetchOHLCV('BTC/KRW', '4h', 0, undefined, { until: 14_400_000 }),
    dialogue: { 'GET /v1/candles/minutes/240?market=KRW-BTC&count=200&to=1970-01-01T04%3A00%3A00.001Z': [] },
  },
  'a long list of ids is cut after the id that fills it': {
    // The limit of 4 is where a text stops growing and no upper bound: "aa" is too short, "bb"
    // fills it, and "aa,bb" has five characters.
    call: (exchange) => exchange.idsQueryStrings(['aa', 'bb', 'cc', 'dd', 'ee'], 4),
    dialogue: {},
    returns: ['aa,bb', 'cc,dd', 'ee'],
  },
  "the day's change is told as a fraction": {
    // From 200 to 210 is 10 / 200 = 0.05, which becomes 5 percent; the change in price is passed
    // on as it is.
    call: (exchange) => exchange.fetchTicker('BTC/KRW'),
    dialogue: {
      'GET /v1/ticker?markets=KRW-BTC': [
        { market: 'KRW-BTC', trade_price: 210, signed_change_price: 10, signed_change_rate: 0.05 },
      ],
    },
    returns: { change: 10, percentage: 5 },
  },
  'withdrawals wait or are cancelled': {
    call: (exchange) => exchange.fetchWithdrawals(),
    dialogue: {
      'GET /v1/withdraws': [
        { uuid: 'w1', type: 'withdraw', state: 'WAITING' },
        { uuid: 'w2', type: 'withdraw', state: 'CANCELLED' },
      ],
    },
    returns: [{ status: 'pending' }, { status: 'canceled' }],
  },
  'a deposit that is examined, or on its way back, is pending': {
    // None of these states is final, so a caller must not take the money as arrived or as lost.
    call: (exchange) => exchange.fetchDeposits(),
    dialogue: {
      'GET /v1/deposits': ['SCREENING', 'WAITING_REFUND', 'REFUNDING'].map((state) => ({
        uuid: state,
        state,
      })),
    },
    returns: [{ status: 'pending' }, { status: 'pending' }, { status: 'pending' }],
  },
  'a tiny withdrawal reads the same in body and hash': {
    // JavaScript writes this number as 1e-7, so it has to be spelled out, and alike in the body
    // and in the hashed text. The network is sent in capitals, the tag as secondary_address.
    call: (exchange) => exchange.withdraw('USDT', 0.0000001, 'Tabc', '77', { network: 'trx' }),
    dialogue: { 'POST /v1/withdraws/coin': { uuid: 'w1', type: 'withdraw', state: 'ALMOST_ACCEPTED' } },
    body: {
      amount: '0.0000001',
      net_type: 'TRX',
      currency: 'USDT',
      address: 'Tabc',
      secondary_address: '77',
    },
    headers: signed('amount=0.0000001&net_type=TRX&currency=USDT&address=Tabc&secondary_address=77'),
    returns: { id: 'w1', type: 'withdrawal', status: 'pending' },
  },
  'coins need a network': {
    // Nothing may be sent without a network, for a default could send the coins over the wrong
    // one.
    call: (exchange) => exchange.withdraw('USDT', 1, 'Tabc'),
    dialogue: {},
    throws: new ArgumentsRequired('upbit withdraw() requires a network argument'),
  },
  'past trades are asked for by their day, and before a time of it': {
    // The end sent is a second after noon, so trades within that second are included. The start at
    // 23:00 reaches into the day before, which is read whole, without a time. Its trade at 22:00
    // is older than the start and is dropped.
    call: (exchange) =>
      exchange.fetchTrades('BTC/KRW', Date.UTC(2024, 11, 31, 23), undefined, {
        paginate: true,
        until: Date.UTC(2025, 0, 1, 12),
      }),
    dialogue: {
      'GET /v1/trades/ticks?market=KRW-BTC&count=500&days_ago=1&to=12%3A00%3A01': [
        { sequential_id: 3, timestamp: Date.UTC(2025, 0, 1, 12) },
        { sequential_id: 2, timestamp: Date.UTC(2025, 0, 1) },
      ],
      'GET /v1/trades/ticks?market=KRW-BTC&count=500&days_ago=2': [
        { sequential_id: 1, timestamp: Date.UTC(2024, 11, 31, 22) },
      ],
    },
    returns: [{ id: '2' }, { id: '3' }],
  },
  'won go to the bank account': {
    // Won have an endpoint of their own, which gets neither address nor network; the demand for a
    // network must not apply here.
    call: (exchange) => exchange.withdraw('KRW', 5000, ''),
    dialogue: { 'POST /v1/withdraws/krw': { uuid: 'w1' } },
    body: { amount: '5000' },
  },
  'a deposit address is asked for under the own name of its network': {
    // The exchange's TRX is sent, but the result has the common name TRC20.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRX' }),
    dialogue: {
      'GET /v1/deposits/coin_address?currency=USDT&net_type=TRX': {
        currency: 'USDT',
        net_type: 'TRX',
        deposit_address: 'Tabc',
      },
    },
    returns: { network: 'TRC20', address: 'Tabc' },
  },
  'a new one takes a while': {
    // The answer reports success but holds no address, so returning it would give the caller an
    // address that does not exist yet.
    call: (exchange) => exchange.createDepositAddress('BTC'),
    dialogue: { 'POST /v1/deposits/generate_coin_address': { success: true, message: 'Generating' } },
    throws: new AddressPending(),
  },
  'an error is known by a part of its name': {
    // The name ends in "ask", the side of the order; matching the part before it covers such
    // endings.
    call: (exchange) => exchange.createOrder('BTC/KRW', 'market', 'sell', 2),
    dialogue: {
      'POST /v1/orders': reply({ status: 400, body: { error: { name: 'insufficient_funds_ask' } } }),
    },
    throws: new InsufficientFunds(),
  },
});
