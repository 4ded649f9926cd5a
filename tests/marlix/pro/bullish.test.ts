/*
 * Tests the bullish client, which spreads its streams over separate addresses: one for books, one
 * for each ticker, one for trades and one for the private account. The private connection opens
 * with a cookie holding a token that is fetched over REST first. Command ids run on across the
 * connections of a case, so the expected ids depend on the order of all calls. Account data is
 * kept per trading account, and several cases mix two accounts to show that they do not touch each
 * other.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bullish } from '../../../marlix/pro/bullish.ts';
import { failureOf, inTurn, testStreams } from '../streamingHarness.ts';

const open = 'wss://api.exchange.bullish.com/trading-api/v1/market-data';
const account = 'wss://api.exchange.bullish.com/trading-api/v1/private-data';
const signIn = 'GET /trading-api/v1/users/hmac/login';
const symbol = 'BTCUSDC';
const markets = [
  { id: symbol, symbol: 'BTC/USDC' },
  { id: 'BTC-USDC-PERP', symbol: 'BTC/USDC:USDC' },
];

const commands = (method: string, id: number, params: Dict) => ({
  sends: { jsonrpc: '2.0', type: 'command', method, params, id: String(id) },
});
const subscribes = (id: number, topic: string, terms: Dict = {}) =>
  commands('subscribe', id, { topic, ...terms });
/**
 * tradingAccountId belongs to the frame, not to the data, and stays undefined on market streams.
 */
const push = (dataType: string, type: string, data: unknown, tradingAccountId?: string) => ({
  gets: { dataType, type, data, tradingAccountId },
});
/**
 * The total of an asset is available plus locked: 2 and 1 give 3.
 */
const asset = (assetSymbol: string, availableQuantity: string, lockedQuantity: string) => ({
  assetSymbol,
  availableQuantity,
  lockedQuantity,
});
const position = (side: string, quantity: string, tradingAccountId = '1') => ({
  symbol: 'BTC-USDC-PERP',
  side,
  quantity,
  tradingAccountId,
});
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);

