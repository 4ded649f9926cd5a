/*
 * Runs okx, and at the end myokx, through scripted WebSocket conversations and checks the unified
 * results, the errors and the exact frames sent. The helpers build requests, confirmations and
 * pushes, and each case lists them per address: public, private or business. Private scripts begin
 * with a signed login, and order requests after it carry a running number. The calls of a case
 * share one exchange instance, so books, balances and positions left by one call are the starting
 * point of the next. Where `streams` is empty, the call has to be refused before anything is sent.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { myokx } from '../../../marlix/pro/myokx.ts';
import { okx } from '../../../marlix/pro/okx/index.ts';
import { credentials, markets } from '../exchanges/okx/fixtures.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const at = (path: string) => `wss://ws.okx.com/ws/v5/${path}`;
const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
const ts = '1735787045000';

const on = (channel: string, instId = 'BTC-USDT') => ({ channel, instId });
const subscribes = (...args: Dict[]) => ({ sends: { op: 'subscribe', args } });
/**
 * The unWatch methods return true once the confirmation has come, so the request and its
 * confirmation are kept together and spread into a script.
 */
const unsubscribed = (arg: Dict) => [
  { sends: { op: 'unsubscribe', args: [arg] } },
  { gets: { event: 'unsubscribe', arg } },
];
const push = (arg: Dict, ...data: unknown[]) => ({ gets: { arg, data } });
/**
 * Each bid is written as 'price amount'. An update fits when its prevSeqId equals the seqId of the
 * frame before it; the snapshots here have -1 there.
 */
const book = (action: string, prevSeqId: number, seqId: number, ...bids: string[]) => ({
  gets: {
    arg: on('books'),
    action,
    data: [{ prevSeqId, seqId, ts, bids: bids.map((bid) => bid.split(' ')) }],
  },
});
/**
 * Turning the levels into text at once fixes what the call returned, even if a later frame changes
 * the same book.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

const timestamp = String(Math.floor(now / 1000));
/**
 * The signature covers the timestamp in whole seconds, the method and the path, joined without
 * separators. The timestamp in the login frame has to be the same string, or the two would not
 * belong together.
 */
const sign = createHmac('sha256', 'secret').update(`${timestamp}GET/users/self/verify`).digest('base64');
const login = {
  sends: { op: 'login', args: [{ apiKey: 'key', passphrase: 'pass phrase', timestamp, sign }] },
};
const loggedIn = [login, { gets: { event: 'login', code: '0', msg: '' } }];

/**
 * The id is the frozen time with a counter behind it. The first order request after a login has
 * the number 2, and the next ones go up by one.
 */
const asks = (count: number, op: string, ...args: Dict[]) => ({ sends: { id: `${now}${count}`, op, args } });
const withDeadline = ({ sends }: { sends: Dict }) => ({ sends: { ...sends, expTime: String(now) } });
/**
 * Takes id and op from the frame that was sent, which is how the reply reaches the call that waits
 * for it.
 */
const reply = (code: string, ...data: Dict[]) => ({
  gets: ({ id, op }: Dict) => ({ id, op, code, msg: '', data }),
});
const purchase = { side: 'buy', ordType: 'limit', px: '100', sz: '1', tdMode: 'cross', clOrdId: 'c1' };
const anyOrders = { channel: 'orders', instType: 'ANY' };
const positions = { channel: 'positions', instType: 'ANY' };
/**
 * With posSide 'net' the sign of `pos` tells the side: '-2' is a short of 2 contracts and '3' a
 * long of 3.
 */
const netPosition = (pos: string) => ({ instId: 'BTC-USDT-SWAP', instType: 'SWAP', posSide: 'net', pos });
/**
 * The two margin modes of one market differ in mgnMode and posId alone, so a position cannot be
 * told apart by its market.
 */
const positionIn = (mgnMode: string, pos: string) => ({
  ...netPosition(pos),
  mgnMode,
  posId: `of-${mgnMode}`,
});
const ofSwap = { ...positions, instId: 'BTC-USDT-SWAP' };
const ofInverse = { ...positions, instId: 'BTC-USD-SWAP' };
const snapshotOf = (arg: Dict) => ({
  gets: { arg, eventType: 'snapshot', curPage: 1, lastPage: true, data: [] },
});
const snapshot = (curPage: number, lastPage: boolean, ...data: Dict[]) => ({
  gets: { arg: positions, eventType: 'snapshot', curPage, lastPage, data },
});
/**
 * Each coin is written as 'BTC 1', and its whole equity is available. The terms come after `arg`,
 * so a case can replace `arg` to narrow the frame to one coin.
 */
