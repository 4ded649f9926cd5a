/*
 * Declares, as plain data, what each kind of market can be asked for: order options, page sizes
 * and how far back a list may reach. The linear record is complete and passes through
 * marketFeatures. The others name a parent in `extends` and hold only their differences from it,
 * so an entry set to undefined is there to overrule the parent's value.
 */
import { marketFeatures } from '../../base/features.ts';

/**
 * Shared by an order's own trigger and by an attached stop loss or take profit, so a change here
 * reaches both.
 */
const watchedPrices = { last: true, mark: true, index: false };

export const features = {
  defaultForLinear: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      triggerPriceType: watchedPrices,
      stopLossPrice: true,
      takeProfitPrice: true,
      attachedStopLossTakeProfit: { triggerPriceType: watchedPrices, price: true },
      timeInForce: { IOC: true, FOK: true, PO: true },
      hedged: true,
      trailing: true,
    },
    createOrders: { max: 5 },
    fetchMyTrades: { limit: 512, daysBack: 30, untilDays: 30, symbolRequired: true },
    fetchOrder: { symbolRequired: true },
    fetchOpenOrders: {},
    fetchOrders: { limit: 1000, daysBack: 20000, untilDays: 7, symbolRequired: true },
    fetchClosedOrders: { limit: 1000, untilDays: 7, symbolRequired: true },
    fetchOHLCV: { limit: 1440 },
  }),
  defaultForInverse: {
    extends: 'defaultForLinear',
    fetchMyTrades: { limit: 1000, daysBack: undefined, untilDays: undefined },
    fetchOrders: undefined,
  },
  defaultForFuture: { extends: 'defaultForLinear', fetchOrders: undefined },
  spot: {
    extends: 'defaultForLinear',
    fetchCurrencies: { private: true },
    createOrder: {
      triggerPriceType: undefined,
      attachedStopLossTakeProfit: undefined,
      trailing: false,
      marketBuyByCost: true,
    },
    fetchMyTrades: { limit: 1000, daysBack: 1, untilDays: 1 },
    fetchOrders: undefined,
    fetchClosedOrders: { limit: 100, untilDays: undefined },
  },
  swap: { linear: { extends: 'defaultForLinear' }, inverse: { extends: 'defaultForInverse' } },
  future: { linear: { extends: 'defaultForFuture' }, inverse: { extends: 'defaultForFuture' } },
};
