/*
 * Declares the limits and order options of each market type; spot and linear contracts inherit the
 * default set, and inverse contracts have none.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * The 90 days equal `HISTORY_SPAN`, and 100 is the largest page size in core.ts.
 */
const quarter = { limit: 100, daysBack: 90, untilDays: 90 };
const plainOrders = { marginMode: false, trigger: false, trailing: false };
const ofContracts = { linear: { extends: 'default' }, inverse: undefined };

export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: { triggerPrice: true, timeInForce: { IOC: true, FOK: true, PO: true } },
    fetchMyTrades: quarter,
    fetchOrder: {},
    fetchOrders: quarter,
    fetchOpenOrders: quarter,
    fetchCanceledAndClosedOrders: { ...plainOrders, ...quarter },
    fetchClosedOrders: { ...quarter, daysBackCanceled: 90 },
    fetchCanceledOrders: { ...plainOrders, ...quarter },
    fetchOHLCV: { limit: 1000 },
  }),
  spot: { extends: 'default' },
  swap: ofContracts,
  future: ofContracts,
};
