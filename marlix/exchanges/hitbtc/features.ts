/*
 * States which parameters and ranges the calls support for each market type, as a tree of
 * inheritance: spot and `forDerivatives` extend `default`, and linear and inverse swaps both
 * extend `forDerivatives`.
 */
import { marketFeatures } from '../../base/features.ts';

const ofAnyAccount = { marginMode: true, marketType: true };
const history = { ...ofAnyAccount, limit: 1000, daysBack: 100000, untilDays: 100000 };
/**
 * Needed because `default` sets `marginMode: true` for these calls, which derivatives would
 * otherwise inherit; createOrder goes the other way and turns it on.
 */
const noMarginMode = { marginMode: false };
const ofContracts = { linear: { extends: 'forDerivatives' }, inverse: { extends: 'forDerivatives' } };

export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      timeInForce: { IOC: true, FOK: true, PO: true, GTD: true },
      iceberg: true,
    },
    fetchMyTrades: history,
    fetchOrder: ofAnyAccount,
    fetchOpenOrders: { ...ofAnyAccount, limit: 1000 },
    fetchClosedOrders: { ...history, daysBackCanceled: 1 },
    fetchOHLCV: { limit: 1000 },
  }),
  spot: { extends: 'default' },
  forDerivatives: {
    extends: 'default',
    createOrder: { marginMode: true },
    fetchOrder: noMarginMode,
    fetchMyTrades: noMarginMode,
    fetchOpenOrders: noMarginMode,
    fetchClosedOrders: noMarginMode,
  },
  swap: ofContracts,
  // Dated futures are listed, but take no orders.
  future: { linear: undefined, inverse: undefined },
};
