/*
 * Defines the outer message that a frame is decoded with, and gathers the message types of the
 * three sibling modules under one import. The field number of the body tells which type decodes
 * it: 313 means `PublicAggreDepthsV3Api`, for example. As the bodies form a oneof, at most one of
 * them is set in a message. The fields 3 to 6 stand beside the body and may be absent.
 */
import { MessageType } from '../../base/protobuf/messageType.ts';
import * as account from './account.ts';
import * as depth from './depth.ts';
import * as marketData from './marketData.ts';

export * from './account.ts';
export * from './depth.ts';
export * from './marketData.ts';

/** Each binary frame of MEXC's spot streams: its channel, its market, two times in milliseconds, and one body. */
export const PushDataV3ApiWrapper = new MessageType('PushDataV3ApiWrapper', [
  ['channel', 1, 'string'],
  ['publicDeals', 301, marketData.PublicDealsV3Api, 'oneof body'],
  ['publicIncreaseDepths', 302, depth.PublicIncreaseDepthsV3Api, 'oneof body'],
  ['publicLimitDepths', 303, depth.PublicLimitDepthsV3Api, 'oneof body'],
  ['privateOrders', 304, account.PrivateOrdersV3Api, 'oneof body'],
  ['publicBookTicker', 305, marketData.PublicBookTickerV3Api, 'oneof body'],
  ['privateDeals', 306, account.PrivateDealsV3Api, 'oneof body'],
  ['privateAccount', 307, account.PrivateAccountV3Api, 'oneof body'],
  ['publicSpotKline', 308, marketData.PublicSpotKlineV3Api, 'oneof body'],
  ['publicMiniTicker', 309, marketData.PublicMiniTickerV3Api, 'oneof body'],
  ['publicMiniTickers', 310, marketData.PublicMiniTickersV3Api, 'oneof body'],
  ['publicBookTickerBatch', 311, marketData.PublicBookTickerBatchV3Api, 'oneof body'],
  ['publicIncreaseDepthsBatch', 312, depth.PublicIncreaseDepthsBatchV3Api, 'oneof body'],
  ['publicAggreDepths', 313, depth.PublicAggreDepthsV3Api, 'oneof body'],
  ['publicAggreDeals', 314, marketData.PublicAggreDealsV3Api, 'oneof body'],
  ['publicAggreBookTicker', 315, marketData.PublicAggreBookTickerV3Api, 'oneof body'],
  ['symbol', 3, 'string', 'optional'],
  ['symbolId', 4, 'string', 'optional'],
  ['createTime', 5, 'int64', 'optional'],
  ['sendTime', 6, 'int64', 'optional'],
]);

/** All the types by name. */
const mexcPushMessages = Object.freeze({ PushDataV3ApiWrapper, ...account, ...marketData, ...depth });

/**
 * The namespace spreads pick up each type that the three modules export, so a new one there needs
 * no entry here. Names must stay unique among them, since a later spread replaces an earlier one.
 */
export default mexcPushMessages;
