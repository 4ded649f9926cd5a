/*
 * Tells which error class belongs to which refusal, by code or by a piece of the message; the
 * exchange's description takes both tables in.
 */
import { ExchangeNotAvailable, OperationFailed, PermissionDenied } from '../../base/errors.ts';
import { errorTable } from '../../base/errorTable.ts';

/**
 * Each text lists codes parted by white space, so a long list may run over several lines.
 */
export const errorCodes = errorTable({
  PermissionDenied: '23 158 4007 4011 4512',
  AuthenticationError: '24 25 34 4005 4006 4008',
  AccountSuspended: '4115',
  ExchangeNotAvailable: '35 4001',
  RequestTimeout: '36 4002',
  RateLimitExceeded: '213 4123 4213',
  InsufficientFunds: '107 3109',
  OrderNotFound: '600 3600',
  InvalidOrder: `
    601 602 606 3127 3606 3612 3613 3614 3615 3616 3617 3618 3619 3620 3621 3622 3627 3628 3629 3632 3633 3634
    3635`,
  BadRequest: '4004',
  BadSymbol: '4117',
});

/**
 * These are matched as parts of a message, so keep them specific.
 */
export const errorTexts = {
  'ip not allow visit': PermissionDenied,
  'service too busy': ExchangeNotAvailable,
  'Service is not available during funding fee settlement': OperationFailed,
};
