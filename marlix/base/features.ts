import type { Dict } from './records.ts';
import { deepExtend } from './support/index.ts';

const plainOrder = {
  marginMode: false,
  triggerPrice: false,
  triggerPriceType: undefined,
  triggerDirection: false,
  stopLossPrice: false,
  takeProfitPrice: false,
  attachedStopLossTakeProfit: undefined,
  timeInForce: { IOC: false, FOK: false, PO: false, GTD: false },
  hedged: false,
  trailing: false,
  leverage: false,
  marketBuyByCost: false,
  marketBuyRequiresPrice: false,
  selfTradePrevention: false,
  iceberg: false,
};

const plainQuery = { marginMode: false, trigger: false, trailing: false };
const anyTime = { limit: undefined, daysBack: undefined, untilDays: undefined };

/** What each operation can do unless the exchange says more. */
const plainAbilities: { [operation: string]: Dict } = {
  createOrder: plainOrder,
  createOrders: {},
  fetchMyTrades: { marginMode: false, ...anyTime },
  fetchOrder: plainQuery,
  fetchOpenOrders: { ...plainQuery, limit: undefined },
  fetchOrders: { ...plainQuery, ...anyTime },
  fetchClosedOrders: { ...plainQuery, ...anyTime, daysBackCanceled: undefined },
  fetchOHLCV: { limit: undefined },
};

/**
 * The `features` of one kind of market. Name each operation that it has, with what goes beyond the plain form:
 * `{ createOrder: { triggerPrice: true }, fetchOrder: {} }`.
 */
export function marketFeatures(own: Dict): Dict {
  const operations = Object.entries(plainAbilities).map(([operation, plain]) => [
    operation,
    own[operation] && deepExtend(plain, own[operation]),
  ]);
  return { sandbox: false, ...own, ...Object.fromEntries(operations) };
}

/** The whole `features` of an exchange that describes spot markets only. */
export function spotOnlyFeatures(own: Dict): Dict {
  return {
    spot: marketFeatures(own),
    swap: { linear: undefined, inverse: undefined },
    future: { linear: undefined, inverse: undefined },
  };
}
