/**
 * Tells callers, as plain data, which options of the unified methods work on Coinbase and within
 * which limits. The `default` entry holds the full description; spot extends it, as does the
 * linear side of swap and future, while inverse contracts have none. The small constants on top
 * are shared by several entries.
 */
const noTriggers = { trigger: false, trailing: false };
const listed = { marginMode: false, limit: undefined, ...noTriggers, symbolRequired: false };
/**
 * One object serves swap and future alike, so a change made for one touches both.
 */
const ofContracts = { linear: { extends: 'default' }, inverse: undefined };

export const features = {
  default: {
    sandbox: false,
    createOrder: {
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
      leverage: true,
      marketBuyByCost: true,
      marketBuyRequiresPrice: true,
      selfTradePrevention: false,
      iceberg: false,
    },
    createOrders: undefined,
    fetchMyTrades: {
      marginMode: false,
      limit: 3000,
      daysBack: undefined,
      untilDays: 10000,
      symbolRequired: false,
    },
    fetchOrder: { marginMode: false, ...noTriggers, symbolRequired: false },
    fetchOpenOrders: listed,
    fetchOrders: { ...listed, daysBack: undefined, untilDays: 10000 },
    fetchClosedOrders: { ...listed, daysBack: undefined, daysBackCanceled: undefined, untilDays: 10000 },
    fetchOHLCV: { limit: 300 },
  },
  spot: { extends: 'default' },
  swap: ofContracts,
  future: ofContracts,
};
