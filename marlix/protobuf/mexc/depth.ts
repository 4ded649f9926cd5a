/*
 * Describes order book messages that share one shape of level and one set of leading fields, each
 * adding its own version fields. The item types are passed as values while the module loads, so
 * each must be defined before the message that holds it.
 */
import { MessageType } from '../../base/protobuf/messageType.ts';

// The bodies with order books. Their versions are numbers written as text.

const level = [
  ['price', 1, 'string'],
  ['quantity', 2, 'string'],
] as const;

/**
 * Takes up the numbers 1 to 3, so a message that spreads this must number its own fields from 4.
 */
const sidesOf = (item: MessageType) =>
  [
    ['asks', 1, item, 'repeated'],
    ['bids', 2, item, 'repeated'],
    ['eventType', 3, 'string'],
  ] as const;

export const PublicAggreDepthV3ApiItem = new MessageType('PublicAggreDepthV3ApiItem', level);

export const PublicAggreDepthsV3Api = new MessageType('PublicAggreDepthsV3Api', [
  ...sidesOf(PublicAggreDepthV3ApiItem),
  ['fromVersion', 4, 'string'],
  ['toVersion', 5, 'string'],
]);

export const PublicIncreaseDepthV3ApiItem = new MessageType('PublicIncreaseDepthV3ApiItem', level);

export const PublicIncreaseDepthsV3Api = new MessageType('PublicIncreaseDepthsV3Api', [
  ...sidesOf(PublicIncreaseDepthV3ApiItem),
  ['version', 4, 'string'],
]);

/**
 * Does not spread `sidesOf`, so `eventType` has number 2 here, while each item carries its own as
 * 3.
 */
export const PublicIncreaseDepthsBatchV3Api = new MessageType('PublicIncreaseDepthsBatchV3Api', [
  ['items', 1, PublicIncreaseDepthsV3Api, 'repeated'],
  ['eventType', 2, 'string'],
]);

export const PublicLimitDepthV3ApiItem = new MessageType('PublicLimitDepthV3ApiItem', level);

export const PublicLimitDepthsV3Api = new MessageType('PublicLimitDepthsV3Api', [
  ...sidesOf(PublicLimitDepthV3ApiItem),
  ['version', 4, 'string'],
]);
