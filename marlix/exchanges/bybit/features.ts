/**
 * Declares, as plain data, which order, trade and candle options each kind of market supports and
 * within what limits. Entries refer to a parent through extends, so spot restates just the fields
 * in which it departs from the default, and the linear and inverse entries add nothing to it.
 */
const anyPriceType = { last: true, mark: true, index: true };
/**
 * Shared by open and closed orders; the latter add day limits, so a change here reaches both.
 */
const listed = { marginMode: false, limit: 50, trigger: true, trailing: false, symbolRequired: false };

const ofAllMarkets = {
  sandbox: true,
  createOrder: {
    marginMode: false,
    triggerPrice: true,
    triggerPriceType: anyPriceType,
    triggerDirection: true,
    stopLossPrice: true,
    takeProfitPrice: true,
    attachedStopLossTakeProfit: { triggerPriceType: anyPriceType, price: true },
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
    hedged: true,
    selfTradePrevention: true,
    trailing: true,
    iceberg: false,
    leverage: false,
    marketBuyRequiresPrice: false,
    marketBuyByCost: true,
  },
  createOrders: { max: 10 },
  fetchMyTrades: { marginMode: false, limit: 100, daysBack: 730, untilDays: 7, symbolRequired: false },
  fetchOrder: { marginMode: false, trigger: true, trailing: false, symbolRequired: true },
  fetchOpenOrders: listed,
  fetchOrders: undefined,
  fetchClosedOrders: { ...listed, daysBack: 730, daysBackCanceled: 1, untilDays: 7 },
  fetchOHLCV: { limit: 1000 },
  editOrders: { max: 10 },
};

/**
 * Used for both swap and future, which therefore cannot differ while they share it.
 */
const ofContracts = { linear: { extends: 'default' }, inverse: { extends: 'default' } };

export const features = {
  default: ofAllMarkets,
  spot: {
    extends: 'default',
    fetchCurrencies: { private: true },
    createOrder: {
      marginMode: true,
      triggerPriceType: undefined,
      triggerDirection: false,
      attachedStopLossTakeProfit: { triggerPriceType: undefined, price: true },
      marketBuyRequiresPrice: true,
    },
  },
  swap: ofContracts,
  future: ofContracts,
};
