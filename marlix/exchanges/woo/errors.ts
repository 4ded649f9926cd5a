import { errorTable } from '../../base/errorTable.ts';

export const errorCodes = errorTable({
  OperationFailed: '-1000',
  AuthenticationError: '-1001 -1002',
  RateLimitExceeded: '-1003',
  BadRequest: '-1004 -1005 -1006 -1007 -1009 -1012',
  InvalidOrder: '-1008 -1101 -1102 -1103 -1104 -1105',
});

/** Texts anywhere in the answer; the first one found counts. */
export const errorTexts = errorTable({
  ExchangeError: ['Can not place'],
  OnMaintenance: ['maintenance'],
  BadRequest: [
    'symbol must not be blank',
    'The token is not supported',
    'Your order and symbol are not valid or already canceled',
    'Insufficient WOO. Please enable margin trading for leverage trading',
  ],
});
