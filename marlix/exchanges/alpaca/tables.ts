/*
 * Holds the fixed data that the Alpaca class works from: endpoints, errors, fees, limits and
 * translations of the exchange's words. Some tables go into `describe()`, while others are looked
 * up directly when requests are built or replies parsed. Keys on the exchange's side must match
 * its spelling exactly, including case.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/**
 * The nesting gives the method names: `trader`, `private`, `get` and `v2/orders/{order_id}` make
 * `traderPrivateGetV2OrdersOrderId`. Changing a path thus renames its method. Names in braces are
 * filled from the parameters. `as const` keeps the paths as literal types, which `Endpoints` needs
 * to derive the methods.
 */
export const api = {
  broker: {},
  trader: {
    private: {
      get: [
        'v2/account',
        'v2/orders',
        'v2/orders/{order_id}',
        'v2/positions',
        'v2/positions/{symbol_or_asset_id}',
        'v2/account/portfolio/history',
        'v2/watchlists',
        'v2/watchlists/{watchlist_id}',
        'v2/watchlists:by_name',
        'v2/account/configurations',
        'v2/account/activities',
        'v2/account/activities/{activity_type}',
        'v2/calendar',
        'v2/clock',
        'v2/assets',
        'v2/assets/{symbol_or_asset_id}',
        'v2/corporate_actions/announcements/{id}',
        'v2/corporate_actions/announcements',
        'v2/wallets',
        'v2/wallets/transfers',
      ],
      post: [
        'v2/orders',
        'v2/watchlists',
        'v2/watchlists/{watchlist_id}',
        'v2/watchlists:by_name',
        'v2/wallets/transfers',
      ],
      put: ['v2/orders/{order_id}', 'v2/watchlists/{watchlist_id}', 'v2/watchlists:by_name'],
      patch: ['v2/orders/{order_id}', 'v2/account/configurations'],
      delete: [
        'v2/orders',
        'v2/orders/{order_id}',
        'v2/positions',
        'v2/positions/{symbol_or_asset_id}',
        'v2/watchlists/{watchlist_id}',
        'v2/watchlists:by_name',
        'v2/watchlists/{watchlist_id}/{symbol}',
      ],
    },
  },
  market: {
    public: {
      get: [
        'v1beta3/crypto/{loc}/bars',
        'v1beta3/crypto/{loc}/latest/bars',
        'v1beta3/crypto/{loc}/latest/orderbooks',
        'v1beta3/crypto/{loc}/latest/quotes',
        'v1beta3/crypto/{loc}/latest/trades',
        'v1beta3/crypto/{loc}/quotes',
        'v1beta3/crypto/{loc}/snapshots',
        'v1beta3/crypto/{loc}/trades',
      ],
    },
    private: {
      get: [
        'v1beta1/corporate-actions',
        'v1beta1/forex/latest/rates',
        'v1beta1/forex/rates',
        'v1beta1/logos/{symbol}',
        'v1beta1/news',
        'v1beta1/screener/stocks/most-actives',
        'v1beta1/screener/{market_type}/movers',
        'v2/stocks/auctions',
        'v2/stocks/bars',
        'v2/stocks/bars/latest',
        'v2/stocks/meta/conditions/{ticktype}',
        'v2/stocks/meta/exchanges',
        'v2/stocks/quotes',
        'v2/stocks/quotes/latest',
        'v2/stocks/snapshots',
        'v2/stocks/trades',
        'v2/stocks/trades/latest',
        'v2/stocks/{symbol}/auctions',
        'v2/stocks/{symbol}/bars',
        'v2/stocks/{symbol}/bars/latest',
        'v2/stocks/{symbol}/quotes',
        'v2/stocks/{symbol}/quotes/latest',
        'v2/stocks/{symbol}/snapshot',
        'v2/stocks/{symbol}/trades',
        'v2/stocks/{symbol}/trades/latest',
      ],
    },
  },
} as const;

/**
 * Codes are written as strings because `checkResponse` reads them so. `exact` needs the whole code
 * or message, as in `forbidden.` with its full stop; `broad` is for fragments of longer messages.
 */
export const exceptions = {
  exact: errorTable({
    PermissionDenied: ['forbidden.', '40110000'],
    InvalidOrder: '40410000',
    BadRequest: '40010001',
    InsufficientFunds: '40310000',
    RateLimitExceeded: '42910000',
  }),
  broad: errorTable({ BadRequest: ['Invalid format for parameter'], BadSymbol: ['Invalid symbol'] }),
};

/**
 * Rates are fractions, so 0.0025 is 0.25 percent. A tier pairs the volume from which it holds with
 * its rate: 600000 falls in the tier of 500000, with 0.002 for takers and 0.001 for makers. The
 * plain `maker` and `taker` rates equal the first tier and must change with it.
 */
