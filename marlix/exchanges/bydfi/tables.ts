/*
 * Holds the data that describes the exchange: endpoint paths, error codes, network and account
 * names, and what its markets support. The paths correspond to the operations that the other
 * classes call, so a post of `v1/fapi/trade/place_order` is called as
 * `privatePostV1FapiTradePlaceOrder`. A path therefore has to stand in the group and under the
 * verb with which it is called, and `v1/fapi/trade/leverage` stands under both verbs because it is
 * read and set.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';

export const api = {
  public: {
    get: [
      'v1/public/api_limits',
      'v1/fapi/market/exchange_info',
      'v1/fapi/market/depth',
      'v1/fapi/market/trades',
      'v1/fapi/market/klines',
      'v1/fapi/market/ticker/24hr',
      'v1/fapi/market/ticker/price',
      'v1/fapi/market/mark_price',
      'v1/fapi/market/funding_rate',
      'v1/fapi/market/funding_rate_history',
      'v1/fapi/market/risk_limit',
    ],
  },
  private: {
    get: [
      'v1/account/assets',
      'v1/account/transfer_records',
      'v1/spot/deposit_records',
      'v1/spot/withdraw_records',
      'v1/fapi/trade/open_order',
      'v1/fapi/trade/plan_order',
      'v1/fapi/trade/leverage',
      'v1/fapi/trade/history_order',
      'v1/fapi/trade/history_trade',
      'v1/fapi/trade/position_history',
      'v1/fapi/trade/positions',
      'v1/fapi/account/balance',
      'v1/fapi/user_data/assets_margin',
      'v1/fapi/user_data/position_side/dual',
      'v1/agent/teams',
      'v1/agent/agent_links',
      'v1/agent/regular_overview',
      'v1/agent/agent_sub_overview',
      'v1/agent/partener_user_deposit',
      'v1/agent/partener_users_data',
      'v1/agent/affiliate_uids',
      'v1/agent/affiliate_commission',
      'v1/agent/internal_withdrawal_status',
    ],
    post: [
      'v1/account/transfer',
      'v1/fapi/trade/place_order',
      'v1/fapi/trade/batch_place_order',
      'v1/fapi/trade/edit_order',
      'v1/fapi/trade/batch_edit_order',
      'v1/fapi/trade/cancel_all_order',
      'v1/fapi/trade/leverage',
      'v1/fapi/trade/batch_leverage_margin',
      'v1/fapi/user_data/margin_type',
      'v1/fapi/user_data/position_side/dual',
      'v1/agent/internal_withdrawal',
    ],
  },
} as const;

/**
 * Codes share one string with spaces between them, while messages, which contain spaces
 * themselves, stand in arrays as whole entries. The broad part holds a fragment of a message, not
 * a full one.
 */
export const exceptions = {
  exact: errorTable({
    AuthenticationError: '101001 101103 401 511',
    BadRequest: ['102001', '513', '514', '600', 'Position does not exist'],
    PermissionDenied: ['102002', 'Requires transaction permissions'],
    RateLimitExceeded: '510',
    InsufficientFunds: ['transfer failed'],
  }),
  broad: { 'is missing': ArgumentsRequired },
};

/**
 * The two account tables are inverses of each other, so a new account type needs an entry in both.
 * `timeInForce` turns PO into POST_ONLY, the reverse of the table with which orders are read.
 */
export const options = {
  networks: { ERC20: 'ETH' },
  timeInForce: { GTC: 'GTC', FOK: 'FOK', IOC: 'IOC', PO: 'POST_ONLY' },
  accountsByType: { spot: 'SPOT', swap: 'UMFUTURE', funding: 'FUNDING', inverse: 'CMFUTURE' },
  accountsById: { SPOT: 'spot', UMFUTURE: 'swap', FUNDING: 'funding', CMFUTURE: 'inverse' },
};

/**
 * Shared by own trades and finished orders, so a change to the limit or to either number of days
 * reaches both.
 */
const history = { marginMode: false, limit: 500, daysBack: 182, untilDays: 7 };
/**
 * `fetchOpenOrder` takes this as it stands and `fetchOpenOrders` adds a limit. `symbolRequired`
 * agrees with the two methods, which both insist on a market.
 */
const open = { marginMode: false, trigger: true, trailing: false, symbolRequired: true };

export const features = {
  spot: undefined,
  swap: {
    linear: marketFeatures({
      createOrder: {
        triggerPriceType: { mark: true, last: true, index: false },
        stopLossPrice: true,
        takeProfitPrice: true,
        timeInForce: { IOC: true, FOK: true, PO: true },
        hedged: true,
        trailing: true,
      },
      createOrders: { max: 5 },
      fetchMyTrades: history,
      fetchOpenOrder: open,
      fetchOpenOrders: { ...open, limit: 500 },
      fetchCanceledAndClosedOrders: { ...history, trigger: false, trailing: false },
      fetchOHLCV: { limit: 500 },
    }),
    inverse: undefined,
  },
  future: { linear: undefined, inverse: undefined },
};
