/*
 * Supplies the data that BinanceStreamCore.describe() merges over the REST description: the
 * methods on offer, the addresses and the default options. From it streamAddress() looks up an
 * address by account type, and stream() spreads subscriptions over connections within the limits.
 * Some of the options are running state rather than settings: stream() writes to them as it hands
 * out connections.
 */
import { emulates, lacks, supports } from '../../base/capabilities.ts';

/** The sandbox and demo trading have the same futures. */
const futuresTestnet = {
  future: 'wss://fstream.binancefuture.com/ws',
  delivery: 'wss://dstream.binancefuture.com/ws',
  'ws-api': {
    future: 'wss://testnet.binancefuture.com/ws-fapi/v1',
    delivery: 'wss://testnet.binancefuture.com/ws-dapi/v1',
  },
};

const futures = {
  future: 'wss://fstream.binance.com/ws',
  delivery: 'wss://dstream.binance.com/ws',
  papi: 'wss://fstream.binance.com/pm/ws',
  movedMargin: 'wss://fstream.binance.com/private/ws',
  'ws-api': {
    future: 'wss://ws-fapi.binance.com/ws-fapi/v1',
    delivery: 'wss://ws-dapi.binance.com/ws-dapi/v1',
  },
};

/**
 * The spread is shallow, so "ws-api" is built anew from its futures part; with spot alone it would
 * lose the request addresses of the futures. The host matters too: isSpotUrl() knows spot
 * connections by "/stream" or "demo-stream" in the address.
 */
const addresses = (streamHost: string, apiHost: string, ofFutures: typeof futuresTestnet) => ({
  ws: {
    ...ofFutures,
    spot: `wss://${streamHost}/ws`,
    margin: `wss://${streamHost}/ws`,
    'ws-api': { ...ofFutures['ws-api'], spot: `wss://${apiHost}/ws-api/v3` },
  },
});

/**
 * A type that is not listed here falls back in stream() to one connection and 200 subscriptions.
 */
const forEachType = (value: number) => ({ spot: value, margin: value, future: value, delivery: value });

/**
 * The index starts at -1 so that the first new subscription hash gets connection 0; with 50
 * connections, the 51st comes back to 0. A connection may reach 200 streams, but if it has 150, a
 * bundle of 60 makes 210 and stream() throws BadRequest.
 */
export const streamDescription = {
  has: {
    ...supports(`
      ws cancelAllOrdersWs cancelOrderWs createOrderWs editOrderWs fetchBalanceWs fetchMyTradesWs fetchOHLCVWs
      fetchOpenOrdersWs fetchOrderBookWs fetchOrdersWs fetchOrderWs fetchPositionsWs fetchPositionWs
      fetchTickerWs fetchTradesWs unWatchMarkPrice unWatchMarkPrices unWatchOHLCV unWatchOHLCVForSymbols
      unWatchOrderBook unWatchOrderBookForSymbols unWatchTicker unWatchTickers unWatchTrades
      unWatchTradesForSymbols watchBalance watchBidsAsks watchLiquidations watchLiquidationsForSymbols
      watchMarkPrice watchMarkPrices watchMyLiquidations watchMyLiquidationsForSymbols watchMyTrades watchOHLCV
      watchOHLCVForSymbols watchOrderBook watchOrderBookForSymbols watchOrders watchOrdersForSymbols
      watchPositions watchTicker watchTickers watchTrades watchTradesForSymbols`),
    ...emulates('fetchClosedOrdersWs'),
    ...lacks(`
      cancelOrdersWs fetchDepositsWs fetchMarketsWs fetchTradingFeesWs fetchWithdrawalsWs unWatchMyTrades
      unWatchOrders unWatchPositions`),
  },
  urls: {
    api: addresses('stream.binance.com:9443', 'ws-api.binance.com', futures),
    test: addresses('stream.testnet.binance.vision', 'ws-api.testnet.binance.vision', futuresTestnet),
    demo: addresses('demo-stream.binance.com', 'demo-ws-api.binance.com', futuresTestnet),
  },
  streaming: { keepAlive: 60_000 },
  options: {
    returnRateLimits: false,
    /** Over so many connections the market streams are spread. */
    streamLimits: forEachType(50),
    subscriptionLimitByStream: forEachType(200),
    streamBySubscriptionsHash: {},
    numSubscriptionsByStream: {},
    streamIndex: -1,
    /** Milliseconds between two updates of a book. */
    watchOrderBookRate: 100,
    watchOrderBookLimit: 1000,
    liquidationsLimit: 1000,
    myLiquidationsLimit: 1000,
    tradesLimit: 1000,
    ordersLimit: 1000,
    OHLCVLimit: 1000,
    watchTrades: { name: 'trade' },
    watchTicker: { name: 'ticker' },
    watchTickers: { name: 'miniTicker' },
    /** Whether one spot stream brings the full tickers of all markets. */
    hasTickersOfAllSpot: false,
    watchOHLCV: { name: 'kline' },
    watchOrderBook: { maxRetries: 3, checksum: true },
    watchBalance: { fetchBalanceSnapshot: false, awaitBalanceSnapshot: true },
    watchLiquidationsForSymbols: { defaultType: 'swap' },
    watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
    /** The total of a futures balance: "wb" is the wallet, "cw" its part in cross margin. */
    wallet: 'wb',
    listenKeyRefreshRate: 1_200_000,
    listenTokenRefreshRate: 82_800_000,
    ws: { cost: 5 },
    tickerChannelsMap: {
      '24hrTicker': 'ticker',
      '24hrMiniTicker': 'miniTicker',
      markPriceUpdate: 'markPrice',
      '1hTicker': 'ticker_1h',
      '4hTicker': 'ticker_4h',
      '1dTicker': 'ticker_1d',
      bookTicker: 'bookTicker',
    },
  },
};
