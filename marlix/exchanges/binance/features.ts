/**
 * Describes, as plain data, which order options and history queries each kind of market supports
 * and within what limits. Shared pieces are spread into the larger descriptions, and overrides
 * follow the spread because the later key wins.
 */
const triggers = {
  triggerPrice: true,
  stopLossPrice: true,
  takeProfitPrice: true,
  attachedStopLossTakeProfit: undefined,
};
const query = { marginMode: true, trigger: false, trailing: false, symbolRequired: true };
const spotHistory = { ...query, limit: 1000, daysBack: undefined, untilDays: 10000 };
/**
 * Narrower than the spot history in both spans: `daysBack` is 90 and `untilDays` is 7, where spot
 * leaves the first undefined and sets 10000 for the second.
 */
const contractHistory = { ...query, limit: 1000, daysBack: 90, untilDays: 7 };
const ownTrades = { marginMode: false, limit: 1000, daysBack: undefined, symbolRequired: true };

const spot = {
  sandbox: true,
  fetchCurrencies: { private: true },
  createOrder: {
    ...triggers,
    marginMode: true,
    triggerPriceType: undefined,
    triggerDirection: false,
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
    hedged: true,
    leverage: false,
    marketBuyByCost: true,
    marketBuyRequiresPrice: false,
    selfTradePrevention: { EXPIRE_MAKER: true, EXPIRE_TAKER: true, EXPIRE_BOTH: true, NONE: true },
    trailing: false,
    icebergAmount: true,
  },
  createOrders: undefined,
  fetchMyTrades: { ...ownTrades, untilDays: 1 },
  fetchOrder: query,
  fetchOpenOrders: { ...query, limit: undefined, symbolRequired: false },
  fetchOrders: spotHistory,
  fetchClosedOrders: { ...spotHistory, daysBackCanceled: undefined },
  fetchOHLCV: { limit: 1000 },
};

/**
 * A base that the contract entries refer to by name, not a market type itself.
 */
const forDerivatives = {
  sandbox: true,
  createOrder: {
    ...triggers,
    marginMode: false,
    triggerPriceType: { mark: true, last: true, index: false },
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: true },
    hedged: true,
    selfTradePrevention: true,
    trailing: true,
    iceberg: false,
    leverage: false,
    marketBuyRequiresPrice: false,
    marketBuyByCost: false,
  },
  createOrders: { max: 5 },
  fetchMyTrades: { ...ownTrades, untilDays: 7 },
  fetchOrder: { ...query, marginMode: false },
  fetchOpenOrders: { ...query, limit: 500, symbolRequired: false },
  fetchOrders: contractHistory,
  fetchClosedOrders: { ...contractHistory, daysBackCanceled: 3 },
  fetchOHLCV: { limit: 500 },
};

/**
 * The string must equal the key under which `features` exports the base, so rename both together.
 * Swap and future share this one object, and a change to it shows in both.
 */
const ofContracts = { linear: { extends: 'forDerivatives' }, inverse: { extends: 'forDerivatives' } };

export const features = { spot, forDerivatives, swap: ofContracts, future: ofContracts };
