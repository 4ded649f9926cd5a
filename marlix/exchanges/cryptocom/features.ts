/**
 * States per kind of market what the unified methods accept, as data that describe() passes on.
 * Shared pieces are spread into the entries, and the kinds build on default by name.
 */
const withTriggers = { trigger: true, trailing: false, symbolRequired: false };
const history = { marginMode: false, limit: 100, daysBack: undefined, untilDays: 1 };

const ofAllMarkets = {
  sandbox: true,
  createOrder: {
    marginMode: true,
    triggerPrice: true,
    triggerPriceType: { last: true, mark: true, index: true },
    triggerDirection: false,
    stopLossPrice: true,
    takeProfitPrice: true,
    attachedStopLossTakeProfit: undefined,
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
    hedged: false,
    selfTradePrevention: true,
    trailing: false,
    iceberg: false,
    leverage: false,
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
  },
  createOrders: { max: 10 },
  fetchMyTrades: { ...history, symbolRequired: false },
  fetchOrder: { marginMode: false, ...withTriggers },
  fetchOpenOrders: { marginMode: true, limit: 100, ...withTriggers },
  fetchOrders: { ...history, ...withTriggers },
  fetchClosedOrders: { ...history, daysBackCanceled: undefined, ...withTriggers },
  fetchOHLCV: { limit: 300 },
};

/**
 * Linear and inverse contracts take over default unchanged. Swap and future share this one object,
 * so a change here reaches both.
 */
const ofContracts = { linear: { extends: 'default' }, inverse: { extends: 'default' } };

/**
 * Spot alone adds an entry, fetchCurrencies, marked as private.
 */
export const features = {
  default: ofAllMarkets,
  spot: { extends: 'default', fetchCurrencies: { private: true } },
  swap: ofContracts,
  future: ofContracts,
};
