/**
 * Declares, for each kind of market, which order options exist and how much history the reading
 * calls cover. Shared records of limits are spread into the entries below, so one change reaches
 * several calls at once. The spot entry stands in full, forDerivatives extends it with what
 * differs, and swaps and futures, linear and inverse alike, refer to forDerivatives by name.
 */
const spotHistory = { marginMode: false, trigger: true, trailing: false, limit: 500, symbolRequired: false };
const spotOrders = { ...spotHistory, untilDays: 2, daysBack: 180 };

const contractHistory = { marginMode: true, trigger: true, trailing: true, limit: 50 };
const contractOrders = { ...contractHistory, untilDays: 2, daysBack: 90 };

const ofContracts = { extends: 'forDerivatives' };

/**
 * The strings under extends must match the keys of this object. A daysBackCanceled of 1 / 12 is a
 * part of a day and comes to two hours.
 */
export const features = {
  spot: {
    sandbox: true,
    createOrder: {
      marginMode: true,
      triggerPrice: true,
      triggerDirection: true,
      triggerPriceType: undefined,
      stopLossPrice: false,
      takeProfitPrice: false,
      attachedStopLossTakeProfit: undefined,
      timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
      hedged: false,
      trailing: false,
      iceberg: false,
      selfTradePrevention: true,
      leverage: true,
      marketBuyByCost: true,
      marketBuyRequiresPrice: true,
    },
    createOrders: { max: 10 },
    fetchMyTrades: { marginMode: false, limit: 500, daysBack: 120, untilDays: 2, symbolRequired: false },
    fetchOrder: { marginMode: false, trigger: false, trailing: false, symbolRequired: false },
    fetchOpenOrders: spotHistory,
    fetchOrders: spotOrders,
    fetchClosedOrders: { ...spotOrders, daysBackCanceled: 1 / 12 },
    fetchOHLCV: { limit: 1000 },
  },
  forDerivatives: {
    extends: 'spot',
    createOrder: { stopLossPrice: true, takeProfitPrice: true, trailing: true, hedged: true },
    createOrders: { max: 25 },
    fetchOrder: { marginMode: true },
    fetchOpenOrders: contractHistory,
    fetchOrders: contractOrders,
    fetchClosedOrders: { ...contractOrders, daysBackCanceled: 1 / 12 },
    fetchOHLCV: { limit: 2000 },
  },
  swap: { linear: ofContracts, inverse: ofContracts },
  future: { linear: ofContracts, inverse: ofContracts },
};
