/*
 * Checks the streaming calls of lighter against scripted conversations. Each entry of the table
 * makes its calls on an exchange and lists the frames in their order: `sends` is what the client
 * has to send, `gets` is what it receives, and `returns` is what the calls must yield. The small
 * builders above the table write those frames. Where calls are awaited one after another, each
 * takes up the script where the last one stopped, so calls and frames have to be changed together.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { lighter } from '../../../marlix/pro/lighter.ts';
import { lighterOptions } from '../standInModules/index.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://mainnet.zklighter.elliot.ai/stream';
/**
 * The 254 is also the third part of the token that tokenOf expects, so the two have to change
 * together.
 */
const key = { 254: { lighterPrivateKey: 'stand-in-api-key' } };
/**
 * Account 7 serves the calls that name no account, which is why their channels end in 7. Account 8
 * is there for the test that names it through `accountIndex`.
 */
const settings = { options: { ...lighterOptions, accountIndex: 7, auths: { 7: key, 8: { ...key } } } };
const [eth, btc, ethSpot] = ['ETH/USDC:USDC', 'BTC/USDC:USDC', 'ETH/USDC'];
/**
 * The ids return in the channel names and as keys of the pushed data, for example `order_book/0`
 * and `spot_market_stats/2048`.
 */
const markets = [
  { symbol: eth, id: '0' },
  { symbol: btc, id: '1' },
  { symbol: ethSpot, id: '2048' },
];

/** The stand-in signer writes its arguments into the token. */
const tokenOf = (account: number) => `token:${Math.floor(now / 1000) + 28_800}:254:${account}`;
const subscribes = (channel: string, auth?: string) => ({ sends: { type: 'subscribe', channel, auth } });
const unsubscribes = (channel: string) => ({ sends: { type: 'unsubscribe', channel } });
/**
 * Pushed channels are written with a colon where the subscription has a slash. The members are
 * spread last, so a test could replace the timestamp as well.
 */
const push = (channel: string, members: Dict) => ({ gets: { channel, timestamp: now, ...members } });

const book = (step: string, offset: number, ...bids: string[]) => bookFrom(step, { offset }, ...bids);
/**
 * Each level is written as "price size", so '98 3' becomes price '98' and size '3'. A size of 0,
 * as in '100 0', takes the level out of the book. The channel is fixed to market 0.
 */
const bookFrom = (step: string, numbers: Dict, ...bids: string[]) =>
  push('order_book:0', {
    type: `${step}/order_book`,
    order_book: {
      ...numbers,
      asks: [],
      bids: bids.map((level) => ({ price: level.split(' ')[0], size: level.split(' ')[1] })),
    },
  });
/**
 * A level such as [100, 1] is joined by its own commas, which gives '100,1 at 2' for a book of one
 * bid with nonce 2.
 */
const summaryOf = async (call: Promise<Dict>) =>
  call.then(({ bids, nonce }) => `${bids.join(' ')} at ${nonce}`);
const trade = (trade_id: number, more: Dict = {}) => ({
  trade_id,
  price: '100',
  size: '2',
  usd_amount: '200',
  ...more,
});

