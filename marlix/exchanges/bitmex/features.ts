const plain = { marginMode: false, trigger: false, trailing: false, symbolRequired: false };
const history = { limit: 500, daysBack: undefined, untilDays: 1000000 };

const ofAllMarkets = {
  sandbox: true,
  createOrder: {
    marginMode: false,
    triggerPrice: true,
    triggerPriceType: { last: true, mark: true },
    triggerDirection: true,
    stopLossPrice: false,
    takeProfitPrice: false,
    attachedStopLossTakeProfit: undefined,
    timeInForce: { IOC: true, FOK: true, PO: true, GTD: false },
    hedged: false,
    trailing: true,
    marketBuyRequiresPrice: false,
    marketBuyByCost: false,
  },
  createOrders: undefined,
  fetchMyTrades: { ...history, marginMode: false, symbolRequired: false },
  fetchOrder: plain,
  fetchOpenOrders: { ...plain, limit: 500 },
  fetchOrders: { ...plain, ...history },
  fetchClosedOrders: { ...plain, ...history, daysBackCanceled: undefined },
  fetchOHLCV: { limit: 10000 },
};

const ofContracts = { linear: { extends: 'derivatives' }, inverse: { extends: 'derivatives' } };

export const features = {
  default: ofAllMarkets,
  spot: { extends: 'default', createOrder: { triggerPriceType: { index: false } } },
  derivatives: { extends: 'default', createOrder: { triggerPriceType: { index: true } } },
  swap: ofContracts,
  future: ofContracts,
};
