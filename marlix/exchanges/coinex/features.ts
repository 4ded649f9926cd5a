/*
 * States what orders and lists support in each kind of market. Swaps build on the spot entry
 * through a shared one for derivatives, which names only what differs, so a change to spot reaches
 * swaps unless it is overridden there.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Shared by open and closed orders on spot; derivatives switch off only the margin mode.
 */
const listed = { marginMode: true, limit: 1000, trigger: true };

export const features = {
  spot: marketFeatures({
    createOrder: {
      marginMode: true,
      triggerPrice: true,
      timeInForce: { IOC: true, FOK: true, PO: true },
      marketBuyByCost: true,
      marketBuyRequiresPrice: true,
      selfTradePrevention: true,
      iceberg: true,
    },
    createOrders: { max: 5 },
    fetchMyTrades: { marginMode: true, limit: 1000, untilDays: 100000, symbolRequired: true },
    fetchOrder: { symbolRequired: true },
    fetchOpenOrders: listed,
    fetchClosedOrders: listed,
    fetchOHLCV: { limit: 1000 },
  }),
  forDerivatives: {
    extends: 'spot',
    createOrder: {
      marginMode: false,
      stopLossPrice: true,
      takeProfitPrice: true,
      marketBuyByCost: false,
      marketBuyRequiresPrice: false,
    },
    fetchOpenOrders: { marginMode: false },
    fetchClosedOrders: { marginMode: false },
  },
  swap: { linear: { extends: 'forDerivatives' }, inverse: { extends: 'forDerivatives' } },
  future: { linear: undefined, inverse: undefined },
};
