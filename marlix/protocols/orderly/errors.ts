// The error codes of the Orderly network: modetrade and woofipro.
import { errorTable } from '../../base/errorTable.ts';

export const errorCodes = errorTable({
  AuthenticationError: '-1001 -1002 3 9',
  RateLimitExceeded: '-1003',
  BadRequest: '-1004 -1005 -1007 -1012 -1201 -1202 2 15 29',
  InvalidOrder: '-1006 -1008 -1102 -1103 -1104 -1105',
  InsufficientFunds: '-1009 -1101',
  NetworkError: '-1011',
});
