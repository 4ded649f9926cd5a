/**
 * Plain data telling which parameters and limits the unified calls support on spot and on
 * derivatives. The objects ahead of the export are shared fragments. This one is the whole order
 * description for spot and also the base that `forDerivs` spreads and then overrides, so a change
 * here reaches both unless the derivative entry sets the same key again. `swap` and `future` hold
 * no values and only name `forDerivs`.
 */
const createOrder = {
  marginMode: true,
  triggerPrice: true,
  triggerPriceType: undefined,
  triggerDirection: true,
  stopLossPrice: true,
  takeProfitPrice: true,
  attachedStopLossTakeProfit: undefined,
  timeInForce: { IOC: true, FOK: true, PO: true, GTD: true },
  hedged: false,
  trailing: false,
  leverage: false,
  marketBuyByCost: true,
  marketBuyRequiresPrice: false,
  selfTradePrevention: true,
  iceberg: true,
};
/**
 * Has no `limit`, as a single order needs none; the two spot lists add their own 500.
 */
const spotOrders = { marginMode: true, trigger: true, trailing: false, symbolRequired: true };
const contractOrders = {
  marginMode: false,
  limit: 1000,
  trigger: true,
  trailing: false,
  symbolRequired: false,
};
const triggerPriceType = { last: true, mark: true, index: true };
const contracts = { linear: { extends: 'forDerivs' }, inverse: { extends: 'forDerivs' } };

/**
 * Later keys replace spread ones whole, without merging, which is why `timeInForce` of derivatives
 * repeats all four entries to turn off two.
 */
export const features = {
  spot: {
    sandbox: false,
    createOrder,
    createOrders: { max: 5 },
    fetchMyTrades: {
      marginMode: true,
      limit: undefined,
      daysBack: undefined,
      untilDays: 7,
      symbolRequired: true,
    },
    fetchOrder: spotOrders,
    fetchOpenOrders: { ...spotOrders, limit: 500 },
    fetchOrders: undefined,
    fetchClosedOrders: {
      ...spotOrders,
      limit: 500,
      daysBack: undefined,
      daysBackCanceled: undefined,
      untilDays: 7,
    },
    fetchOHLCV: { limit: 1500 },
  },
  forDerivs: {
    sandbox: false,
    createOrder: {
      ...createOrder,
      triggerPriceType,
      triggerDirection: true,
      attachedStopLossTakeProfit: { triggerPriceType, price: false },
      timeInForce: { IOC: true, FOK: false, PO: true, GTD: false },
      leverage: true,
    },
    createOrders: { max: 20 },
    fetchMyTrades: {
      marginMode: true,
      limit: 1000,
      daysBack: undefined,
      untilDays: 7,
      symbolRequired: false,
    },
    fetchOrder: { marginMode: false, trigger: false, trailing: false, symbolRequired: false },
    fetchOpenOrders: contractOrders,
    fetchOrders: undefined,
    fetchClosedOrders: {
      ...contractOrders,
      daysBack: undefined,
      daysBackCanceled: undefined,
      untilDays: undefined,
    },
    fetchOHLCV: { limit: 500 },
  },
  swap: contracts,
  future: contracts,
};
