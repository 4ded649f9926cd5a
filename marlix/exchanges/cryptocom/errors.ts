/*
 * Sorts the exchange's answer codes by the exception each one raises; describe() hands the table
 * to the base as exact matches for handleErrors().
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Codes are parted by spaces, and none stands under two names.
 */
export const errorCodes = errorTable({
  DuplicateOrderId: '204 205',
  InvalidOrder:
    '213 219 314 315 325 415 30006 30007 30008 30009 30013 30014 30016 30017 30023 30024 30025 43003 43004 43005',
  BadRequest:
    '10004 10008 10009 20001 30004 30005 30010 40001 40002 40003 40004 40005 40006 40007 40107 43012',
  PermissionDenied: '10002 10003 10005',
  AuthenticationError: '40101 40103 40104',
  InvalidNonce: '10007 40102',
  InsufficientFunds: '306 321 20002',
  ExchangeNotAvailable: '50001',
  AccountNotEnabled: '20005',
  BadSymbol: '30003',
  OrderNotFound: '316 40401',
  DDoSProtection: '10006',
  RequestTimeout: '620 40801',
  RateLimitExceeded: '42901',
  OnMaintenance: '9010001',
});
