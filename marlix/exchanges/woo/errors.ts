/*
 * Assigns the exchange's error codes and message texts to error classes. The description in
 * core.ts takes the first table for exact matches and the second for broad ones.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Codes are separated by white space, including line breaks. Each stands under one class only, so
 * its meaning does not depend on the order.
 */
export const errorCodes = errorTable({
  OperationFailed: '-1000 -1011 302109 302311 302312 302313 317154 317174',
  AuthenticationError: '-1001 -1002',
  AccountSuspended: '302307',
  RateLimitExceeded: '-1003',
  BadRequest: '-1004 -1005 -1006 -1007 -1009 -1012',
  InvalidOrder: '-1008 -1101 -1102 -1103 -1104 -1105',
  InsufficientFunds: `302102 302103 302104 302118 302119 302128 302154 302155 302157 302166 302167 302169 302170 302192
    302193 302301 302305`,
  DuplicateOrderId: '302117',
  OrderNotFound: '302127 302129 317152 317177 317184',
});

/** Texts anywhere in the answer; the first one found counts. */
export const errorTexts = errorTable({
  OnMaintenance: ['maintenance'],
  OrderNotFound: ['The order is completed'],
  BadRequest: [
    'symbol must not be blank',
    'The token is not supported',
    'Your order and symbol are not valid or already canceled',
  ],
});