testStreams(lighter, settings, markets, {
  'a book begins with its snapshot, and with a new one after a frame was lost; pings are answered': {
    // The update with offset 1 comes before the snapshot and leaves no trace in the book. The
    // first call has a limit of 1 and so shows one of the two bids. Offset 9 may follow 2: it
    // removes 100 and adds 98. The frame that is cut off fails the waiting call and ends the
    // subscription, so the last call subscribes again and gets only the new snapshot.
    call: async (exchange) => [
      await summaryOf(exchange.watchOrderBook(eth, 1)),
      await summaryOf(exchange.watchOrderBook(eth)),
      await failureOf(exchange.watchOrderBook(eth)),
      await summaryOf(exchange.watchOrderBook(eth)),
    ],
    streams: {
      [url]: [
        subscribes('order_book/0'),
        { gets: { type: 'ping' } },
        { sends: { type: 'pong' } },
        book('update', 1, '1 1'),
        book('subscribed', 2, '100 1', '99 2'),
        book('update', 9, '100 0', '98 3'),
        { gets: '{"channel":"order_b' },
        unsubscribes('order_book/0'),
        subscribes('order_book/0'),
        book('subscribed', 20, '90 1'),
      ],
    },
    oddFrames: 1,
    returns: ['100,1 at 2', '99,2 98,3 at 9', expect.stringMatching(/^BadResponse/), '90,1 at 20'],
  },
  'an update begins where the last one has ended; the first after a snapshot is not compared': {
    // The snapshot ends at 10 and the first update begins at 12, which is accepted. The next
    // begins at 20, just where that one ended. The last begins at 31 instead of 30, so its call
    // fails and the channel is left. The nonce of the book is undefined because it is taken from
    // `offset`, which these frames lack.
    call: async (exchange) => [
      await summaryOf(exchange.watchOrderBook(eth)),
      await summaryOf(exchange.watchOrderBook(eth)),
      await summaryOf(exchange.watchOrderBook(eth)),
      await failureOf(exchange.watchOrderBook(eth)),
    ],
    streams: {
      [url]: [
        subscribes('order_book/0'),
        bookFrom('subscribed', { begin_nonce: 0, nonce: 10 }, '90 1'),
        bookFrom('update', { begin_nonce: 12, nonce: 20 }, '91 1'),
        bookFrom('update', { begin_nonce: 20, nonce: 30 }, '92 1'),
        bookFrom('update', { begin_nonce: 31, nonce: 40 }, '93 1'),
        unsubscribes('order_book/0'),
      ],
    },
    returns: [
      '90,1 at undefined',
      '91,1 90,1 at undefined',
      '92,1 91,1 90,1 at undefined',
      expect.stringMatching(/^ChecksumError/),
    ],
  },
  'tickers of spot markets have a channel of their own': {
    // One spot ticker has its market's channel, while a list that mixes both kinds needs the two
    // `all` channels. The second call returns on the first push, so it holds only the spot market.
    call: async (exchange) => [
      await exchange.watchTicker(ethSpot),
      await exchange.watchTickers([eth, ethSpot]),
    ],
    streams: {
      [url]: [
        subscribes('spot_market_stats/2048'),
        push('spot_market_stats:2048', { spot_market_stats: { market_id: 2048, last_trade_price: '99' } }),
        subscribes('market_stats/all'),
        subscribes('spot_market_stats/all'),
        push('spot_market_stats:all', { spot_market_stats: { 2048: { last_trade_price: '98' } } }),
      ],
    },
    returns: [{ symbol: ethSpot, last: 99 }, { [ethSpot]: { last: 98 } }],
  },
  'a refusal with an unknown code is raised, and liquidations go on when trades end': {
    // After the refusal the next call has to subscribe again. Trades and liquidations then share
    // one subscription, so unWatchTrades sends nothing while liquidations are still watched.
    // Trades arrive newest first and are returned oldest first. A maker on the ask side means that
    // the taker bought, hence 'buy' for trade 2.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(eth)),
      ...(await Promise.all([exchange.watchTrades(eth), exchange.watchLiquidations(eth)])),
      await exchange.unWatchTrades(eth),
      await exchange.watchLiquidations(eth),
    ],
    streams: {
      [url]: [
        subscribes('trade/0'),
        { gets: { error: { code: 30005, message: 'Invalid Channel' } } },
        subscribes('trade/0'),
        push('trade:0', {
          trades: [trade(2, { is_maker_ask: true }), trade(1)],
          liquidation_trades: [trade(3)],
        }),
        push('trade:0', { liquidation_trades: [trade(4, { is_maker_ask: true })] }),
      ],
    },
    returns: [
      'ExchangeError: lighter {"error":{"code":30005,"message":"Invalid Channel"}}',
      [
        { id: '1', side: 'sell' },
        { id: '2', side: 'buy', cost: 200 },
      ],
      [{ symbol: eth, contracts: 2, quoteValue: 200 }],
      true,
      [{ side: 'buy' }],
    ],
  },
  'an outage or a limit is no end of a loop': {
    // Codes 30012 and 30010 have error classes of their own, unlike 30005 above, which becomes a
    // plain ExchangeError. Each failed call leaves the channel free to be subscribed again.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(eth)),
      await failureOf(exchange.watchTrades(eth)),
    ],
    streams: {
      [url]: [
        subscribes('trade/0'),
        { gets: { error: { code: 30012, message: 'Failed to subscribe' } } },
        subscribes('trade/0'),
        { gets: { error: { code: 30010, message: 'Too Many Inflight Messages!' } } },
      ],
    },
    returns: [expect.stringMatching(/^ExchangeNotAvailable/), expect.stringMatching(/^RateLimitExceeded/)],
  },
  'a confirmation ends the channel that it names, else the oldest': {
    call: async (exchange) => {
      // The second call gets the prices of both markets from the `all` channel but returns only
      // the one it asked for.
      const tickers = [await exchange.watchTicker(eth), await exchange.watchMarkPrices([btc])];
      // Records the order in which the two calls finish. The first confirmation names
      // `market_stats:all`, so 'all' finishes first although it was asked for second. The other
      // names no channel and ends the one still pending.
      const ended: string[] = [];
      await Promise.all([
        exchange.unWatchTicker(eth).then(() => ended.push('one')),
        exchange.unWatchTickers().then(() => ended.push('all')),
      ]);
      return [tickers, ended];
    },
    streams: {
      [url]: [
        subscribes('market_stats/0'),
        push('market_stats:0', { market_stats: { market_id: 0, last_trade_price: '100' } }),
        subscribes('market_stats/all'),
        push('market_stats:all', { market_stats: { 0: { mark_price: '101' }, 1: { mark_price: '900' } } }),
        unsubscribes('market_stats/0'),
        unsubscribes('market_stats/all'),
        { gets: { type: 'unsubscribed', channel: 'market_stats:all' } },
        { gets: { type: 'unsubscribed', session_id: 's' } },
      ],
    },
    returns: [
      [{ symbol: eth, last: 100 }, { [btc]: { markPrice: 900 } }],
      ['all', 'one'],
    ],
  },
  'an own trade has the side, the order and the fee of the account': {
    // The side follows from whether account 7 is the bid or the ask. In trade 1 it is the ask and
    // the maker is the ask, so it sold as maker: fee 20 means a rate of 20 / 1,000,000 = 0.00002,
    // and 200 * 0.00002 = 0.004. In trade 2 it is the bid, hence the taker, and the maker's fee
    // does not count.
    call: (exchange) => exchange.watchMyTrades(eth),
    streams: {
      [url]: [
        subscribes('account_all_trades/7'),
        push('account_all_trades:7', {
          trades: {
            0: [
              trade(2, { bid_account_id: 7, bid_id: 22, is_maker_ask: true, maker_fee: 20 }),
              trade(1, { ask_account_id: 7, ask_id: 11, is_maker_ask: true, maker_fee: 20 }),
            ],
            1: [trade(3)],
          },
        }),
      ],
    },
    returns: [
      {
        order: '11',
        side: 'sell',
        takerOrMaker: 'maker',
        fee: { cost: 0.004, currency: 'USDC', rate: 0.00002 },
      },
      { order: '22', side: 'buy', takerOrMaker: 'taker', fee: { cost: 0 } },
    ],
  },
  'fills and orders of several markets may come in one list': {
    call: async (exchange) => {
      // Both calls have to be waiting before the frame with the fills arrives, since that one
      // frame answers both. The empty list before it answers neither.
      const calls = [exchange.watchMyTrades(eth), exchange.watchMyTrades(btc)];
      // Orders are asked for only after both lists of trades are there, as the script has it. They
      // name their market by `market_index`, the trades by `market_id`.
      return [...(await Promise.all(calls)), await exchange.watchOrders()];
    },
    streams: {
      [url]: [
        subscribes('account_all_trades/7'),
        push('account_all_trades:7', { type: 'subscribed/account_all_trades', trades: [] }),
        push('account_all_trades:7', {
          trades: [
            trade(3, { market_id: 0, ask_account_id: 7, ask_id: 11 }),
            trade(2, { market_id: 1 }),
            trade(1, { market_id: 0 }),
          ],
        }),
        subscribes('account_all_orders/7', tokenOf(7)),
        push('account_all_orders:7', {
          orders: [
            { order_id: '6', market_index: 0 },
            { order_id: '7', market_index: 1 },
          ],
        }),
      ],
    },
    returns: [
      [{ id: '1' }, { id: '3', order: '11', symbol: eth, side: 'sell' }],
      [{ id: '2', symbol: btc }],
      [
        { id: '6', symbol: eth },
        { id: '7', symbol: btc },
      ],
    ],
  },
  'orders carry the token of the account that was named, and no second account gets them': {
    // The pushed channel, `account_orders:0`, does not say whose orders it carries. The second
    // call would use account 7 and is refused without a frame being sent.
    call: async (exchange) => [
      await exchange.watchOrders(eth, undefined, undefined, { accountIndex: 8 }),
      await failureOf(exchange.watchOrders()),
    ],
    streams: {
      [url]: [
        subscribes('account_orders/0/8', tokenOf(8)),
        push('account_orders:0', { orders: { 0: [{ order_id: '5', status: 'open', is_ask: true }] } }),
      ],
    },
    returns: [[{ id: '5', symbol: eth, side: 'sell' }], expect.stringMatching(/^NotSupported/)],
  },
  'collateral and tokens are two balances, and only the second needs a token': {
    // Used collateral is 10 - 6 = 4, and the free part of the token is 3 - 1 = 2. Reading
    // `exchange.balance` last shows that the spot balance has not replaced the one kept under
    // `swap`.
    call: async (exchange) => [
      await exchange.watchBalance(),
      await exchange.watchBalance({ type: 'spot' }),
      exchange.balance,
    ],
    streams: {
      [url]: [
        subscribes('user_stats/7'),
        push('user_stats:7', { stats: { collateral: '10', available_balance: '6' } }),
        subscribes('account_all_assets/7', tokenOf(7)),
        push('account_all_assets:7', {
          assets: { 3: { symbol: 'USDC', balance: '3', locked_balance: '1' } },
        }),
      ],
    },
    returns: [
      { USDC: { used: 4 }, timestamp: now },
      { USDC: { free: 2 } },
      { swap: { total: { USDC: 10 } } },
    ],
  },
});
