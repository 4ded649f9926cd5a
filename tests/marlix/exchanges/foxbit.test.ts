/*
 * Checks the foxbit adapter against scripted answers: how it signs requests, names order types and
 * networks, and reads orders, fees and balances. The first suite loads markets and currencies from
 * the dialogue, while the second is given one market and scripts just the requests of the call.
 * `signed` computes the headers for a request text, and `orderBody` is that text for one order. As
 * the signature covers the exact characters, the order of the JSON keys is part of what is
 * checked.
 */
import { createHmac } from 'node:crypto';
import { InsufficientFunds, InvalidAddress, InvalidOrder } from '../../../marlix/base/errors.ts';
import { foxbit } from '../../../marlix/exchanges/foxbit/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The exchange writes its ids in lower case, and requests must use these, not the unified codes.
 */
const markets = [{ id: 'usdtbrl', symbol: 'USDT/BRL', baseId: 'usdt', quoteId: 'brl' }];
/**
 * The signed text is the timestamp followed by method, path, query and body without separators.
 * The timestamp in the header has to be the same one.
 */
const signed = (text: string) => ({
  'x-fb-access-key': 'key',
  'x-fb-access-timestamp': String(now),
  'x-fb-access-signature': createHmac('sha256', 'secret').update(`${now}${text}`).digest('hex'),
});
/**
 * Kept as a string and not an object, because parsing it would hide a change in key order that
 * alters the signature.
 */
const orderBody =
  '{"market_symbol":"usdtbrl","side":"BUY","type":"STOP_LIMIT","time_in_force":"IOC","stop_price":"9","quantity":"2","price":"10.13"}';

testAdapter(foxbit, credentials, undefined, {
  'precisions are counts of places, and a network may open what its currency closes': {
    // The balance is awaited first so that markets and currencies are loaded when they are read.
    // `precision: 8` stays 8 and does not become 1e-8. The currency has no status of its own, but
    // its network accepts deposits, which makes `deposit` true. The network in turn takes the
    // minimum 0.001 from the currency.
    call: async (exchange) => ({
      balance: await exchange.fetchBalance(),
      ...exchange.markets,
      ...exchange.currencies,
    }),
    dialogue: {
      'GET https://api.foxbit.com.br/rest/v3/currencies': {
        data: [
          {
            symbol: 'btc',
            precision: 8,
            withdraw_info: { min_amount: '0.001' },
            networks: [
              { code: 'bitcoin', deposit_info: { status: 'ENABLED' }, withdraw_info: { fee: '0.1' } },
            ],
          },
        ],
      },
      'GET /rest/v3/markets': {
        data: [
          { symbol: 'btcbrl', base: { symbol: 'btc', precision: 8 }, quote: { symbol: 'brl', precision: 2 } },
        ],
      },
      'GET /rest/v3/accounts': {
        data: [{ currency_symbol: 'btc', balance: '3', balance_available: '2', balance_locked: '1' }],
      },
    },
    headers: signed('GET/rest/v3/accounts'),
    returns: {
      'BTC/BRL': { id: 'btcbrl', precision: { amount: 8, price: 2, cost: 2 } },
      BTC: {
        deposit: true,
        withdraw: false,
        networks: { BTC: { fee: 0.1, limits: { withdraw: { min: 0.001 } } } },
      },
      balance: { BTC: { free: 2, used: 1, total: 3 } },
    },
  },
});

