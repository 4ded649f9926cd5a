/**
 * Declares what the market types support: order options, limits and history spans. `spot` and
 * `forDerivs` name `default` in `extends` and list their differences, and linear and inverse swaps
 * both point to `forDerivs`. The small constants are shared by several entries, so a change to one
 * reaches all its users.
 */
const noTriggers = { trigger: false, trailing: false, symbolRequired: true };
const ofContracts = { marginMode: false, trigger: true, trailing: false, limit: 100 };
const longHistory = { daysBack: 90, untilDays: 90 };
/**
 * `fetchOrders` holds this very object, while `fetchClosedOrders` spreads it into a new one to add
 * `daysBackCanceled`.
 */
const weekOfOrders = { marginMode: true, limit: 1000, daysBack: 7, untilDays: 7, ...noTriggers };

/**
 * `createOrders: undefined` under `forDerivs` stands against the default's maximum of 20; without
 * that key nothing there would mark the difference.
 */
export const features = {
  default: {
    sandbox: false,
    createOrder: {
      marginMode: true,
      triggerPrice: false,
      triggerDirection: false,
      triggerPriceType: { last: false, mark: false, index: false },
      stopLossPrice: false,
      takeProfitPrice: false,
      attachedStopLossTakeProfit: undefined,
      timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
      hedged: true,
      trailing: false,
      leverage: true,
      marketBuyByCost: true,
      marketBuyRequiresPrice: false,
      selfTradePrevention: false,
      iceberg: false,
    },
    createOrders: { max: 20 },
    fetchMyTrades: {
      marginMode: false,
      limit: 100,
      daysBack: 30,
      untilDays: undefined,
      symbolRequired: true,
    },
    fetchOrder: { marginMode: false, ...noTriggers },
    fetchOpenOrders: { marginMode: true, limit: undefined, ...noTriggers },
    fetchOrders: weekOfOrders,
    fetchClosedOrders: { ...weekOfOrders, daysBackCanceled: 7 },
    fetchOHLCV: { limit: 1000 },
  },
  spot: { extends: 'default', fetchCurrencies: { private: true } },
  forDerivs: {
    extends: 'default',
    createOrder: {
      triggerPrice: true,
      triggerPriceType: { last: true, mark: true, index: true },
      triggerDirection: true,
      stopLossPrice: false,
      takeProfitPrice: false,
      hedged: true,
      leverage: true,
      marketBuyByCost: false,
    },
    createOrders: undefined,
    fetchMyTrades: { marginMode: false, limit: 100, ...longHistory },
    fetchOrder: { marginMode: false },
    fetchOpenOrders: ofContracts,
    fetchOrders: { ...ofContracts, ...longHistory },
    fetchClosedOrders: { ...ofContracts, ...longHistory, daysBackCanceled: undefined },
    fetchOHLCV: { limit: 2000 },
  },
  swap: { linear: { extends: 'forDerivs' }, inverse: { extends: 'forDerivs' } },
  future: { linear: undefined, inverse: undefined },
};