testStreams(bullish, { apiKey: 'key', secret: 'secret' }, markets, {
  'every frame is the whole book, in flat lists; answered pings keep the connection': {
    // The first nonce is the upper end of the range 4 to 6, and a frame without a range leaves it
    // undefined. The flat list alternates price and amount, so the 98 at the end has no amount and
    // is left out. Price 100 is gone although no frame removed it, because the update replaces the
    // whole book. Pings use up ids 2 to 5 on the way.
    call: async (exchange) => [
      (await exchange.watchOrderBook('BTC/USDC')).nonce,
      await exchange.watchOrderBook('BTC/USDC'),
    ],
    streams: {
      [`${open}/orderbook`]: [
        subscribes(1, 'l2Orderbook', { symbol }),
        push('V1TALevel2', 'snapshot', { symbol, bids: ['100', '1'], sequenceNumberRange: [4, 6] }),
        ...[2, 3, 4, 5].flatMap((id) => [
          { passes: 99_000 },
          commands('keepalivePing', id, {}),
          { gets: { result: { message: 'Keep alive pong' } } },
        ]),
        push('V1TALevel2', 'update', { symbol, bids: ['99', '2', '98'], asks: ['101', '3'], timestamp: '5' }),
      ],
    },
    returns: [6, { bids: [[99, 2]], asks: [[101, 3]], timestamp: 5, nonce: undefined }],
  },

  'a ticker has its own connection, and keeps what an update leaves out': {
    // The address already names the symbol, so the only frame sent is an empty object. The frame
    // of type other must be skipped, or the second call would return 1 as last. The update lacks
    // high, which stays at 120.
    call: async (exchange) => {
      await exchange.watchTicker('BTC/USDC');
      return exchange.watchTicker('BTC/USDC');
    },
    streams: {
      [`${open}/tick/${symbol}`]: [
        { sends: {} },
        push('V1TATickerResponse', 'snapshot', { symbol, last: '100', high: '120' }),
        push('V1TATickerResponse', 'other', { symbol, last: '1' }),
        push('V1TATickerResponse', 'update', { symbol, last: '101' }),
      ],
    },
    returns: { last: 101, high: 120 },
  },

  'a refused token is replaced, and stays out of the settings that all connections share': {
    // The refusal makes the client drop the first token and open a new connection with the second;
    // the ids go on at 2 all the same. The empty snapshot does not end the wait, and the call
    // returns with the update. The trades address shares the settings in options.ws, so the
    // cookies there must still be empty at the end.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders()),
      await exchange.watchOrders(),
      await exchange.watchTrades('BTC/USDC'),
      JSON.stringify(exchange.options.ws),
    ],
    dialogue: { [signIn]: inTurn({ token: 'first' }, { token: 'second' }) },
    streams: {
      [account]: [
        { opens: { cookie: 'JWT_COOKIE=first' } },
        subscribes(1, 'orders'),
        push('V1TAErrorResponse', 'error', { errorCode: 9, errorCodeName: 'UNAUTHORIZED_COMMAND' }),
        { opens: { cookie: 'JWT_COOKIE=second' } },
        subscribes(2, 'orders'),
        push('V1TAOrder', 'snapshot', []),
        push('V1TAOrder', 'update', { symbol, orderId: 'o1', status: 'OPEN' }),
      ],
      [`${open}/trades`]: [
        subscribes(3, 'anonymousTrades', { symbol }),
        push('V1TAAnonymousTradeUpdate', 'update', { symbol, trades: [{ tradeId: 't1' }] }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [{ id: 'o1', status: 'open' }],
      [{ id: 't1', symbol: 'BTC/USDC' }],
      '{"cookies":{}}',
    ],
  },

  'each trading account is subscribed, and keeps its own balance': {
    // Account 2 reports 9 BTC before the second call returns, yet account 1 keeps its 3 and gains
    // 70 + 30 = 100 USDC. A call without an account needs its own subscription and gets the
    // balance of account 2, which the next update completes. Error 2020 carries id 4, so it fails
    // the orders and not the trades that wait beside them. Trade t2 is on the other market and is
    // filtered out.
    call: async (exchange) => [
      await exchange.watchBalance({ tradingAccountId: '1' }),
      await exchange.watchBalance({ tradingAccountId: '1' }),
      await exchange.watchBalance(),
      ...(await Promise.all([
        exchange.watchMyTrades('BTC/USDC', undefined, undefined, { tradingAccountId: '1' }),
        failureOf(exchange.watchOrders(undefined, undefined, undefined, { tradingAccountId: '9' })),
      ])),
      await exchange.watchMyTrades('BTC/USDC', undefined, undefined, { tradingAccountId: '2' }),
    ],
    dialogue: { [signIn]: { token: 'token' } },
    streams: {
      [account]: [
        subscribes(1, 'assetAccounts', { tradingAccountId: '1' }),
        push('V1TAAssetAccount', 'snapshot', [asset('BTC', '2', '1')], '1'),
        push('V1TAAssetAccount', 'snapshot', [asset('BTC', '9', '0')], '2'),
        push('V1TAAssetAccount', 'update', asset('USDC', '70', '30'), '1'),
        subscribes(2, 'assetAccounts'),
        push('V1TAAssetAccount', 'update', asset('USDC', '5', '0'), '2'),
        subscribes(3, 'trades', { tradingAccountId: '1' }),
        subscribes(4, 'orders', { tradingAccountId: '9' }),
        { gets: { id: '4', error: { errorCode: '2020' } } },
        push('V1TATrade', 'snapshot', [
          { symbol, tradeId: 't1' },
          { symbol: 'BTC-USDC-PERP', tradeId: 't2' },
        ]),
        subscribes(5, 'trades', { tradingAccountId: '2' }),
        push('V1TATrade', 'update', { symbol, tradeId: 't3' }),
      ],
    },
    returns: [
      { BTC: { free: 2, used: 1, total: 3 } },
      { total: { BTC: 3, USDC: 100 }, free: { BTC: 2, USDC: 70 } },
      { total: { BTC: 9, USDC: 5 } },
      [{ id: 't1' }],
      expect.stringMatching(/^PermissionDenied/),
      [{ id: 't3' }],
    ],
  },

  'a position ends when it turns, or when the snapshot of its own account lacks it': {
    // The empty snapshot of account 2 must not close the long of account 1. The sell then turns
    // that position, reported as long 0 and short 1. Only the empty snapshot of account 1 itself
    // ends the short, as a snapshot lists all that its account holds.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions()),
      await sizesOf(exchange.watchPositions()),
      await sizesOf(exchange.watchPositions()),
    ],
    dialogue: { [signIn]: { token: 'token' } },
    streams: {
      [account]: [
        subscribes(1, 'derivativesPositionsV2'),
        push('V1TAPerpetualPosition', 'snapshot', [position('BUY', '2')], '1'),
        push('V1TAPerpetualPosition', 'snapshot', [], '2'),
        push('V1TAPerpetualPosition', 'update', position('SELL', '1'), '1'),
        push('V1TAPerpetualPosition', 'snapshot', [], '1'),
      ],
    },
    returns: [['long 2'], ['long 0', 'short 1'], ['short 0']],
  },
  'the short position of one account does not end the long one of another': {
    // Both accounts hold the same market on opposite sides. The second result has no long 0, which
    // it would have if positions were matched by symbol alone.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions()),
      await sizesOf(exchange.watchPositions()),
    ],
    dialogue: { [signIn]: { token: 'token' } },
    streams: {
      [account]: [
        subscribes(1, 'derivativesPositionsV2'),
        push('V1TAPerpetualPosition', 'update', position('BUY', '2'), '1'),
        push('V1TAPerpetualPosition', 'update', position('SELL', '1', '2'), '2'),
      ],
    },
    returns: [['long 2'], ['short 1']],
  },
});
