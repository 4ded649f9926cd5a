import {
  AuthenticationError,
  InsufficientFunds,
  InvalidOrder,
  OrderNotFound,
  RateLimitExceeded,
} from '../../base/errors.ts';
import { marketFeatures } from '../../base/features.ts';
import type { PacedRequest, RateLimit } from '../../base/rateLimits.ts';

export const api = {
  public: {
    post: {
      info: {
        cost: 20,
        movesMoney: false,
        byType: {
          l2Book: 2,
          allMids: 2,
          clearinghouseState: 2,
          orderStatus: 2,
          spotClearinghouseState: 2,
          exchangeStatus: 2,
          // It weighs more, and that is counted apart.
          candleSnapshot: 4,
          // It weighs more, too, but the first order waits for it.
          userAbstraction: 1,
        },
      },
    },
  },
  private: { post: { exchange: 1 } },
} as const;

/** The kind of the account is read as well, but the first order waits for it: it goes with the orders. */
export const isReading = ({ path, params }: PacedRequest): boolean =>
  path === 'info' && params.type !== 'userAbstraction';

/** What a request weighs among those that read. At nine tenths, the fastest orders leave these some room. */
export const weightAmongReadings = (request: PacedRequest): number => {
  if (isReading(request)) return request.cost;
  return request.path === 'info' ? api.public.post.info.cost : 0.9 * request.cost;
};

/** What is read has a line of its own, at the usual pace. Orders count there, but do not wait. */
export const rateLimits: RateLimit[] = [
  {
    of: isReading,
    alsoCounts: (request) => !isReading(request),
    // Market data are about no user.
    afterCommon: ({ params }) => params.user !== undefined,
    weight: weightAmongReadings,
    apart: true,
  },
];

/** The lists that weigh one more for each so many records. */
export const recordsPerWeight = {
  candleSnapshot: 60,
  fundingHistory: 20,
  historicalOrders: 20,
  userFills: 20,
  userFillsByTime: 20,
  userFunding: 20,
  userNonFundingLedgerUpdates: 20,
};

export const errorTexts = {
  'Price must be divisible by tick size.': InvalidOrder,
  'Order must have minimum value of $10': InvalidOrder,
  'Insufficient margin to place order.': InsufficientFunds,
  'Reduce only order would increase position.': InvalidOrder,
  'Post only order would have immediately matched,': InvalidOrder,
  'Order could not immediately match against any resting orders.': InvalidOrder,
  'Invalid TP/SL price.': InvalidOrder,
  'No liquidity available for market order.': InvalidOrder,
  'Order was never placed, already canceled, or filled.': OrderNotFound,
  // The signature is not that of a known wallet.
  'User or API Wallet ': AuthenticationError,
  'Must deposit before performing actions': AuthenticationError,
  'Order has invalid size': InvalidOrder,
  'Order price cannot be more than 80% away from the reference price': InvalidOrder,
  'Order has zero size.': InvalidOrder,
  'Insufficient spot balance asset': InsufficientFunds,
  'Order has insufficient spot balance to trade': InsufficientFunds,
  'Insufficient balance for withdrawal': InsufficientFunds,
  'Insufficient balance for token transfer': InsufficientFunds,
  'TWAP order value too small. Min is $1200, which is $10 per minute.': InvalidOrder,
  'TWAP was never placed, already canceled, or filled.': OrderNotFound,
  'Too many cumulative requests sent': RateLimitExceeded,
};

export const timeframes = Object.fromEntries(
  '1m 3m 5m 15m 30m 1h 2h 4h 8h 12h 1d 3d 1w 1M'.split(' ').map((timeframe) => [timeframe, timeframe]),
);

export const options = {
  defaultType: 'swap',
  sandboxMode: false,
  // False stops the referrer, and the approval and the fee of the `builder`, who has no default.
  builderFee: true,
  defaultSlippage: 0.05,
  marketHelperProps: ['hip3TokensByName', 'cachedCurrenciesById'],
  zeroAddress: '0x0000000000000000000000000000000000000000',
  spotCurrencyMapping: {
    UDZ: '2Z',
    UBONK: 'BONK',
    UBTC: 'BTC',
    UETH: 'ETH',
    UFART: 'FARTCOIN',
    HPENGU: 'PENGU',
    UPUMP: 'PUMP',
    USOL: 'SOL',
    UUUSPX: 'SPX',
    USDT0: 'USDT',
    XAUT0: 'XAUT',
    UXPL: 'XPL',
  },
  // The `limit` counts the main DEX too; it holds while no `dexes` are named.
  fetchMarkets: { types: ['spot', 'swap', 'hip3'], hip3: { limit: 10, dexes: [] } },
};

/** The exchange gives the newest, whatever the limit, and knows an end only beside a start. */
const newest = { most: 2000, picks: 'until' };
const ofAnyLength = { most: Infinity, picks: 'until' };
/** Beside a start, it gives a page of any range. */
const fills = { ...newest, days: Infinity, page: 2000 };
/** The exchange keeps no more. */
const allOrders = { ...newest, page: Infinity };
/** How many records come of a range. */
export const RANGE_PAGE = 500;
const ledger = { days: Infinity, page: RANGE_PAGE };
export const listRules = {
  fetchFundingRateHistory: { most: 500, days: Infinity },
  fetchOHLCV: { days: Infinity, page: 5000 },
  fetchDeposits: ledger,
  fetchFundingHistory: { ...ofAnyLength, ...ledger },
  fetchLedger: { ...ofAnyLength, ...ledger },
  fetchOpenOrders: ofAnyLength,
  fetchWithdrawals: { ...ofAnyLength, ...ledger },
  fetchTrades: fills,
  fetchMyTrades: fills,
  fetchOrders: allOrders,
  fetchClosedOrders: allOrders,
  fetchCanceledOrders: allOrders,
  fetchCanceledAndClosedOrders: allOrders,
};

const history = { limit: 2000, symbolRequired: true };
const ofContracts = { linear: { extends: 'forPerps' }, inverse: { extends: 'forPerps' } };

export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      attachedStopLossTakeProfit: {
        triggerPriceType: { last: false, mark: false, index: false },
        triggerPrice: true,
        type: true,
        price: true,
      },
      timeInForce: { IOC: true, PO: true },
    },
    createOrders: { max: 1000 },
    fetchMyTrades: history,
    fetchOrder: { symbolRequired: true },
    fetchOpenOrders: history,
    fetchOrders: history,
    fetchClosedOrders: history,
    fetchOHLCV: { limit: 5000 },
  }),
  spot: { extends: 'default' },
  forPerps: {
    extends: 'default',
    createOrder: { stopLossPrice: true, takeProfitPrice: true, attachedStopLossTakeProfit: undefined },
  },
  swap: ofContracts,
  future: ofContracts,
};
