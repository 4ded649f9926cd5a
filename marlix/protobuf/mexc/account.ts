/*
 * Describes three protobuf messages as tables of field name, field number and type: an account
 * balance with its change, a deal and an order. The index module places each one in the wrapper as
 * a possible body. Prices, quantities and amounts are strings, so they arrive as decimal text
 * without floating-point rounding.
 */
import { MessageType } from '../../base/protobuf/messageType.ts';

// The bodies of the private streams. A "quantity" is in the base currency, the "amount" of a deal or order in the quote.

export const PrivateAccountV3Api = new MessageType('PrivateAccountV3Api', [
  ['vcoinName', 1, 'string'],
  ['coinId', 2, 'string'],
  ['balanceAmount', 3, 'string'],
  ['balanceAmountChange', 4, 'string'],
  ['frozenAmount', 5, 'string'],
  ['frozenAmountChange', 6, 'string'],
  ['type', 7, 'string'],
  ['time', 8, 'int64'],
]);

/**
 * On the wire a field is known by its number, not its name: `price` as number 1 with a
 * length-delimited value has the tag 1 * 8 + 2 = 10. A changed number would therefore read another
 * field.
 */
export const PrivateDealsV3Api = new MessageType('PrivateDealsV3Api', [
  ['price', 1, 'string'],
  ['quantity', 2, 'string'],
  ['amount', 3, 'string'],
  ['tradeType', 4, 'int32'],
  ['isMaker', 5, 'bool'],
  ['isSelfTrade', 6, 'bool'],
  ['tradeId', 7, 'string'],
  ['clientOrderId', 8, 'string'],
  ['orderId', 9, 'string'],
  ['feeAmount', 10, 'string'],
  ['feeCurrency', 11, 'string'],
  ['time', 12, 'int64'],
]);

/**
 * Number 12 and those from 17 on are optional, which in protobuf keeps an unset field distinct
 * from one sent as 0 or as empty text.
 */
export const PrivateOrdersV3Api = new MessageType('PrivateOrdersV3Api', [
  ['id', 1, 'string'],
  ['clientId', 2, 'string'],
  ['price', 3, 'string'],
  ['quantity', 4, 'string'],
  ['amount', 5, 'string'],
  ['avgPrice', 6, 'string'],
  ['orderType', 7, 'int32'],
  ['tradeType', 8, 'int32'],
  ['isMaker', 9, 'bool'],
  ['remainAmount', 10, 'string'],
  ['remainQuantity', 11, 'string'],
  ['lastDealQuantity', 12, 'string', 'optional'],
  ['cumulativeQuantity', 13, 'string'],
  ['cumulativeAmount', 14, 'string'],
  ['status', 15, 'int32'],
  ['createTime', 16, 'int64'],
  ['market', 17, 'string', 'optional'],
  ['triggerType', 18, 'int32', 'optional'],
  ['triggerPrice', 19, 'string', 'optional'],
  ['state', 20, 'int32', 'optional'],
  ['ocoId', 21, 'string', 'optional'],
  ['routeFactor', 22, 'string', 'optional'],
  ['symbolId', 23, 'string', 'optional'],
  ['marketId', 24, 'string', 'optional'],
  ['marketCurrencyId', 25, 'string', 'optional'],
  ['currencyId', 26, 'string', 'optional'],
]);
