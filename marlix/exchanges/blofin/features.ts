/*
 * States which order and list features BloFin offers per market type, building the entries on one
 * another through `extends`.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Shared by trades and closed orders, so that both claim the same reach into the past.
 */
const anyAge = { daysBack: 100000, untilDays: 100000 };

/**
 * Only linear swaps take up `forDerivatives`; undefined marks the kinds that have no features.
 */
export const features = {
  default: marketFeatures({
    createOrder: { timeInForce: { IOC: true, FOK: true, PO: true } },
    createOrders: { max: 10 },
    fetchMyTrades: { ...anyAge, limit: 100 },
    fetchOpenOrders: { limit: 100, trigger: true },
    fetchClosedOrders: { ...anyAge, limit: 1000, daysBackCanceled: 1, trigger: true },
    fetchOHLCV: { limit: 1440 },
  }),
  spot: { extends: 'default' },
  forDerivatives: {
    extends: 'default',
    createOrder: {
      marginMode: true,
      stopLossPrice: true,
      takeProfitPrice: true,
      attachedStopLossTakeProfit: { triggerPriceType: undefined, price: true },
      hedged: true,
    },
  },
  swap: { linear: { extends: 'forDerivatives' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};
