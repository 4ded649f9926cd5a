/*
 * Builds message types from rows that give a field's name, its protobuf number, its type and, for
 * lists, 'repeated'. The numbers identify fields on the wire, so changing one makes data land in
 * the wrong field or none. Wrappers take their item type as a value, so the item has to be
 * declared first, or loading the module throws.
 */
import { MessageType } from '../../base/protobuf/messageType.ts';

// The bodies with trades ("deals"), tickers and candles ("klines").

const deal = [
  ['price', 1, 'string'],
  ['quantity', 2, 'string'],
  ['tradeType', 3, 'int32'],
  ['time', 4, 'int64'],
] as const;

/**
 * Two types share these rows, and the batch reaches them through its items, so an edit here
 * changes all three. For example, askPrice has number 3 and is length-delimited, so its key byte
 * is 3 * 8 + 2 = 26.
 */
const bookTicker = [
  ['bidPrice', 1, 'string'],
  ['bidQuantity', 2, 'string'],
  ['askPrice', 3, 'string'],
  ['askQuantity', 4, 'string'],
] as const;

export const PublicDealsV3ApiItem = new MessageType('PublicDealsV3ApiItem', deal);

export const PublicDealsV3Api = new MessageType('PublicDealsV3Api', [
  ['deals', 1, PublicDealsV3ApiItem, 'repeated'],
  ['eventType', 2, 'string'],
]);

export const PublicAggreDealsV3ApiItem = new MessageType('PublicAggreDealsV3ApiItem', deal);

export const PublicAggreDealsV3Api = new MessageType('PublicAggreDealsV3Api', [
  ['deals', 1, PublicAggreDealsV3ApiItem, 'repeated'],
  ['eventType', 2, 'string'],
]);

export const PublicAggreBookTickerV3Api = new MessageType('PublicAggreBookTickerV3Api', bookTicker);

export const PublicBookTickerV3Api = new MessageType('PublicBookTickerV3Api', bookTicker);

export const PublicBookTickerBatchV3Api = new MessageType('PublicBookTickerBatchV3Api', [
  ['items', 1, PublicBookTickerV3Api, 'repeated'],
]);

/**
 * Prices, rates and volumes are declared as text, which keeps their decimal digits free of float
 * rounding.
 */
export const PublicMiniTickerV3Api = new MessageType('PublicMiniTickerV3Api', [
  ['symbol', 1, 'string'],
  ['price', 2, 'string'],
  ['rate', 3, 'string'],
  ['zonedRate', 4, 'string'],
  ['high', 5, 'string'],
  ['low', 6, 'string'],
  ['volume', 7, 'string'],
  ['quantity', 8, 'string'],
  ['lastCloseRate', 9, 'string'],
  ['lastCloseZonedRate', 10, 'string'],
  ['lastCloseHigh', 11, 'string'],
  ['lastCloseLow', 12, 'string'],
]);

export const PublicMiniTickersV3Api = new MessageType('PublicMiniTickersV3Api', [
  ['items', 1, PublicMiniTickerV3Api, 'repeated'],
]);

/** Its window starts at a time in seconds. */
export const PublicSpotKlineV3Api = new MessageType('PublicSpotKlineV3Api', [
  ['interval', 1, 'string'],
  ['windowStart', 2, 'int64'],
  ['openingPrice', 3, 'string'],
  ['closingPrice', 4, 'string'],
  ['highestPrice', 5, 'string'],
  ['lowestPrice', 6, 'string'],
  ['volume', 7, 'string'],
  ['amount', 8, 'string'],
  ['windowEnd', 9, 'int64'],
]);
