/*
 * Declares what orders and queries on this exchange can do, as one default set that swaps and
 * futures share.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Linear and inverse contracts both inherit the default set, so a change there reaches all four
 * combinations.
 */
const ofContracts = { linear: { extends: 'default' }, inverse: { extends: 'default' } };

export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      triggerDirection: true,
      triggerPriceType: { last: true, mark: true, index: true },
      stopLossPrice: true,
      takeProfitPrice: true,
      timeInForce: { IOC: true, FOK: true, PO: true },
    },
    createOrders: { max: 100 },
    fetchMyTrades: { untilDays: 100000 },
    fetchOpenOrders: {},
    fetchClosedOrders: {},
    fetchOHLCV: { limit: 2000 },
  }),
  spot: undefined,
  swap: ofContracts,
  future: ofContracts,
};
