/*
 * Tests the luno adapter against scripted HTTP answers. The first group loads markets and
 * currencies from the dialogue; the second is handed one market and turns to orders, trades,
 * addresses, the ledger and errors. Most requests carry their parameters in the query, so the keys
 * of a dialogue already state what must be sent.
 */
import {
  AuthenticationError,
  ExchangeError,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { luno } from '../../../marlix/exchanges/luno/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The exchange calls bitcoin XBT and callers say BTC, so requests and answers have to be
 * translated both ways. Amounts have four decimals and prices two.
 */
const markets = [
  { id: 'XBTZAR', symbol: 'BTC/ZAR', baseId: 'XBT', precision: { amount: 0.0001, price: 0.01 } },
];
/**
 * Two accounts in one currency. Unconfirmed money counts as used: 1 + 0.5 is used, 3 + 0.5 + 4 =
 * 7.5 is the total, and 6 is free. The ledger cases expect account 2 to be read.
 */
const accounts = {
  balance: [
    { account_id: '1', asset: 'XBT', balance: '3', reserved: '1', unconfirmed: '0.5' },
    { account_id: '2', asset: 'XBT', balance: '4', reserved: '0', unconfirmed: '0' },
  ],
};
/**
 * Builds the call for a ledger case. With no rows named, a limit of 50 asks for rows -50 to 0.
 * From min_row 1, a limit of 100 lowers max_row from 500 to 101. A span of 1001 rows is refused
 * after the balance has been read, but before the transactions are requested.
 */
const ledgerOf = (limit: number | undefined, params: Dict) => (exchange: luno) =>
  exchange.fetchLedger('BTC', undefined, limit, params);

testAdapter(luno, credentials, undefined, {
  'currencies are told by their networks; the accounts of one currency add up': {
    // The balance is awaited first, so markets and currencies are filled when they are spread. A
    // scale is a count of decimals: 4 gives the step 0.0001 and 0 gives 1.
    call: async (exchange) => ({
      balance: await exchange.fetchBalance(),
      ...exchange.markets,
      ...exchange.currencies,
    }),
    dialogue: {
      'GET https://api.luno.com/api/1/send/networks': { data: [{ name: 'Bitcoin', native_currency: 'XBT' }] },
      'GET /api/exchange/1/markets': {
        markets: [
          {
            market_id: 'XBTZAR',
            base_currency: 'XBT',
            counter_currency: 'ZAR',
            trading_status: 'ACTIVE',
            volume_scale: 4,
            price_scale: 0,
          },
        ],
      },
      'GET /api/1/balance': accounts,
    },
    headers: { authorization: `Basic ${Buffer.from('key:secret').toString('base64')}` },
    returns: {
      'BTC/ZAR': { active: true, precision: { amount: 0.0001, price: 1 } },
      BTC: { id: 'XBT', networks: { Bitcoin: { id: 'Bitcoin' } } },
      balance: { BTC: { free: 6, used: 1.5, total: 7.5 } },
    },
  },
  'the markets load without the networks, but not after a refused login': {
    // The argument true forces a reload; without it the later calls could use what is loaded and
    // never meet the other answers. The statuses 400 and 403 just leave the networks out, while
    // 401 means that the login itself is wrong and must reach the caller.
    call: async (exchange) => {
      await exchange.loadMarkets();
      await exchange.loadMarkets(true);
      await exchange.loadMarkets(true);
    },
    dialogue: {
      'GET /api/1/send/networks': inTurn(
        reply({ status: 400, body: { error: 'no currency', error_code: 'ErrInvalidCurrency' } }),
        reply({ status: 403, body: { error: 'not for you', error_code: 'ErrUnauthorised' } }),
        reply({ status: 401, body: { error: 'no such key' } }),
      ),
      'GET /api/exchange/1/markets': { markets: [] },
    },
    throws: new AuthenticationError('luno {"error":"no such key"}'),
  },
});

testAdapter(luno, credentials, markets, {
  'an order travels in the query': {
    // The amount is cut, from 2.00019 to 2.0001, so that no more is sold than asked. The price is
    // rounded, from 10.126 to 10.13. The request has an empty body.
    call: (exchange) => exchange.createOrder('BTC/ZAR', 'limit', 'sell', 2.00019, 10.126),
    dialogue: { 'POST /api/1/postorder?pair=XBTZAR&volume=2.0001&price=10.13&type=ASK': { order_id: 'o1' } },
    body: '',
    returns: { id: 'o1' },
  },
  'a limit order can end at once, or only rest in the book': {
    // FOK travels as time_in_force, but PO turns into post_only=true and sends no time in force.
    call: async (exchange) => {
      await exchange.createOrder('BTC/ZAR', 'limit', 'buy', 2, 10, { timeInForce: 'FOK' });
      await exchange.createOrder('BTC/ZAR', 'limit', 'buy', 2, 10, { timeInForce: 'PO' });
    },
    dialogue: {
      'POST /api/1/postorder?pair=XBTZAR&volume=2&price=10&type=BID&time_in_force=FOK': { order_id: 'o1' },
      'POST /api/1/postorder?pair=XBTZAR&volume=2&price=10&type=BID&post_only=true': { order_id: 'o2' },
    },
  },
  'the amount of a market buy is money, and is cut like a cost': {
    // The 50.1299 is in ZAR, so it gets the two decimals of the price and not the four of the
    // amount. It is cut to 50.12, since rounding up would spend more than allowed. This endpoint
    // says BUY where the limit order says BID.
    call: (exchange) =>
      exchange.createOrder('BTC/ZAR', 'market', 'buy', 50.1299, undefined, { clientOrderId: 'c1' }),
    dialogue: {
      'POST /api/1/marketorder?pair=XBTZAR&type=BUY&counter_volume=50.12&client_order_id=c1': {
        order_id: 'o1',
      },
    },
  },
  'so it must not come with a price': {
    // A price suggests that the caller means 2 BTC at 10, whereas the adapter would spend 2 ZAR.
    // Nothing may be sent in that case.
    call: (exchange) => exchange.createOrder('BTC/ZAR', 'market', 'buy', 2, 10),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a cancel that did not succeed': {
    // The refusal stands in the body alone, so the success field has to be read.
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'POST /api/1/stoporder?order_id=o1': { success: false } },
    throws: new ExchangeError('luno {"success":false}'),
  },
  'the fee of an order is the one that is not zero': {
    // The text '0.00' is truthy, so the fees must be compared as numbers. The fee in the base
    // currency is the one charged, hence BTC. Remaining is 2 - 0.5 = 1.5.
    call: (exchange) => exchange.fetchOrder('o1'),
    dialogue: {
      'GET /api/1/orders/o1': {
        order_id: 'o1',
        pair: 'XBTZAR',
        type: 'BID',
        state: 'PENDING',
        limit_volume: '2',
        base: '0.5',
        fee_base: '0.001',
        fee_counter: '0.00',
      },
    },
    returns: { status: 'open', side: 'buy', remaining: 1.5, fee: { cost: 0.001, currency: 'BTC' } },
  },
  'so is that of a trade, whose role follows from the side of the taker': {
    // is_buy tells what the taker did. An own sale against a buying taker was the maker's; an own
    // purchase with the same flag was the taker's.
    call: (exchange) => exchange.fetchMyTrades('BTC/ZAR'),
    dialogue: {
      'GET /api/1/listtrades?pair=XBTZAR&sort_desc=true': {
        trades: [
          { order_id: 'o1', type: 'ASK', is_buy: true, fee_base: '0.00', fee_counter: '0.2' },
          { order_id: 'o2', type: 'BID', is_buy: true },
        ],
      },
    },
    returns: [
      { side: 'sell', takerOrMaker: 'maker', fee: { cost: 0.2, currency: 'ZAR' } },
      { side: 'buy', takerOrMaker: 'taker' },
    ],
  },
  'the newest own trades end where they are to; from a start on, the oldest come and later ones are cut': {
    // The parameter before excludes its own moment, so an end of 3 is sent as 4. With a start the
    // request carries no end, and the trade at 4 is removed after it arrives.
    call: async (exchange) => [
      await exchange.fetchMyTrades('BTC/ZAR', undefined, 5, { until: 3 }),
      await exchange.fetchMyTrades('BTC/ZAR', 1, 5, { until: 3 }),
    ],
    dialogue: {
      'GET /api/1/listtrades?pair=XBTZAR&limit=5&sort_desc=true&before=4': { trades: [] },
      'GET /api/1/listtrades?pair=XBTZAR&since=1&limit=5': {
        trades: [2, 4].map((timestamp) => ({ sequence: timestamp, timestamp, order_id: 'o1' })),
      },
    },
    returns: [[], [{ id: '2' }]],
  },
  'a list holds up to 1000 orders, and reaches as far back as it can for those from a time on': {
    // The limit of 5000 is lowered to 1000, and orders: null counts as an empty list. The request
    // cannot name the start, so the order from time 1 is filtered out here. COMPLETE alone does
    // not mean filled: 2 of 3 is a canceled order with 1 remaining, 3 of 3 a closed one.
    call: async (exchange) => [
      await exchange.fetchOpenOrders('BTC/ZAR', undefined, 5000),
      await exchange.fetchClosedOrders('BTC/ZAR', 2),
    ],
    dialogue: {
      'GET /api/1/listorders?state=PENDING&pair=XBTZAR&limit=1000': { orders: null },
      'GET /api/1/listorders?state=COMPLETE&pair=XBTZAR&limit=1000': {
        orders: [3, 2, 1].map((time) => ({
          order_id: `o${time}`,
          pair: 'XBTZAR',
          creation_timestamp: time,
          state: 'COMPLETE',
          limit_volume: '3',
          base: String(time),
        })),
      },
    },
    returns: [
      [],
      [
        { id: 'o2', status: 'canceled', remaining: 1 },
        { id: 'o3', status: 'closed' },
      ],
    ],
  },
  "the name of an address is the user's own, its tag stands among the further entries": {
    // 'Savings' must not be returned as the tag. The first further entry merely repeats the
    // address, so the tag is taken from the second.
    call: (exchange) => exchange.fetchDepositAddress('BTC'),
    dialogue: {
      'GET /api/1/funding_address?asset=XBT': {
        address: 'r1',
        name: 'Savings',
        address_meta: [
          { label: 'Address', value: 'r1' },
          { label: 'XRP Tag', value: '4711' },
        ],
      },
    },
    returns: { address: 'r1', tag: '4711' },
  },
  'its network is a number': {
    call: (exchange) => exchange.createDepositAddress('BTC', { network: 3 }),
    dialogue: { 'POST /api/1/funding_address?asset=XBT&network=3': { address: 'r1' } },
    returns: { address: 'r1' },
  },
  'a name is refused': {
    // The refusal happens before a request, so no address is fetched for a network other than the
    // one meant.
    call: (exchange) => exchange.fetchDepositAddress('BTC', { network: 'ERC20' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the ledger counts back from the newest row, and tells reserved money from booked': {
    call: ledgerOf(50, {}),
    dialogue: {
      'GET /api/1/balance': accounts,
      'GET /api/1/accounts/2/transactions?min_row=-50&max_row=0': {
        transactions: [
          { balance: '5', balance_delta: '0', available_delta: '-1', description: 'Reserved 1 for order o1' },
          { balance: '5', balance_delta: '0', available_delta: '1', description: 'Released 1' },
          { balance: '4', balance_delta: '-1', available_delta: '0', description: 'Bitcoin send fee' },
        ],
      },
    },
    returns: [
      { type: 'reserved', referenceId: 'o1', status: 'pending', direction: 'out', amount: 1, before: 5 },
      { type: 'released', status: 'canceled', direction: 'in', before: 5, after: 5 },
      { type: 'fee', status: 'ok', direction: 'out', amount: 1, before: 5, after: 4 },
    ],
  },
  'a limit shortens rows that count from the start': {
    call: ledgerOf(100, { min_row: 1, max_row: 500 }),
    dialogue: {
      'GET /api/1/balance': accounts,
      'GET /api/1/accounts/2/transactions?min_row=1&max_row=101': { transactions: [] },
    },
  },
  'a history is read back by the numbers of its rows': {
    // The first page takes the newest 1000 rows. Its oldest is row 2, still later than the start,
    // so reading goes on although the page was not full. Row numbers begin at 1 and max_row is not
    // included, hence 1 to 2 for the single row left. The result runs from oldest to newest.
    call: (exchange) => exchange.fetchLedger('BTC', 17e11, undefined, { paginate: true }),
    dialogue: {
      'GET /api/1/balance': accounts,
      'GET /api/1/accounts/2/transactions?min_row=-1000&max_row=0': {
        transactions: [6, 5, 4, 3, 2].map((row) => ({ row_index: row, timestamp: 17e11 + row })),
      },
      'GET /api/1/accounts/2/transactions?min_row=1&max_row=2': {
        transactions: [{ row_index: 1, timestamp: 17e11 }],
      },
    },
    returns: [1, 2, 3, 4, 5, 6].map((row) => ({ id: String(row) })),
  },
  'past public trades are read on from the moment of the newest one, for a day at the most': {
    // The start of 1 is moved up to a day ago, less a minute and plus one millisecond of overlap.
    // The next request begins 1 ms before the newest trade, at now - 79,200,000, so others of that
    // same moment are not lost. Sequence 9 therefore comes twice and is kept once.
    call: (exchange) => exchange.fetchTrades('BTC/ZAR', 1, undefined, { paginate: true }),
    dialogue: {
      [`GET /api/1/trades?pair=XBTZAR&since=${now - 86_340_001}`]: {
        trades: [2, 1, 1, 1, 1].map((hour, index) => ({
          sequence: 9 - index,
          timestamp: now - 86_400_000 + hour * 3_600_000,
        })),
      },
      [`GET /api/1/trades?pair=XBTZAR&since=${now - 79_200_001}`]: {
        trades: [
          { sequence: 10, timestamp: now - 79_200_000 },
          { sequence: 9, timestamp: now - 79_200_000 },
        ],
      },
    },
    returns: [5, 6, 7, 8, 9, 10].map((sequence) => ({ id: String(sequence) })),
  },
  'too many rows': {
    call: ledgerOf(undefined, { min_row: 0, max_row: 1001 }),
    dialogue: { 'GET /api/1/balance': accounts },
    throws: new ExchangeError("luno fetchLedger() requires the params 'max_row' - 'min_row' <= 1000"),
  },
  'an error may come with the status 200': {
    // The HTTP status shows no failure here, so the body has to be searched for an error. A depth
    // of 100 is served by the endpoint for the top of the book.
    call: (exchange) => exchange.fetchOrderBook('BTC/ZAR', 100),
    dialogue: { 'GET /api/1/orderbook_top?pair=XBTZAR': { error: 'Invalid market' } },
    throws: new ExchangeError('luno {"error":"Invalid market"}'),
  },
});
