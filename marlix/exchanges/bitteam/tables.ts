/*
 * Holds the data that the exchange class works from: endpoints, errors, options, features and the
 * words to translate. The endpoint table is used both as a value and as a type, so it decides
 * which requests exist and what their methods are called. The small tables at the end map the
 * exchange's words to the unified ones, and the parsers look them up by the raw value.
 */
import { errorTable } from '../../base/errorTable.ts';
import { spotOnlyFeatures } from '../../base/features.ts';

/** The folder of the paths below; the option `apiFolder` names another. */
export const apiFolder = 'trade/api/marlix';

/**
 * `as const` keeps the literal paths, from which the method names are derived: `history`, `get`
 * and the path make historyGetApiTwHistoryPairNameResolution(). Changing a path or a placeholder
 * therefore renames its method.
 */
export const api = {
  history: { get: ['api/tw/history/{pairName}/{resolution}'] },
  public: {
    get: [
      'trade/api/asset',
      'trade/api/currencies',
      'trade/api/orderbooks/{symbol}',
      'trade/api/orders',
      'trade/api/pair/{name}',
      'trade/api/pairs',
      'trade/api/pairs/precisions',
      'trade/api/rates',
      'trade/api/trade/{id}',
      'trade/api/trades',
      'trade/api/marlix/pairs',
      'trade/api/cmc/assets',
      'trade/api/cmc/orderbook/{pair}',
      'trade/api/cmc/summary',
      'trade/api/cmc/ticker',
      'trade/api/cmc/trades/{pair}',
    ],
  },
  private: {
    get: [
      'trade/api/marlix/balance',
      'trade/api/marlix/order/{id}',
      'trade/api/marlix/ordersOfUser',
      'trade/api/marlix/tradesOfUser',
      'trade/api/transactionsOfUser',
    ],
    post: [
      'trade/api/marlix/cancel-all-order',
      'trade/api/marlix/cancelorder',
      'trade/api/marlix/ordercreate',
    ],
  },
} as const;

/**
 * Exact codes are parted by blanks within one string; the broad texts contain blanks themselves
 * and so stand in lists.
 */
export const exceptions = {
  exact: errorTable({ BadSymbol: '400002 404200', AuthenticationError: '401000', BadRequest: '403002' }),
  broad: errorTable({
    BadRequest: [
      'is not allowed',
      'Invalid request params input',
      'must be a number',
      'must be a string',
      'must be of type',
      'must be one of',
    ],
    InsufficientFunds: ['Insufficient funds'],
    OrderNotFound: ['Order not found'],
    BadSymbol: ['Pair with pair name', 'pairName', 'Symbol '],
    ExchangeNotAvailable: ['Service Unavailable'],
  }),
};

/**
 * Several spellings lead to one network: "Binance", "binance" and "bscscan" are all BSC.
 */
export const options = {
  apiFolder,
  networksById: {
    Ethereum: 'ERC20',
    ethereum: 'ERC20',
    Tron: 'TRC20',
    tron: 'TRC20',
    Binance: 'BSC',
    binance: 'BSC',
    'Binance Smart Chain': 'BSC',
    bscscan: 'BSC',
    Bitcoin: 'BTC',
    bitcoin: 'BTC',
    Litecoin: 'LTC',
    litecoin: 'LTC',
    Polygon: 'POLYGON',
    polygon: 'POLYGON',
    PRIZM: 'PRIZM',
    Decimal: 'Decimal',
    ufobject: 'ufobject',
    tonchain: 'tonchain',
  },
  // The smallest order is told in dollars, so it is a limit only in these quote currencies.
  currenciesValuedInUsd: { USDT: true, BUSD: true },
};

/**
 * The limits of 100 match the list rules of the class, so change them together.
 */
export const features = spotOnlyFeatures({
  createOrder: {},
  fetchMyTrades: { limit: 100, daysBack: 100000, untilDays: 100000 },
  fetchOrder: {},
  fetchOpenOrders: { limit: 100 },
  fetchOrders: { marginMode: true, limit: 100 },
  fetchClosedOrders: { limit: 100 },
  fetchOHLCV: { limit: 1000 },
});

/**
 * A partly filled order that was cancelled counts as "canceled", so its fill shows in `filled` and
 * not in the status.
 */
export const orderStatuses = {
  accepted: 'open',
  executed: 'closed',
  cancelled: 'canceled',
  partiallyCancelled: 'canceled',
  delete: 'rejected',
  inactive: 'rejected',
  executing: 'open',
  created: 'open',
};

export const orderTypes = { market: 'market', limit: 'limit' };
/**
 * Words are translated one way, from the exchange to the unified form.
 */
export const transactionTypes = { deposit: 'deposit', withdraw: 'withdrawal' };
export const transactionStatuses = { approving: 'pending', success: 'ok' };

/** An own trade tells of both parties; these are the fields of each. */
export const fieldsOfRoles = {
  maker: { order: 'makerOrderId', fee: 'feeMaker' },
  taker: { order: 'takerOrderId', fee: 'feeTaker' },
};
