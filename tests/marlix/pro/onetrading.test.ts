/*
 * Checks onetrading against scripted frames on one address that serves both public and private
 * channels. The helpers build the subscriptions and the pushes, and each case states which calls
 * are made and what they return or throw. Successive calls share the state of one exchange
 * instance: the markets already subscribed, the login, the books, the balances and the orders.
 * Many cases therefore show by a frame that is absent from the script that nothing was sent twice.
 */
import { AuthenticationError, ExchangeError, NotSupported } from '../../../marlix/base/errors.ts';
import { onetrading } from '../../../marlix/pro/onetrading.ts';
import { inTurn, testStreams } from '../streamingHarness.ts';

const url = 'wss://streams.onetrading.com/';
const markets = [
  { id: 'BTC_EUR', symbol: 'BTC/EUR' },
  { id: 'ETH_EUR', symbol: 'ETH/EUR' },
];
const time = '2025-01-01T00:00:00Z';

/**
 * The instrument codes are the full list of the channel, and their order is expected as well.
 */
const tickers = (type: string, ...instrument_codes: string[]) => ({
  sends: { type, channels: [{ name: 'MARKET_TICKER', price_points_mode: 'INLINE', instrument_codes }] },
});
const tick = (instrument: string, last_price: string) => ({
  gets: { type: 'MARKET_TICKER_UPDATES', time, ticker_updates: [{ instrument, last_price }] },
});
const books = (depth: number) => ({
  sends: { type: 'SUBSCRIBE', channels: [{ name: 'ORDER_BOOK', depth, instrument_codes: ['BTC_EUR'] }] },
});
/**
 * The extra fields come last, so a case can replace the common time with its own.
 */
const book = (type: string, more: object) => ({
  gets: { type: `ORDER_BOOK_${type}`, instrument_code: 'BTC_EUR', time, ...more },
});
const minutes = (period: number) => ({
  instrument_code: 'BTC_EUR',
  time_granularity: { unit: 'MINUTES', period },
});
const candle = (period: number, close: string) => ({
  gets: {
    type: 'CANDLESTICK',
    instrument_code: 'BTC_EUR',
    granularity: { unit: 'MINUTES', period },
    time,
    open: '1',
    high: '9',
    low: '1',
    close,
    volume: '5',
  },
});

const login = { sends: { type: 'AUTHENTICATE', api_token: 'key' } };
const authenticated = { gets: { type: 'AUTHENTICATED' } };
const trading = { sends: { type: 'SUBSCRIBE', bp_remaining_quota: 200, channels: [{ name: 'TRADING' }] } };
/**
 * Serves twice: as the parameters of a watch call and as a part of the frames, since the
 * parameters are passed on into both the login and the subscription.
 */
const ofHistory = { channel: 'ACCOUNT_HISTORY' };
const history = [
  { sends: { ...login.sends, ...ofHistory } },
  authenticated,
  { sends: { ...trading.sends, channels: [{ name: 'ACCOUNT_HISTORY' }], ...ofHistory } },
];
const update = (type: string, more: object) => ({
  gets: { type: 'ACCOUNT_UPDATE', update: { type, time, ...more } },
});
const ofOrder = { order_id: 'o1', instrument_code: 'BTC_EUR', side: 'BUY' };
const placed = {
  gets: {
    type: 'ACTIVE_ORDERS_SNAPSHOT',
    orders: [{ order: { ...ofOrder, type: 'LIMIT', price: '100', amount: '2', status: 'OPEN' } }],
  },
};

