/*
 * States what orders and list requests can do in each kind of market. Entries build on one another
 * through 'extends', so a change to the default reaches spot and linear swaps alike.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Shared by the three order lists, two of which add their own untilDays.
 */
const listed = { limit: 500, trigger: true, trailing: true };

/**
 * The entry forSwap is a step in between: it takes the default and changes two order features, and
 * swap.linear extends it.
 */
export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      marginMode: true,
      triggerPrice: true,
      triggerPriceType: { last: true, mark: true, index: false },
      timeInForce: { IOC: true, FOK: true, PO: true },
      trailing: true,
      marketBuyByCost: true,
      iceberg: true,
    },
    fetchMyTrades: { limit: 500, daysBack: 90, untilDays: 10000 },
    fetchOrder: { trigger: true },
    fetchOpenOrders: listed,
    fetchOrders: { ...listed, untilDays: 100000 },
    fetchClosedOrders: { ...listed, untilDays: 100000 },
    fetchOHLCV: { limit: 1000 },
  }),
  spot: { extends: 'default' },
  forSwap: { extends: 'default', createOrder: { hedged: true, marketBuyByCost: false } },
  swap: { linear: { extends: 'forSwap' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};