export const tradingFees = {
  tierBased: true,
  percentage: true,
  maker: 0.0015,
  taker: 0.0025,
  tiers: {
    taker: [
      [0, 0.0025],
      [100000, 0.0022],
      [500000, 0.002],
      [1000000, 0.0018],
      [10000000, 0.0015],
      [25000000, 0.0013],
      [50000000, 0.0012],
      [100000000, 0.001],
    ],
    maker: [
      [0, 0.0015],
      [100000, 0.0012],
      [500000, 0.001],
      [1000000, 0.0008],
      [10000000, 0.0005],
      [25000000, 0.0002],
      [50000000, 0.0002],
      [100000000, 0],
    ],
  },
};

/**
 * `clientOrderId` is the pattern for generated order ids. `{id}` has to stay in it, or generated
 * ids would all be the same.
 */
export const options = {
  defaultExchange: 'CBSE',
  exchanges: ['CBSE', 'FTX', 'GNSS', 'ERSX'],
  defaultTimeInForce: 'gtc',
  clientOrderId: 'marlix_{id}',
};

/**
 * Shared by the list rules and the features, so that both state the same limit.
 */
const MOST_ORDERS = 500;
/** Transfers come all at once. */
const ofAnyLength = { most: Infinity, picks: 'until', page: Infinity };

/**
 * The two histories of trades turn pages differently: `fetchMyTrades` takes its next `page_token`
 * from the `id` of a record, `fetchTrades` from the reply's `next_page_token`. Fills are picked by
 * symbol here because the request does not name a market.
 */
export const listRules = {
  fetchClosedOrders: { most: MOST_ORDERS, days: Infinity },
  fetchDeposits: ofAnyLength,
  fetchDepositsWithdrawals: ofAnyLength,
  fetchMyTrades: { most: 100, picks: 'symbol', days: Infinity, turns: { cursor: 'page_token', from: 'id' } },
  fetchOHLCV: { most: 10000 },
  fetchOpenOrders: { most: MOST_ORDERS },
  fetchOrders: { most: MOST_ORDERS, days: Infinity },
  // A page that is not full may have a next one, too.
  fetchTrades: {
    most: 10000,
    page: 10000,
    turns: { cursor: 'page_token', from: 'next_page_token', isOnward: true },
  },
  fetchWithdrawals: ofAnyLength,
};

/** For coins, the exchange takes no others. */
export const knownTimesInForce = ['gtc', 'ioc'];

/**
 * Common to the features of order and trade histories; `fetchMyTrades` lowers the limit to 100 by
 * setting it after the spread.
 */
const history = { limit: MOST_ORDERS, daysBack: 100000, untilDays: 100000 };
/**
 * The 1000 candles stated here are also the default window in `fetchOHLCV`, so the two belong
 * together.
 */
export const features = spotOnlyFeatures({
  sandbox: true,
  createOrder: { triggerPrice: true, timeInForce: { IOC: true } },
  fetchMyTrades: { ...history, limit: 100 },
  fetchOrder: {},
  fetchOpenOrders: { limit: MOST_ORDERS },
  fetchOrders: history,
  fetchClosedOrders: history,
  fetchOHLCV: { limit: 1000 },
});

/**
 * Case matters: `1m` is a minute and is sent as `1min`, while `1M` is a month and is sent
 * unchanged.
 */
export const timeframes = {
  '1m': '1min',
  '3m': '3min',
  '5m': '5min',
  '15m': '15min',
  '30m': '30min',
  '1h': '1H',
  '2h': '2H',
  '4h': '4H',
  '6h': '6H',
  '8h': '8H',
  '12h': '12H',
  '1d': '1D',
  '3d': '3D',
  '1w': '1W',
  '1M': '1M',
};

/**
 * An order that waits for its cancel or replacement still counts as open, as it has not ended yet.
 * `replaced` becomes `canceled` rather than `closed`, so it does not pass for a filled order.
 */
export const orderStatuses = {
  pending_new: 'open',
  accepted: 'open',
  new: 'open',
  partially_filled: 'open',
  activated: 'open',
  accepted_for_bidding: 'open',
  pending_cancel: 'open',
  pending_replace: 'open',
  stopped: 'open',
  suspended: 'open',
  done_for_day: 'open',
  replaced: 'canceled',
  filled: 'closed',
  calculated: 'closed',
};

/**
 * Keyed by the letters of public trades. Fills spell their side out and do not need this table.
 */
export const takerSides = { B: 'buy', S: 'sell' };
/**
 * The keys are also the directions by which `fetchTransactionsHelper` filters, so both places must
 * use the same words.
 */
export const transactionTypes = { INCOMING: 'deposit', OUTGOING: 'withdrawal' };
export const transactionStatuses = { PROCESSING: 'pending', FAILED: 'failed', COMPLETE: 'ok' };
