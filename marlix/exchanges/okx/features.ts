/**
 * Plain data that tells, for each kind of market, which calls and options are supported. One full
 * table serves as `default`; the other kinds point to it through `extends`, and spot adds its own
 * `fetchCurrencies`. The small tables at the top are reused in several places, so an edit to one
 * reaches each of them.
 */
const anyPriceType = { last: true, mark: true, index: true };
const listed = { marginMode: false, limit: 100, trigger: true, trailing: true, symbolRequired: false };

/**
 * `daysBackCanceled` is a part of a day: 1 / 12 of 24 hours is two hours.
 */
const ofAllMarkets = {
  sandbox: true,
  createOrder: {
    marginMode: true,
    triggerPrice: true,
    triggerPriceType: anyPriceType,
    triggerDirection: false,
    stopLossPrice: true,
    takeProfitPrice: true,
    attachedStopLossTakeProfit: { triggerPriceType: anyPriceType, price: true },
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
    hedged: true,
    trailing: true,
    iceberg: true,
    leverage: false,
    selfTradePrevention: true,
    marketBuyByCost: true,
    marketBuyRequiresPrice: false,
  },
  createOrders: { max: 20 },
  fetchMyTrades: { marginMode: false, daysBack: 90, limit: 100, untilDays: 10000, symbolRequired: false },
  fetchOrder: { marginMode: false, trigger: true, trailing: true, symbolRequired: true },
  fetchOpenOrders: listed,
  fetchOrders: undefined,
  fetchClosedOrders: { ...listed, daysBack: 90, daysBackCanceled: 1 / 12, untilDays: undefined },
  fetchOHLCV: { limit: 300, mark: 100, index: 100 },
};

const ofContracts = { linear: { extends: 'default' }, inverse: { extends: 'default' } };

export const features = {
  default: ofAllMarkets,
  spot: { extends: 'default', fetchCurrencies: { private: true } },
  swap: ofContracts,
  future: ofContracts,
};
