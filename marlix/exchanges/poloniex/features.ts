/*
 * Declares what orders and history requests can do, once for spot markets and once for contracts,
 * with the order options common to both kept in `anyOrder`.
 */
import { marketFeatures } from '../../base/features.ts';

const anyOrder = { timeInForce: { IOC: true, FOK: true, PO: true }, selfTradePrevention: true };

const ofSpot = marketFeatures({
  sandbox: true,
  createOrder: { ...anyOrder, triggerPrice: true, marketBuyByCost: true, marketBuyRequiresPrice: true },
  fetchMyTrades: { limit: 1000, daysBack: 100000, untilDays: 100000 },
  fetchOrder: {},
  fetchOpenOrders: { limit: 2000 },
  fetchOHLCV: { limit: 500 },
});

/**
 * A `daysBackCanceled` of 1 / 6 is a sixth of a day, which is four hours.
 */
const forContracts = marketFeatures({
  createOrder: { ...anyOrder, marginMode: true, hedged: true, stpMode: true },
  fetchMyTrades: { limit: 100, daysBack: 100000, untilDays: 90 },
  fetchOpenOrders: { limit: 100 },
  fetchClosedOrders: { limit: 100, daysBackCanceled: 1 / 6 },
  fetchOHLCV: { limit: 500 },
});

/**
 * The four contract entries are the same object, so changing one at run time changes them all.
 */
export const features = {
  spot: ofSpot,
  swap: { linear: forContracts, inverse: forContracts },
  future: { linear: forContracts, inverse: forContracts },
};
