/*
 * Declares which order options and page limits each kind of market supports, as plain data built
 * through marketFeatures.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Shared by the spot and the contract tables, so a change here alters both.
 */
const fetchClosedOrders = { marginMode: true, limit: 200 };

const ofSpot = marketFeatures({
  createOrder: {
    marginMode: true,
    timeInForce: { IOC: true, PO: true },
    marketBuyByCost: true,
    marketBuyRequiresPrice: true,
    leverage: true,
  },
  createOrders: { max: 10 },
  fetchMyTrades: { marginMode: true, limit: 200, untilDays: 99999 },
  fetchOrder: {},
  fetchOpenOrders: { marginMode: true, limit: 200 },
  fetchClosedOrders,
  fetchOHLCV: { limit: 1000 },
});

/**
 * Compared with spot, this adds FOK, trailing and trigger orders; a trigger may follow the last or
 * the mark price, but not the index.
 */
const forDerivatives = marketFeatures({
  createOrder: {
    marginMode: true,
    triggerPrice: true,
    triggerPriceType: { last: true, mark: true, index: false },
    stopLossPrice: true,
    takeProfitPrice: true,
    timeInForce: { IOC: true, FOK: true, PO: true },
    trailing: true,
    leverage: true,
    marketBuyRequiresPrice: true,
  },
  fetchMyTrades: { marginMode: true, untilDays: 99999 },
  fetchOrder: { trailing: true },
  fetchOpenOrders: { limit: 100, trigger: true },
  fetchClosedOrders,
  fetchOHLCV: { limit: 500 },
});

/**
 * Linear and inverse swaps point to one table, and dated futures are left undefined.
 */
export const features = {
  spot: ofSpot,
  swap: { linear: forDerivatives, inverse: forDerivatives },
  future: { linear: undefined, inverse: undefined },
};