testAdapter(foxbit, credentials, markets, {
  'a trigger chooses the type that waits; the body is signed': {
    // The type given is `limit`; the trigger price of 9 turns it into `STOP_LIMIT`. The price
    // 10.126 is rounded to 10.13.
    call: (exchange) =>
      exchange.createOrder('USDT/BRL', 'limit', 'buy', 2, 10.126, { triggerPrice: 9, timeInForce: 'ioc' }),
    dialogue: { 'POST /rest/v3/orders': { id: 7 } },
    body: orderBody,
    headers: signed(`POST/rest/v3/orders${orderBody}`),
    returns: { id: '7', symbol: 'USDT/BRL' },
  },
  'our word for a kind of market does not replace the type of an order or of a cancel': {
    // The exchange has a `type` field in both requests, so a param of that name could overwrite
    // `LIMIT` or `ALL`. The first body is checked inside its reply, the second by `body`.
    call: async (exchange) => [
      await exchange.createOrder('USDT/BRL', 'limit', 'buy', 2, 10, { type: 'spot' }),
      await exchange.cancelAllOrders(undefined, { type: 'spot' }),
    ],
    dialogue: {
      'POST /rest/v3/orders': reply({ expects: { body: /"type":"LIMIT"/ }, body: { id: 7 } }),
      'PUT /rest/v3/orders/cancel': {},
    },
    body: { type: 'ALL' },
  },
  'a type that waits needs a trigger': {
    // Refused before any request, since the exchange would get a waiting order with nothing to
    // wait for.
    call: (exchange) => exchange.createOrder('USDT/BRL', 'stop_limit', 'buy', 2, 10),
    dialogue: {},
    throws: new InvalidOrder('Invalid order type: STOP_LIMIT. Must have triggerPrice.'),
  },
  'the entries of a batch are built like single orders, and a refused one stays in the result': {
    // An instant order sends its size as `amount`, rounded from 5.126 to 5.13, where a limit order
    // uses `quantity`. `PO` becomes `post_only` and no time in force. The refused entry keeps its
    // place, so results still line up with the orders given.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: 'USDT/BRL', type: 'instant', side: 'buy', amount: 5.126, params: { clientOrderId: 'a' } },
        {
          symbol: 'USDT/BRL',
          type: 'limit',
          side: 'sell',
          amount: 2,
          price: 9,
          params: { timeInForce: 'PO' },
        },
      ]),
    dialogue: { 'POST /rest/v3/orders/batch': { data: [{ id: 7 }, { error: { code: 4002 } }] } },
    body: {
      data: [
        { market_symbol: 'usdtbrl', side: 'BUY', type: 'INSTANT', amount: '5.13', client_order_id: 'a' },
        { market_symbol: 'usdtbrl', side: 'SELL', type: 'LIMIT', post_only: true, quantity: '2', price: '9' },
      ],
    },
    returns: [{ id: '7' }, { status: 'rejected' }],
  },
  'the price of a replacement that waits is its trigger': {
    // The 9 goes out as `stop_price` and no `price` is sent. The result must carry the id of the
    // new order, 8, not that of the cancelled one.
    call: (exchange) => exchange.editOrder('7', 'USDT/BRL', 'stop_market', 'sell', 2, 9),
    dialogue: { 'POST /rest/v3/orders/cancel-replace': { cancel: { id: 7 }, create: { id: 8 } } },
    body: {
      mode: 'ALLOW_FAILURE',
      cancel: { type: 'ID', id: 7 },
      create: { type: 'STOP_MARKET', side: 'SELL', market_symbol: 'usdtbrl', quantity: '2', stop_price: '9' },
    },
    returns: { id: '8' },
  },
  'a stop is not replaced by a plain order': {
    // The old order is read first and turns out to be a `STOP_LIMIT`. The new type `limit` does
    // not wait even with a `stop_price` in the params, so the call stops before the replacement.
    call: (exchange) => exchange.editOrder('7', 'USDT/BRL', 'limit', 'sell', 2, 9, { stop_price: 9.4 }),
    dialogue: { 'GET /rest/v3/orders/by-order-id/7': { id: 7, type: 'STOP_LIMIT', stop_price: '9.5' } },
    throws: new InvalidOrder(),
  },
  'a query is signed without its escapes; an order costs what its filled part does': {
    // A start of 0 is a real time and must be sent, though it is falsy. The limit of 250 is cut to
    // a page of 100. `quantity` is what remains: 0.3 + 0.2 filled = 0.5. The cost is 0.2 * 9 = 1.8
    // with an average price, and 0.2 * 10 = 2 where the order price has to serve.
    call: (exchange) => exchange.fetchOpenOrders(undefined, 0, 250),
    dialogue: {
      'GET /rest/v3/orders?state=ACTIVE&start_time=1970-01-01T00%3A00%3A00.000Z&page_size=100': {
        data: [{ price_avg: '9' }, {}].map((average) => ({
          id: 7,
          market_symbol: 'usdtbrl',
          side: 'BUY',
          state: 'PARTIALLY_FILLED',
          price: '10',
          quantity: '0.3',
          quantity_executed: '0.2',
          fee_paid: '0.001',
          ...average,
        })),
      },
    },
    headers: signed('GET/rest/v3/ordersstate=ACTIVE&start_time=1970-01-01T00:00:00.000Z&page_size=100'),
    returns: [
      { status: 'open', amount: 0.5, remaining: 0.3, cost: 1.8, fee: { cost: 0.001, currency: 'USDT' } },
      { cost: 2 },
    ],
  },
  'public trades are asked for by their range': {
    // The same limit of 250 becomes 200 here, so this endpoint has a larger page than the orders.
    // Milliseconds are sent as ISO times.
    call: (exchange) => exchange.fetchTrades('USDT/BRL', 0, 250, { until: 1000 }),
    dialogue: {
      'GET /rest/v3/markets/usdtbrl/trades/history?start_time=1970-01-01T00%3A00%3A00.000Z&end_time=1970-01-01T00%3A00%3A01.000Z&page_size=200':
        {
          data: [],
        },
    },
  },
  'a withdrawal names its network in own words; its fee rate counts on what arrives': {
    // Of 5 sent, 4 arrive after the fee of 1, so the rate is 1 / 4 = 0.25 and not 0.2. The id is
    // read from `sn`.
    call: (exchange) => exchange.withdraw('USDT', 5, '0xabc', '77', { network: 'ERC20' }),
    dialogue: { 'POST /rest/v3/withdrawals': { sn: 'W1', amount: '5', fee: '1', state: 'SUBMITTED' } },
    body: {
      currency_symbol: 'usdt',
      amount: '5',
      destination_address: '0xabc',
      destination_tag: '77',
      network_code: 'erc20',
    },
    returns: { id: 'W1', type: 'withdrawal', status: 'pending', fee: { cost: 1, rate: 0.25 } },
  },
  'a deposit address is on the network asked for': {
    // The network is sent in the exchange's spelling and returned in the unified one.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'ERC20' }),
    dialogue: {
      'GET /rest/v3/deposits/address?currency_symbol=usdt&network_code=erc20': {
        address: '0xabc',
        network: { code: 'erc20' },
      },
    },
    returns: { currency: 'USDT', network: 'ERC20', address: '0xabc' },
  },
  'or is refused': {
    // The answer is for `erc20` although TRC20 was asked for. Returning it would let a caller send
    // funds over the wrong network.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: { 'GET /rest/v3/deposits/address?*': { address: '0xabc', network: { code: 'erc20' } } },
    throws: new InvalidAddress(),
  },
  'a debit in the ledger': {
    // The answer gives the balance after the entry. A debit of 5 that leaves 20 started from 25,
    // and the minus sign becomes the direction.
    call: (exchange) => exchange.fetchLedger('BRL'),
    dialogue: {
      'GET /rest/v3/accounts/brl/transactions': {
        data: [{ currency_symbol: 'brl', amount: '-5', balance: '20', reason_type: 'TRADING' }],
      },
    },
    returns: [{ direction: 'out', type: 'trade', amount: 5, before: 25, after: 20 }],
  },
  'the status has a service of its own': {
    // It lives on another host, so the address must not be built from the usual base.
    call: (exchange) => exchange.fetchStatus(),
    dialogue: {
      'GET https://metadata-v2.foxbit.com.br/api/status': {
        data: { attributes: { status: 'UNDER_MAINTENANCE' } },
      },
    },
    returns: { status: 'maintenance' },
  },
  'an error is known by its code, and tells its details': {
    // The code 4002 decides the class. In the text each detail is followed by a space, which
    // explains the one at the end.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /rest/v3/accounts': reply({
        status: 400,
        body: { error: { code: 4002, message: 'No funds', details: ['a', 'b'] } },
      }),
    },
    throws: new InsufficientFunds('foxbit No funds details: a b '),
  },
});
