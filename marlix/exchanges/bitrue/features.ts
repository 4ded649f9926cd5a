/*
 * States what orders and lists can do on spot and on perpetuals. Linear and inverse perpetuals
 * refer by name to the one entry `forDerivatives`, while dated futures stay undefined.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Spread first into both kinds, so an entry of their own can replace one from here.
 */
const ofAllMarkets = {
  fetchMyTrades: { limit: 1000, daysBack: 100000, untilDays: 100000, symbolRequired: true },
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: { symbolRequired: true },
};

/**
 * `fetchOHLCV` cuts a perpetual's limit to the same 300 as stated here.
 */
export const features = {
  spot: marketFeatures({
    ...ofAllMarkets,
    createOrder: { triggerPrice: true, timeInForce: { IOC: true, FOK: true }, iceberg: true },
    fetchClosedOrders: {
      limit: 1000,
      daysBack: 90,
      daysBackCanceled: 1,
      untilDays: 90,
      symbolRequired: true,
    },
    fetchOHLCV: { limit: 1440 },
  }),
  forDerivatives: marketFeatures({
    ...ofAllMarkets,
    createOrder: {
      timeInForce: { IOC: true, FOK: true, PO: true },
      leverage: true,
      marketBuyRequiresPrice: true,
      marketBuyByCost: true,
      iceberg: true,
    },
    fetchOHLCV: { limit: 300 },
  }),
  swap: { linear: { extends: 'forDerivatives' }, inverse: { extends: 'forDerivatives' } },
  future: { linear: undefined, inverse: undefined },
};
