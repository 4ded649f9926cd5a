/*
 * Sorts the failures Coinbase reports into error classes, one table going by error code under the
 * name of each class, the other by message text with the imported class itself as the value.
 */
import { errorTable } from '../../base/errorTable.ts';
import { InsufficientFunds, InvalidNonce, OrderNotFound } from '../../base/errors.ts';

/**
 * A string may list many codes parted by spaces or line breaks, so a new code joins the string of
 * its class.
 */
export const errorCodes = errorTable({
  AuthenticationError: `
    two_factor_required personal_details_required identity_verification_required jumio_verification_required
    jumio_face_match_verification_required unverified_email authentication_error unauthorized
    invalid_authentication_method invalid_token revoked_token expired_token invalid_scope`,
  PermissionDenied: 'PERMISSION_DENIED',
  RateLimitExceeded: 'rate_limit_exceeded resource_exhausted',
  InsufficientFunds: `
    INSUFFICIENT_FUND INSUFFICIENT_FUNDS PREVIEW_INSUFFICIENT_FUND PREVIEW_INSUFFICIENT_FUNDS_FOR_FUTURES
    PREVIEW_INSUFFICIENT_LEDGER_BALANCE`,
  OrderNotFound: 'ORDER_NOT_FOUND',
  InvalidOrder: 'PREVIEW_STOP_PRICE_ABOVE_LAST_TRADE_PRICE',
  BadRequest: 'UNSUPPORTED_ORDER_CONFIGURATION INVALID_ARGUMENT',
});

export const errorTexts = {
  'Insufficient balance in source account': InsufficientFunds,
  'request timestamp expired': InvalidNonce,
  'order with this orderID was not found': OrderNotFound,
};