testStreams(onetrading, { apiKey: 'key' }, markets, {
  'a channel names all its markets whenever one comes to it': {
    // The second market is added with UPDATE_SUBSCRIPTION, which repeats the first one. The third
    // call sends nothing, as its market is already in the list, and it waits for a new price of
    // 120.
    call: async (exchange) => [
      await exchange.watchTicker('BTC/EUR'),
      await exchange.watchTicker('ETH/EUR'),
      await exchange.watchTickers(['BTC/EUR']),
    ],
    streams: {
      [url]: [
        tickers('SUBSCRIBE', 'BTC_EUR'),
        tick('BTC_EUR', '110'),
        tickers('UPDATE_SUBSCRIPTION', 'BTC_EUR', 'ETH_EUR'),
        tick('ETH_EUR', '9'),
        tick('BTC_EUR', '120'),
      ],
    },
    returns: [
      { symbol: 'BTC/EUR', last: 110, datetime: '2025-01-01T00:00:00.000Z' },
      { symbol: 'ETH/EUR', last: 9 },
      { 'BTC/EUR': { last: 120 } },
    ],
  },
  'without symbols the tickers are those of all markets': {
    // The instrument XYZ_EUR belongs to no known market, so its price is skipped and the call
    // resolves with the next one. Only the market that changed is in the result.
    call: (exchange) => exchange.watchTickers(),
    streams: {
      [url]: [tickers('SUBSCRIBE', 'BTC_EUR', 'ETH_EUR'), tick('XYZ_EUR', '1'), tick('ETH_EUR', '9')],
    },
    returns: { 'ETH/EUR': { last: 9 } },
  },
  'a book begins with its snapshot and follows its changes': {
    // The change before the snapshot has no book to apply to and is dropped. Later the amount 0
    // removes the bid at 99, and the ask at 100.5 is sorted in before 101. The time is then in
    // nanoseconds and is cut to the milliseconds 1735689600123.
    call: async (exchange) => {
      await exchange.watchOrderBook('BTC/EUR');
      return exchange.watchOrderBook('BTC/EUR');
    },
    streams: {
      [url]: [
        books(0),
        book('UPDATE', { changes: [['BUY', '1', '1']] }),
        book('SNAPSHOT', {
          bids: [
            ['99', '1'],
            ['98', '2'],
          ],
          asks: [['101', '1']],
        }),
        book('UPDATE', {
          time: '1735689600123456789',
          changes: [
            ['BUY', '99', '0'],
            ['SELL', '100.5', '3'],
          ],
        }),
      ],
    },
    returns: {
      symbol: 'BTC/EUR',
      timestamp: 1735689600123,
      bids: [[98, 2]],
      asks: [
        [100.5, 3],
        [101, 1],
      ],
    },
  },
  'a change on no side is refused': {
    // A snapshot without bids and asks is accepted as an empty book, so the first call succeeds
    // and the second one meets the faulty change.
    call: (exchange) =>
      exchange.watchOrderBook('BTC/EUR', 5).then(() => exchange.watchOrderBook('BTC/EUR', 5)),
    streams: { [url]: [books(5), book('SNAPSHOT', {}), book('UPDATE', { changes: [['HOLD', '1', '1']] })] },
    throws: new NotSupported('onetrading watchOrderBook () received unknown change type ["HOLD","1","1"]'),
  },
  'candles of a second timeframe come beside those of the first': {
    // Both timeframes stay in one subscription, and the granularity of a frame decides which of
    // them the candle belongs to. The months of Date.UTC count from 0.
    call: async (exchange) => [
      await exchange.watchOHLCV('BTC/EUR'),
      await exchange.watchOHLCV('BTC/EUR', '5m'),
    ],
    streams: {
      [url]: [
        { sends: { type: 'SUBSCRIBE', channels: [{ name: 'CANDLESTICKS', properties: [minutes(1)] }] } },
        candle(1, '2'),
        {
          sends: {
            type: 'UPDATE_SUBSCRIPTION',
            channels: [{ name: 'CANDLESTICKS', properties: [minutes(1), minutes(5)] }],
          },
        },
        candle(5, '4'),
      ],
    },
    returns: [[[Date.UTC(2025, 0, 1), 1, 9, 1, 2, 5]], [[Date.UTC(2025, 0, 1), 1, 9, 1, 4, 5]]],
  },
  'private streams share one login and one subscription; a frame with balances has the account asked': {
    // The one order frame serves orders and trades: 2 - 1.5 = 0.5 is filled, and the status FILL
    // leaves the order open. The amount of 7 in its balances is not used. It only causes a second
    // request to the account, whose answer of 0.5 free and 0.5 used is what counts.
    call: async (exchange) => {
      const [balance, orders, trades] = await Promise.all([
        exchange.watchBalance(),
        exchange.watchOrders(),
        exchange.watchMyTrades(),
      ]);
      return [balance, orders, trades, await exchange.watchBalance()];
    },
    dialogue: {
      'GET /fast/v1/account/balances': inTurn(
        { balances: [{ currency_code: 'BTC', available: '1', locked: '0' }] },
        { balances: [{ currency_code: 'BTC', available: '0.5', locked: '0.5' }] },
      ),
    },
    streams: {
      [url]: [
        login,
        authenticated,
        trading,
        {
          gets: {
            event: 'ORDER',
            ...ofOrder,
            status: 'FILL',
            time: '1735689600123456789',
            amount: '2',
            remaining: '1.5',
            trade_id: 't1',
            matched_amount: '0.5',
            matched_price_avg: '99',
            matched_as: 'MAKER',
            fee: '0.1',
            fee_currency: 'EUR',
            bals: [{ c: 'BTC', a: '7' }],
          },
        },
      ],
    },
    returns: [
      { BTC: { free: 1, used: 0 } },
      [{ id: 'o1', status: 'open', filled: 0.5, timestamp: 1735689600123 }],
      [{ id: 't1', order: 'o1', price: 99, amount: 0.5, takerOrMaker: 'maker', fee: { cost: 0.1 } }],
      { BTC: { free: 0.5, used: 0.5 } },
    ],
  },
  'a balance follows the changes that another channel tells': {
    settings: { options: { watchBalance: { fetchBalanceSnapshot: false } } },
    // With the snapshot over REST switched off, the first balance comes from the stream. The new
    // order then moves 200 EUR from free to used, 300 = 100 + 200, and BTC, which the update does
    // not name, stays.
    call: async (exchange) => {
      const [balance, orders] = await Promise.all([
        exchange.watchBalance(ofHistory),
        exchange.watchOrders(undefined, undefined, undefined, ofHistory),
      ]);
      return [balance, orders, await exchange.watchBalance(ofHistory)];
    },
    streams: {
      [url]: [
        ...history,
        {
          gets: {
            type: 'BALANCES_SNAPSHOT',
            balances: [
              { currency_code: 'BTC', available: '1', locked: '0' },
              { currency_code: 'EUR', available: '300', locked: '0' },
            ],
          },
        },
        placed,
        update('ORDER_CREATED', {
          order: ofOrder,
          locked: { currency_code: 'EUR', new_available: '100', new_locked: '200' },
        }),
      ],
    },
    returns: [
      { EUR: { free: 300, total: 300 } },
      [{ id: 'o1', status: 'open', type: 'limit' }],
      { BTC: { total: 1 }, EUR: { free: 100, used: 200, total: 300 } },
    ],
  },
  'a settled trade and the end of an order leave its other fields as they were': {
    call: async (exchange) => {
      const orders = () => exchange.watchOrders('BTC/EUR', undefined, undefined, ofHistory);
      // The trades are asked for before the orders are awaited, so this call is already waiting
      // when the settled trade arrives during the second call for orders.
      const trades = exchange.watchMyTrades('BTC/EUR', undefined, undefined, ofHistory);
      await orders();
      // The trade has a price of 99 and an amount of 0.5, which must not replace the 100 and 2 of
      // the order. The copy made below keeps this state before the order changes again. The
      // rejection of an unknown order wakes no call, and an end with nothing filled means
      // canceled.
      const [settled] = await orders();
      return [{ ...settled }, await trades, await orders()];
    },
    streams: {
      [url]: [
        ...history,
        placed,
        update('TRADE_SETTLED', { ...ofOrder, trade_id: 't1', price: '99', amount: '0.5' }),
        update('ORDER_REJECTED', { order_id: 'of another market' }),
        update('ORDER_CLOSED', { order_id: 'o1', filled_amount: '0.0' }),
      ],
    },
    returns: [
      { id: 'o1', type: 'limit', price: 100, amount: 2, status: 'open' },
      [{ id: 't1', order: 'o1', price: 99, amount: 0.5 }],
      [{ id: 'o1', type: 'limit', price: 100, amount: 2, status: 'canceled' }],
    ],
  },
  'an order that is filled is closed': {
    // The status is read at once, because the second frame may change the same order. FILL with
    // 0.5 remaining is still open; only FILLED_FULLY closes it.
    call: async (exchange) => [
      (await exchange.watchOrders('BTC/EUR'))[0]!.status,
      await exchange.watchOrders('BTC/EUR'),
    ],
    streams: {
      [url]: [
        login,
        authenticated,
        trading,
        { gets: { event: 'ORDER', ...ofOrder, status: 'FILL', amount: '2', remaining: '0.5' } },
        { gets: { type: 'DONE', ...ofOrder, status: 'FILLED_FULLY', amount: '2', remaining: '0' } },
      ],
    },
    returns: ['open', [{ id: 'o1', status: 'closed', filled: 2 }]],
  },
  'an order may end without being filled': {
    // The filled amount is what no longer remains, 2 - 0.5 = 1.5, and it is kept although the
    // order counts as rejected.
    call: (exchange) => exchange.watchOrders('BTC/EUR'),
    streams: {
      [url]: [
        login,
        authenticated,
        trading,
        { gets: { type: 'DONE', ...ofOrder, status: 'SELF_TRADE', amount: '2', remaining: '0.5' } },
      ],
    },
    returns: [{ id: 'o1', side: 'buy', status: 'rejected', filled: 1.5 }],
  },
  'after a refused login the next call logs in again': {
    // The refusal has an error but no type, and its raw text becomes the message. The failed login
    // must be forgotten, or the second call would wait on it instead of sending a new one.
    call: async (exchange) => {
      const refusal = await exchange.watchMyTrades().catch((error) => error);
      return [refusal.message, refusal instanceof ExchangeError, await exchange.watchOrders()];
    },
    streams: { [url]: [login, { gets: { error: 'INVALID_TOKEN' } }, login, authenticated, trading, placed] },
    returns: ['onetrading {"error":"INVALID_TOKEN"}', true, [{ id: 'o1' }]],
  },
  'after an error only the subscription that was not confirmed goes out again': {
    // The error names no channel, so it fails what is unconfirmed. The ticker was confirmed before
    // it and still runs, so the second round sends only the book request and then gets its price
    // from the old subscription.
    call: async (exchange) => {
      const both = () => Promise.all([exchange.watchTicker('BTC/EUR'), exchange.watchOrderBook('BTC/EUR')]);
      return both().catch(both);
    },
    streams: {
      [url]: [
        tickers('SUBSCRIBE', 'BTC_EUR'),
        books(0),
        { gets: { type: 'SUBSCRIPTIONS', channels: [{ name: 'MARKET_TICKER' }] } },
        { gets: { error: 'TRY_AGAIN' } },
        books(0),
        book('SNAPSHOT', { bids: [['99', '1']] }),
        tick('BTC_EUR', '110'),
      ],
    },
    returns: [{ last: 110 }, { bids: [[99, 1]] }],
  },
  'without a key nothing is sent': {
    // The credential is checked before a connection is opened, so the script has no stream at all.
    call: (exchange) => exchange.watchBalance(),
    settings: { apiKey: '' },
    streams: {},
    throws: new AuthenticationError('onetrading requires "apiKey" credential'),
  },
});
