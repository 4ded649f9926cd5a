/*
 * Declares as data which order options and history limits hold for each kind of market. Entries
 * inherit by name through `extends`, so a renamed key must be changed wherever it is named.
 */
import { marketFeatures } from '../../base/features.ts';

const history = { limit: 500, untilDays: 1000000 };

const ofAllMarkets = marketFeatures({
  sandbox: true,
  createOrder: {
    triggerPrice: true,
    triggerPriceType: { last: true, mark: true },
    triggerDirection: true,
    timeInForce: { IOC: true, FOK: true, PO: true },
    trailing: true,
  },
  fetchMyTrades: history,
  fetchOrder: {},
  fetchOpenOrders: { limit: 500 },
  fetchOrders: history,
  fetchClosedOrders: history,
  fetchOHLCV: { limit: 10000 },
});

const ofContracts = { linear: { extends: 'derivatives' }, inverse: { extends: 'derivatives' } };

/**
 * Linear and inverse contracts reach `default` through `derivatives`, which adds the index to last
 * and mark as trigger prices; spot denies it.
 */
export const features = {
  default: ofAllMarkets,
  spot: { extends: 'default', createOrder: { triggerPriceType: { index: false } } },
  derivatives: { extends: 'default', createOrder: { triggerPriceType: { index: true } } },
  swap: ofContracts,
  future: ofContracts,
};
