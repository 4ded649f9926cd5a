/*
 * Declares, as plain data, what orders and queries can do for each type of market. Entries build
 * on one another by `extends`: swap and future lead through linear or inverse to forDerivatives,
 * and that leads to default, so a change in default also concerns contracts unless forDerivatives
 * overrides it.
 */
import { marketFeatures } from '../../base/features.ts';

const byFamily = { marketType: true, subType: true };
const listed = { ...byFamily, marginMode: true, limit: 100 };
/**
 * Brings the limit of 100 and the margin mode along from `listed`.
 */
const history = { ...listed, daysBack: 100000, untilDays: 100000 };
const withTriggers = { trigger: true };
/**
 * One object serves both swap and future, so an edit here changes the two together.
 */
const ofContracts = { linear: { extends: 'forDerivatives' }, inverse: { extends: 'forDerivatives' } };

export const features = {
  default: marketFeatures({
    createOrder: { timeInForce: { IOC: true, FOK: true, PO: true }, marketBuyByCost: true },
    fetchMyTrades: history,
    fetchOrder: byFamily,
    fetchOpenOrders: listed,
    fetchOrders: history,
    fetchClosedOrders: { ...history, daysBackCanceled: 1 },
    fetchOHLCV: { limit: 1000 },
  }),
  spot: { extends: 'default' },
  forDerivatives: {
    extends: 'default',
    createOrder: {
      triggerPrice: true,
      triggerPriceType: { last: true, mark: true, index: true },
      stopLossPrice: true,
      takeProfitPrice: true,
      marketBuyByCost: false,
    },
    fetchMyTrades: { daysBack: undefined, untilDays: undefined },
    fetchOrder: withTriggers,
    fetchOpenOrders: withTriggers,
    fetchOrders: withTriggers,
    fetchClosedOrders: withTriggers,
  },
  swap: ofContracts,
  future: ofContracts,
};