const wallet = (terms: Dict, ...coins: string[]) => ({
  gets: {
    arg: { channel: 'account' },
    ...terms,
    data: [{ details: coins.map((coin) => coin.split(' ')).map(([ccy, eq]) => ({ ccy, eq, availEq: eq })) }],
  },
});
/**
 * Only the swap gets an instIdCode. Requests for it must then carry the code 7, while those for
 * the spot market still name the instId.
 */
const numbered = markets.map((market) => (market.symbol === swap ? { ...market, instIdCode: 7 } : market));

testStreams(okx, credentials, numbered, {
  'an update that does not follow the last one ends the book, and the next call starts afresh': {
    // The update from 10 to 3 fits, because it names 10 as its predecessor, and its amount 0
    // removes the bid at 100. The next one names 4 where 3 was last, so the book fails. The bid at
    // 97 arrives after the failure and must not reach the new book.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await failureOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
    ],
    streams: {
      [at('public')]: [
        subscribes(on('books')),
        book('snapshot', -1, 10, '100 1', '99 2'),
        // The numbers may start again from below.
        book('update', 10, 3, '100 0'),
        book('update', 4, 5, '98 1'),
        book('update', 5, 6, '97 1'),
        subscribes(on('books')),
        book('snapshot', -1, 7, '90 1'),
      ],
    },
    returns: [
      ['100 1', '99 2'],
      ['99 2'],
      'InvalidNonce: okx watchOrderBook received invalid nonce',
      ['90 1'],
    ],
  },
  'each channel has its own book, and an unsubscription ends the one that runs': {
    // A limit of 1 selects bbo-tbt, whose amount of 5 and seqId 99 must not disturb the other
    // book, where the update after 10 still fits. The last call names no limit, and as the channel
    // books has already ended, it has to end bbo-tbt.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot, 1)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await exchange.unWatchOrderBook(spot, { limit: 400 }),
      await exchange.unWatchOrderBook(spot),
    ],
    streams: {
      [at('public')]: [
        subscribes(on('books')),
        book('snapshot', -1, 10, '100 1', '99 2'),
        subscribes(on('bbo-tbt')),
        push(on('bbo-tbt'), { bids: [['100', '5']], asks: [], ts, seqId: 99 }),
        book('update', 10, 11, '98 3'),
        ...unsubscribed(on('books')),
        ...unsubscribed(on('bbo-tbt')),
      ],
    },
    returns: [['100 1', '99 2'], ['100 5'], ['100 1', '99 2', '98 3'], true, true],
  },
  'the best prices outlast a mark price and the end of the tickers': {
    // Ticker and best prices share one subscription. That is why unWatchTicker returns true
    // without sending anything: the best prices still need the channel, and the last call gets the
    // bid of 98 from it without subscribing again. The spread keeps the bid of 99 as it was before
    // that change.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchTicker(spot), exchange.watchBidsAsks([spot])])),
      await exchange.watchMarkPrice(spot),
      { ...exchange.bidsasks[spot] },
      await exchange.unWatchTickers([spot], { channel: 'mark-price' }),
      await exchange.unWatchTicker(spot),
      await exchange.watchBidsAsks([spot]),
    ],
    streams: {
      [at('public')]: [
        subscribes(on('tickers')),
        push(on('tickers'), { instId: 'BTC-USDT', last: '100', bidPx: '99', askPx: '101', ts }),
        subscribes(on('mark-price')),
        push(on('mark-price'), { instId: 'BTC-USDT', markPx: '102', ts }),
        ...unsubscribed(on('mark-price')),
        push(on('tickers'), { instId: 'BTC-USDT', bidPx: '98', ts }),
      ],
    },
    returns: [
      { last: 100 },
      { [spot]: { bid: 99, ask: 101 } },
      { markPrice: 102 },
      { bid: 99 },
      true,
      true,
      { [spot]: { bid: 98 } },
    ],
  },
  'the days of candles begin at midnight in UTC': {
    // The timeframe 1d has to be asked for as candle1Dutc. Of the nine values in a row only the
    // first six make up the candle, the time as a number.
    call: (exchange) => exchange.watchOHLCVForSymbols([[spot, '1d']]),
    streams: {
      [at('business')]: [
        subscribes(on('candle1Dutc')),
        push(on('candle1Dutc'), [ts, '1', '4', '1', '2', '5', '6', '7', '1']),
      ],
    },
    returns: { [spot]: { '1d': [[Number(ts), 1, 4, 1, 2, 5]] } },
  },
  'candles come from the business address, and can be subscribed again under the name that they have there': {
    // The result is keyed by the timeframe as the caller wrote it, here '1H' instead of '1h'. The
    // unsubscription must also clear the old state, or no second request would go out.
    call: async (exchange) => [
      await exchange.watchOHLCV(spot, '1h'),
      await exchange.unWatchOHLCV(spot, '1h'),
      await exchange.watchOHLCVForSymbols([[spot, '1H']]),
    ],
    streams: {
      [at('business')]: [
        subscribes(on('candle1H')),
        push(on('candle1H'), [ts, '1', '4', '1', '2', '5', '6']),
        ...unsubscribed(on('candle1H')),
        subscribes(on('candle1H')),
        push(on('candle1H'), [ts, '1', '4', '1', '3', '7', '8']),
      ],
    },
    returns: [[[Number(ts), 1, 4, 1, 2, 5]], true, { [spot]: { '1H': [[Number(ts), 1, 4, 1, 3, 7]] } }],
  },
  'every detail is a liquidation, and the own ones are kept apart': {
    // The public channel covers all swaps, so the entry of the inverse market has to be filtered
    // out. The first detail is worth 1, which is 1 contract at 100 with a contract size of 0.01.
    // Of the own events, the one of type 'filled' with 4 contracts is no liquidation.
    call: async (exchange) => [
      await exchange.watchLiquidations(swap),
      await exchange.watchMyLiquidations(swap),
    ],
    streams: {
      [at('public')]: [
        subscribes({ channel: 'liquidation-orders', instType: 'SWAP' }),
        push(
          { channel: 'liquidation-orders', instType: 'SWAP' },
          { instId: 'BTC-USD-SWAP', details: [{ sz: '9' }] },
          {
            instId: 'BTC-USDT-SWAP',
            details: ['1', '2'].map((sz) => ({ sz, bkPx: '100', side: 'buy', ts })),
          },
        ),
      ],
      [at('private')]: [
        ...loggedIn,
        subscribes({ channel: 'balance_and_position' }),
        push(
          { channel: 'balance_and_position' },
          { eventType: 'filled', posData: [netPosition('4')] },
          { eventType: 'liquidation', posData: [netPosition('3')] },
        ),
      ],
    },
    returns: [[{ contracts: 1, price: 100, quoteValue: 1 }, { contracts: 2 }], [{ contracts: 3 }]],
  },
  'a refused login is tried again; then a fill has its own cost and a positive fee': {
    // The refused login must not be remembered, so the next calls send a new one and share it
    // along with one subscription. The cost comes from the fill, 2 contracts * 100 * 0.01 = 2, and
    // not from the average price of 90. The order, in contrast, reports the 5 filled in total.
    call: async (exchange) => [
      await failureOf(exchange.watchMyTrades()),
      ...(await Promise.all([exchange.watchMyTrades(), exchange.watchOrders()])),
    ],
    streams: {
      [at('private')]: [
        login,
        { gets: { event: 'error', code: '60009', msg: 'Login failed.' } },
        ...loggedIn,
        subscribes(anyOrders),
        push(anyOrders, {
          instId: 'BTC-USDT-SWAP',
          ordId: 'o1',
          sz: '10',
          accFillSz: '5',
          avgPx: '90',
          tradeId: 't1',
          fillSz: '2',
          fillPx: '100',
          fillFee: '-0.1',
          fillFeeCcy: 'USDT',
          execType: 'T',
        }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [{ id: 't1', order: 'o1', cost: 2, takerOrMaker: 'taker', fee: { cost: 0.1, currency: 'USDT' } }],
      [{ id: 'o1', symbol: swap, filled: 5 }],
    ],
  },
  'the last fill is told once, until too many connections have subscribed its channel': {
    // The second push repeats t1 with another state, so it brings no new trade and the second call
    // waits for t2. The error about the channel account leaves the call alone; only the one that
    // names orders ends it.
    call: async (exchange) => [
      await exchange.watchMyTrades(),
      await exchange.watchMyTrades(),
      await failureOf(exchange.watchMyTrades()),
    ],
    streams: {
      [at('private')]: [
        ...loggedIn,
        subscribes(anyOrders),
        push(anyOrders, { instId: 'BTC-USDT', ordId: 'o1', tradeId: 't1' }),
        push(anyOrders, { instId: 'BTC-USDT', ordId: 'o1', tradeId: 't1', state: 'canceled' }),
        push(anyOrders, { instId: 'BTC-USDT', ordId: 'o2', tradeId: 't2' }),
        { gets: { event: 'channel-conn-count-error', channel: 'account', connCount: '30' } },
        { gets: { event: 'channel-conn-count-error', channel: 'orders', connCount: '30' } },
      ],
    },
    returns: [[{ id: 't1' }], [{ id: 't2' }], expect.stringMatching(/^ExchangeError.*"orders"/)],
  },
  'algo orders log in on the business address': {
    // The margin mode turns the instrument type of a spot symbol into MARGIN, and the trigger flag
    // selects the channel and the address. The id is taken from algoId.
    call: (exchange) =>
      exchange.watchOrders(spot, undefined, undefined, { trigger: true, marginMode: 'cross' }),
    streams: {
      [at('business')]: [
        ...loggedIn,
        subscribes({ ...on('orders-algo'), instType: 'MARGIN' }),
        push(on('orders-algo'), { instId: 'BTC-USDT', algoId: 'a1', ordType: 'trigger' }),
      ],
    },
    returns: [{ id: 'a1' }],
  },
  'a balance keeps the currencies that a frame leaves out, and a flat position closes the side that was open':
    {
      // BTC is missing in the second frame but keeps its total of 2, of which 2 - 1.5 = 0.5 is
      // used. A size of 0 has no sign, so the side has to come from the stored short. The length
      // of 1 shows that no second entry was made for the other side.
      call: async (exchange) => {
        await exchange.watchBalance();
        const balance = await exchange.watchBalance();
        await exchange.watchPositions();
        return [balance, await exchange.watchPositions(), exchange.positions.length];
      },
      streams: {
        [at('private')]: [
          ...loggedIn,
          subscribes({ channel: 'account' }),
          push({ channel: 'account' }, { details: [{ ccy: 'BTC', eq: '2', availEq: '1.5' }] }),
          push({ channel: 'account' }, { uTime: ts, details: [{ ccy: 'USDT', eq: '9', availEq: '9' }] }),
          subscribes(positions),
          push(positions, netPosition('-2')),
          push(positions, netPosition('0')),
        ],
      },
      returns: [{ BTC: { used: 0.5 }, total: { BTC: 2, USDT: 9 } }, [{ side: 'short', contracts: 0 }], 1],
    },
  'the funding account has no balance to watch': {
    call: (exchange) =>
      Promise.all(['funding', 'FUND'].map((type) => failureOf(exchange.watchBalance({ type })))),
    streams: {},
    returns: Array(2).fill(expect.stringMatching(/^NotSupported/)),
  },
  'a coin that no page of a snapshot lists any more is gone, and no page undoes a later change': {
    // A coin is dropped to 0 only when the last page has come: BTC survives page 1 and is gone
    // after page 2. ETH is listed there as 2, but the update to 3 came between the pages and wins.
    // The last snapshot is for ETH alone, so the coins that it lacks stay as they are.
    call: async (exchange) => {
      const next = async () => (await exchange.watchBalance()).total;
      return [await next(), await next(), await next(), await next(), await next()];
    },
    streams: {
      [at('private')]: [
        ...loggedIn,
        subscribes({ channel: 'account' }),
        wallet({ eventType: 'snapshot', curPage: 1, lastPage: true }, 'BTC 1', 'ETH 1', 'USDT 1'),
        wallet({ eventType: 'snapshot', curPage: 1, lastPage: false }, 'USDT 2'),
        wallet({ eventType: 'event_update' }, 'ETH 3'),
        wallet({ eventType: 'snapshot', curPage: 2, lastPage: true }, 'ETH 2'),
        wallet(
          { eventType: 'snapshot', curPage: 1, lastPage: true, arg: { channel: 'account', ccy: 'ETH' } },
          'ETH 4',
        ),
      ],
    },
    returns: [
      { BTC: 1, ETH: 1, USDT: 1 },
      { BTC: 1, ETH: 1, USDT: 2 },
      { BTC: 1, ETH: 3, USDT: 2 },
      { BTC: 0, ETH: 3, USDT: 2 },
      { BTC: 0, ETH: 4, USDT: 2 },
    ],
  },
  'a cross and an isolated position of one market leave each other alone': {
    settings: { options: { newUpdates: false } },
    // With newUpdates off each call returns the whole list, which shows that the isolated short of
    // 2 stays while the cross position turns from long 3 to short 1 and then to 0.
    call: async (exchange) => {
      const next = async () =>
        (await exchange.watchPositions()).map(
          ({ marginMode, side, contracts }) => `${marginMode} ${side} ${contracts}`,
        );
      return [await next(), await next(), await next()];
    },
    streams: {
      [at('private')]: [
        ...loggedIn,
        subscribes(positions),
        push(positions, positionIn('isolated', '-2'), positionIn('cross', '3')),
        push(positions, positionIn('cross', '-1')),
        push(positions, positionIn('cross', '0')),
      ],
    },
    returns: ['cross long 3', 'cross short 1', 'cross short 0'].map((cross) => ['isolated short 2', cross]),
  },
  'that nothing is open is told once the lists of all markets have come, and the next call waits': {
    // The first call may not return after the list of one market, since the other could still hold
    // a position. The repeated empty list brings nothing new, so the second call returns only with
    // the long of 2.
    call: async (exchange) => {
      const next = () => exchange.watchPositions([swap, 'BTC/USD:BTC']);
      return [await next(), await next()];
    },
    streams: {
      [at('private')]: [
        ...loggedIn,
        subscribes(ofSwap, ofInverse),
        snapshotOf(ofSwap),
        snapshotOf(ofInverse),
        snapshotOf(ofInverse),
        push(ofSwap, netPosition('2')),
      ],
    },
    returns: [[], [{ side: 'long', contracts: 2 }]],
  },
  'the empty list of one market does not tell the position of another again': {
    settings: { options: { newUpdates: false } },
    // With newUpdates off the stored position of 2 would be returned whenever a call resolves. A
    // second result of 2 would thus mean that the empty list had woken the call.
    call: async (exchange) => {
      const next = async () =>
        (await exchange.watchPositions([swap, 'BTC/USD:BTC'])).map(({ contracts }) => contracts);
      return [await next(), await next()];
    },
    streams: {
      [at('private')]: [
        ...loggedIn,
        subscribes(ofSwap, ofInverse),
        push(ofSwap, netPosition('2')),
        snapshotOf(ofInverse),
        push(ofSwap, netPosition('3')),
      ],
    },
    returns: [[2], [3]],
  },
  'a position that no page of a snapshot lists any more has been closed': {
    // The two pages are told together, after the last one. The final snapshot is complete with one
    // page and lacks the isolated position, which is therefore reported with 0 contracts instead
    // of vanishing silently.
    call: async (exchange) => {
      const next = async () =>
        (await exchange.watchPositions()).map(({ marginMode, contracts }) => `${marginMode} ${contracts}`);
      return [await next(), await next(), await next()];
    },
    streams: {
      [at('private')]: [
        ...loggedIn,
        subscribes(positions),
        snapshot(1, false, positionIn('isolated', '2')),
        snapshot(2, true, positionIn('cross', '3')),
        push(positions, positionIn('cross', '4')),
        snapshot(1, true, positionIn('cross', '4')),
      ],
    },
    returns: [['cross 3', 'isolated 2'], ['cross 4'], ['cross 4', 'isolated 0']],
  },
  'what no frame would ever answer is refused': {
    // The mark price frames above carry no bid or ask, and the liquidation channel is subscribed
    // for swaps, so a call that waited here would never return.
    call: (exchange) =>
      Promise.all(
        [exchange.watchBidsAsks([spot], { channel: 'mark-price' }), exchange.watchLiquidations(spot)].map(
          failureOf,
        ),
      ),
    streams: {},
    returns: Array(2).fill(expect.stringMatching(/^NotSupported/)),
  },
  'replies are judged as over REST, and an echo finds its request': {
    // The notice between request and reply must not end the call. A single order fails by its own
    // sCode, even under the overall code 2 of the last reply. Of two cancelled orders one may
    // fail: the call then succeeds, and o2 is returned as rejected.
    call: async (exchange) => {
      const buy = () => exchange.createOrderWs(swap, 'limit', 'buy', 1, 100, { clientOrderId: 'c1' });
      return [
        await buy(),
        await failureOf(buy()),
        await failureOf(exchange.cancelOrderWs('o1', spot)),
        await exchange.cancelOrdersWs(['o1', 'o2'], swap),
        await failureOf(buy()),
      ];
    },
    streams: {
      [at('private')]: [
        ...loggedIn,
        asks(2, 'batch-orders', { instIdCode: 7, ...purchase }),
        { gets: { event: 'notice', code: '64008', msg: 'The connection will soon be closed.' } },
        reply('0', { ordId: 'o1', sCode: '0' }),
        asks(3, 'batch-orders', { instIdCode: 7, ...purchase }),
        reply('1', { ordId: '', sCode: '51008', sMsg: 'Insufficient balance' }),
        asks(4, 'cancel-order', { instId: 'BTC-USDT', ordId: 'o1' }),
        {
          // This error has no id of its own. The request is quoted as JSON inside the message, and
          // that is the only link to the call that must fail.
          gets: (sent: Dict) => ({
            event: 'error',
            code: '60012',
            msg: `Illegal request: ${JSON.stringify(sent)}`,
          }),
        },
        asks(5, 'batch-cancel-orders', { instIdCode: 7, ordId: 'o1' }, { instIdCode: 7, ordId: 'o2' }),
        reply('2', { ordId: 'o1', sCode: '0' }, { ordId: 'o2', sCode: '51400' }),
        asks(6, 'batch-orders', { instIdCode: 7, ...purchase }),
        reply('2', { ordId: '', sCode: '64007', sMsg: 'Failed due to WebSocket internal error.' }),
      ],
    },
    returns: [
      { id: 'o1', symbol: swap },
      expect.stringMatching(/^InsufficientFunds/),
      expect.stringMatching(/^BadRequest/),
      [{ id: 'o1' }, { id: 'o2', status: 'rejected' }],
      expect.stringMatching(/^ExchangeNotAvailable/),
    ],
  },
  'a deadline stands beside the orders, and quotes are pulled by the family that was named': {
    // The deadline is a string at the top level of the frame and must not slip into the order. The
    // refused call uses up no number, as the next request has 4 right after 3. Without a named
    // family the option cannot be cancelled this way.
    call: async (exchange) => {
      const mine = { clientOrderId: 'c1', expTime: now };
      const option = 'BTC/USD:BTC-250328-60000-C';
      return [
        await exchange.createOrderWs(swap, 'limit', 'buy', 1, 100, mine),
        await exchange.editOrderWs('o1', swap, 'limit', 'buy', 2, 100, { expTime: now }),
        await failureOf(exchange.cancelAllOrdersWs(option)),
        await exchange.cancelAllOrdersWs(option, { instFamily: 'BTC-USD' }),
      ];
    },
    streams: {
      [at('private')]: [
        ...loggedIn,
        withDeadline(asks(2, 'batch-orders', { instIdCode: 7, ...purchase })),
        reply('0', { ordId: 'o1', sCode: '0' }),
        withDeadline(asks(3, 'amend-order', { instIdCode: 7, ordId: 'o1', newSz: '2', newPx: '100' })),
        reply('0', { ordId: 'o1', sCode: '0' }),
        asks(4, 'mass-cancel', { instType: 'OPTION', instFamily: 'BTC-USD' }),
        reply('0', { result: true }),
      ],
    },
    returns: [{ id: 'o1' }, { id: 'o1' }, expect.stringMatching(/^NotSupported/), [{ result: true }]],
  },
  'algo orders are neither placed nor cancelled over the socket': {
    // A trailing percentage alone makes the order an algo order, even though its type is 'market'.
    call: async (exchange) => [
      await failureOf(exchange.createOrderWs(swap, 'market', 'sell', 1, undefined, { trailingPercent: 2 })),
      await failureOf(exchange.cancelOrderWs('a1', swap, { trigger: true })),
    ],
    streams: {},
    returns: [
      expect.stringContaining('BadRequest: okx createOrderWs() does not support algo trading.'),
      expect.stringMatching(/^NotSupported/),
    ],
  },
});

testStreams(myokx, credentials, markets, {
  'demo trading has a host of the region, where answered pings keep the connection': {
    // Sandbox mode has to be set before the first watch call, because it decides which host is
    // connected. Four rounds of 18 seconds make 72 seconds without data, and the trade must still
    // arrive on the same connection. Ping and pong are bare text, not JSON.
    call: (exchange) => {
      exchange.setSandboxMode(true);
      return exchange.watchTrades(spot);
    },
    streams: {
      'wss://wseeapap.okx.com/ws/v5/public?brokerId=9999': [
        subscribes(on('trades')),
        ...[1, 2, 3, 4].flatMap(() => [{ passes: 18_000 }, { sends: 'ping' }, { gets: 'pong' }]),
        push(on('trades'), { instId: 'BTC-USDT', tradeId: 't1', px: '100', sz: '2', ts }),
      ],
    },
    returns: [{ id: 't1', symbol: spot, cost: 200 }],
  },
});
