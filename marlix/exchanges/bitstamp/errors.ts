/*
 * Ties the exchange's refusal texts and codes to error classes, for `checkResponse` to look up.
 * Each text is tried against both tables, while a response code is tried only against `exact`.
 */
import { errorTable } from '../../base/errorTable.ts';
import { InsufficientFunds, InvalidAddress, InvalidOrder } from '../../base/errors.ts';

/**
 * Keys in `exact` must equal the whole text, which is why 'Order not found' is listed with and
 * without its full stop. Keys in `broad` are fragments, for messages whose remainder varies:
 * 'Minimum order size is 10 USD' gives `InvalidOrder`.
 */
export const exceptions = {
  exact: errorTable({
    PermissionDenied: [
      'No permission found',
      'IP address not allowed',
      'Your account is frozen',
      'Please update your profile with your FATCA information, before using API.',
    ],
    AuthenticationError: [
      'API key not found',
      'Invalid signature',
      'Authentication failed',
      'Missing key, signature and nonce parameters',
      'Wrong API key format',
    ],
    InvalidNonce: ['Invalid nonce'],
    RateLimitExceeded: ['400.002', '400.067', '400.068'],
    InsufficientFunds: ['400.009', '400.075'],
    DuplicateOrderId: ['400.019'],
    OrderNotFound: ['Order not found.', 'Order not found', '404.002'],
    OnMaintenance: ["Bitstamp.net is under scheduled maintenance. We'll be back soon."],
    ExchangeNotAvailable: ['Order could not be placed.', '500.002', '500.007', '500.013'],
    BadRequest: ['Invalid offset.'],
    AccountSuspended: ['Trading is currently unavailable for your account.'],
  }),
  broad: {
    'Minimum order size is': InvalidOrder,
    'Price is more than': InvalidOrder,
    'Check your account balance for details.': InsufficientFunds,
    'Ensure this value has at least': InvalidAddress,
    'Ensure that there are no more than': InvalidOrder,
  },
};
