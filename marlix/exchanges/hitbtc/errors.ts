/*
 * Groups the exchange's error codes, parted by spaces, under the error class they stand for; the
 * core's description uses the table for exact matches.
 */
import { errorTable } from '../../base/errorTable.ts';

export const errorCodes = errorTable({
  RateLimitExceeded: '429',
  ExchangeNotAvailable: '503 504',
  OnMaintenance: '20010',
  AuthenticationError: '1002 1004 1005',
  PermissionDenied: '600 1003 20044',
  AccountSuspended: '10021 21003 21004',
  BadSymbol: '2001',
  BadRequest: '2002 2003 2010 2011 2012 2020 2022 10001 10022',
  InvalidOrder: '2024 20008 20009 20045 20047 20048 20049',
  InsufficientFunds: '20001',
  OrderNotFound: '20002',
});
