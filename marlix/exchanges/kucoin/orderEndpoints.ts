/** Spot orders have endpoints of their own by the way they were placed. */
export type SpotOrderKind = 'marginStop' | 'stop' | 'margin' | 'sync' | 'hf' | 'plain';

interface Placement {
  isStop: boolean;
  isMargin: boolean;
  isSync?: boolean;
  isHf: boolean;
}

/**
 * Flags can be set together, so the order of the checks decides: a stop order stays one whatever
 * isSync and isHf say, and margin outranks both of them too. For example, { isStop: false,
 * isMargin: true, isHf: true } gives 'margin'. A missing isSync counts as false.
 */
export function spotOrderKind({ isStop, isMargin, isSync, isHf }: Placement): SpotOrderKind {
  if (isStop) return isMargin ? 'marginStop' : 'stop';
  if (isMargin) return 'margin';
  if (isSync) return 'sync';
  return isHf ? 'hf' : 'plain';
}

/**
 * The const assertion keeps the names as literal types, so that a caller's this[endpoint] is
 * checked against real method names. Callers index these tables by kind, so a new SpotOrderKind
 * needs a row in each.
 */
export const cancelsById = {
  marginStop: 'privateDeleteHfMarginStopOrderCancelById',
  stop: 'privateDeleteStopOrderOrderId',
  margin: 'privateDeleteHfMarginOrdersOrderId',
  sync: 'privateDeleteHfOrdersSyncOrderId',
  hf: 'privateDeleteHfOrdersOrderId',
  plain: 'privateDeleteOrdersOrderId',
} as const;

export const cancelsByClientId = {
  marginStop: 'privateDeleteHfMarginStopOrderCancelByClientOid',
  stop: 'privateDeleteStopOrderCancelOrderByClientOid',
  margin: 'privateDeleteHfMarginOrdersClientOrderClientOid',
  sync: 'privateDeleteHfOrdersSyncClientOrderClientOid',
  hf: 'privateDeleteHfOrdersClientOrderClientOid',
  plain: 'privateDeleteOrderClientOrderClientOid',
} as const;

/**
 * Lookups make no difference between 'sync' and 'hf' orders, whereas cancelling and placing do.
 */
export const queriesById = {
  marginStop: 'privateGetHfMarginStopOrderOrderId',
  stop: 'privateGetStopOrderOrderId',
  margin: 'privateGetHfMarginOrdersOrderId',
  sync: 'privateGetHfOrdersOrderId',
  hf: 'privateGetHfOrdersOrderId',
  plain: 'privateGetOrdersOrderId',
} as const;

export const queriesByClientId = {
  marginStop: 'privateGetHfMarginStopOrderClientOid',
  stop: 'privateGetStopOrderQueryOrderByClientOid',
  margin: 'privateGetHfMarginOrdersClientOrderClientOid',
  sync: 'privateGetHfOrdersClientOrderClientOid',
  hf: 'privateGetHfOrdersClientOrderClientOid',
  plain: 'privateGetOrderClientOrderClientOid',
} as const;

export const placements = {
  marginStop: 'privatePostHfMarginStopOrder',
  stop: 'privatePostStopOrder',
  margin: 'privatePostHfMarginOrder',
  sync: 'privatePostHfOrdersSync',
  hf: 'privatePostHfOrders',
  plain: 'privatePostOrders',
} as const;
