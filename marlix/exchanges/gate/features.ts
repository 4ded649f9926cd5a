/**
 * Exports a table of what orders and lists are supported for each kind of market, which the
 * exchange's description takes over as it is. The entries refer to one another by name through
 * "extends": spot builds on default, forDerivatives on spot, and the linear and inverse contracts
 * of both swap and future on forDerivatives.
 */
const listed = {
  marginMode: true,
  trigger: true,
  trailing: false,
  limit: 100,
  symbolRequired: false,
};

const ofAllMarkets = {
  sandbox: true,
  createOrder: {
    marginMode: true,
    triggerPrice: true,
    triggerDirection: true,
    triggerPriceType: undefined,
    stopLossPrice: true,
    takeProfitPrice: true,
    attachedStopLossTakeProfit: undefined,
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
    hedged: false,
    trailing: false,
    iceberg: true,
    selfTradePrevention: true,
    leverage: false,
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
  },
  createOrders: { max: 40 },
  fetchMyTrades: { marginMode: true, limit: 1000, daysBack: undefined, untilDays: 30, symbolRequired: false },
  fetchOrder: { marginMode: false, trigger: true, trailing: false, symbolRequired: true },
  fetchOpenOrders: listed,
  fetchOrders: undefined,
  fetchClosedOrders: { ...listed, untilDays: 30, daysBack: undefined, daysBackCanceled: undefined },
  fetchOHLCV: { limit: 1000 },
};

const ofContracts = { linear: { extends: 'forDerivatives' }, inverse: { extends: 'forDerivatives' } };

/**
 * An entry states just what differs from the one it extends: createOrders.max is 40 in default and
 * 10 in forDerivatives, so a change in default also concerns contracts where they state nothing
 * themselves.
 */
export const features = {
  default: ofAllMarkets,
  spot: { extends: 'default' },
  forDerivatives: {
    extends: 'spot',
    createOrder: { marginMode: false, triggerPriceType: { last: true, mark: true, index: true } },
    createOrders: { max: 10 },
    fetchMyTrades: { marginMode: false, untilDays: undefined },
    fetchOpenOrders: { marginMode: false },
    fetchClosedOrders: { marginMode: false, untilDays: undefined, limit: 1000 },
    fetchOHLCV: { limit: 1999 },
  },
  swap: ofContracts,
  future: ofContracts,
};
