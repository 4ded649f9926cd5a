/**
 * Declares, as plain data, which options each call accepts and how far it reaches on spot and on
 * contract markets. The contract entries name by `extends` the set that they build on and state
 * just their differences, so a change in `spot` can reach swaps and futures by way of `forPerps`.
 */
const listed = { marginMode: true, limit: 100, trigger: true, trailing: false, symbolRequired: false };

const spot = {
  sandbox: true,
  createOrder: {
    marginMode: true,
    triggerPrice: true,
    triggerPriceType: { last: true, mark: true, index: false },
    triggerDirection: false,
    // On spot markets only the unified account has exits.
    stopLossPrice: false,
    takeProfitPrice: false,
    attachedStopLossTakeProfit: undefined,
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
    hedged: false,
    trailing: false,
    marketBuyRequiresPrice: true,
    marketBuyByCost: true,
  },
  createOrders: { max: 50 },
  fetchMyTrades: { marginMode: true, limit: 100, daysBack: undefined, untilDays: 90, symbolRequired: true },
  fetchOrder: { marginMode: false, trigger: false, trailing: false, symbolRequired: true },
  fetchOpenOrders: listed,
  fetchOrders: undefined,
  fetchClosedOrders: { ...listed, daysBack: undefined, daysBackCanceled: undefined, untilDays: 90 },
  fetchOHLCV: { limit: 200 },
};

/**
 * Fields that stay as on spot are left out: `fetchMyTrades` restates `untilDays` as 7 instead of
 * 90, but says nothing of its limit of 100.
 */
const forPerps = {
  extends: 'spot',
  createOrder: {
    stopLossPrice: true,
    takeProfitPrice: true,
    // Only the exits of a trigger order take more than their trigger price.
    attachedStopLossTakeProfit: { triggerPriceType: undefined, price: false },
    hedged: true,
    trailing: true,
    marketBuyRequiresPrice: false,
    marketBuyByCost: false,
  },
  fetchMyTrades: { untilDays: 7 },
  fetchClosedOrders: { trailing: true },
};

const ofContracts = { linear: { extends: 'forPerps' }, inverse: { extends: 'forPerps' } };

/**
 * Swaps and futures share one object, so a change made in place to one shows in the other.
 */
export const features = { spot, forPerps, swap: ofContracts, future: ofContracts };
