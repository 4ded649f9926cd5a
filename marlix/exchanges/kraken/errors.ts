/*
 * Sorts Kraken's error texts by the exception that each becomes. `errorCodes` holds whole texts
 * and `errorTexts` fragments; handleErrors() reaches them through the `exceptions` of the
 * description, as `exact` and `broad`. Among the fragments "EOrder:" must stay last: placed
 * earlier, it would turn "EOrder:Cancel pending" into InvalidOrder before ":Cancel pending" had
 * its turn.
 */
import { errorTable } from '../../base/errorTable.ts';
import {
  CancelPending,
  InsufficientFunds,
  InvalidNonce,
  InvalidOrder,
  RateLimitExceeded,
} from '../../base/errors.ts';

/**
 * A whole text wins over the fragments below. "EOrder:Rate limit exceeded" becomes DDoSProtection
 * here, though the fragment ":Rate limit exceeded" would make it RateLimitExceeded. A new entry
 * can thus change the class of an error that a fragment caught until then, and callers that catch
 * by class will notice.
 */
export const errorCodes = errorTable({
  BadSymbol: [
    'EQuery:Invalid asset pair',
    'EQuery:Unknown asset',
    'EQuery:Unknown asset pair',
    'EFunding:Unknown asset',
  ],
  AuthenticationError: ['EAPI:Invalid key', 'EAPI:Invalid signature', 'ESession:Invalid session'],
  PermissionDenied: ['EGeneral:Permission denied', 'EAccount:Invalid permissions'],
  AccountSuspended: ['ETrade:User Locked', 'EAuth:Account temporary disabled'],
  InvalidAddress: ['EFunding:Unknown withdraw key'],
  InsufficientFunds: ['EFunding:Invalid amount', 'EOrder:Insufficient funds', 'EOrder:Margin level too low'],
  OrderNotFound: ['EOrder:Unknown order'],
  InvalidOrder: [
    'EGeneral:Invalid arguments:price',
    'EOrder:Invalid price:Invalid price argument',
    'EOrder:Order minimum not met',
  ],
  BadRequest: ['EGeneral:Invalid arguments', 'EFunding:No funding method'],
  InvalidNonce: ['EAPI:Invalid nonce'],
  DDoSProtection: [
    'EAPI:Rate limit exceeded',
    'EOrder:Rate limit exceeded',
    'EGeneral:Temporary lockout',
    'EGeneral:Too many requests',
    'EAuth:Too many requests',
  ],
  ExchangeNotAvailable: ['EService:Unavailable', 'EService:Busy'],
  OnMaintenance: ['EService:Market in post_only mode', 'EService:Market in cancel_only mode'],
});

/** Looked for in this order within a text that has no entry of its own. */
export const errorTexts = {
  ':Invalid order': InvalidOrder,
  ':Invalid arguments:volume': InvalidOrder,
  ':Invalid arguments:viqc': InvalidOrder,
  ':Invalid nonce': InvalidNonce,
  ':Insufficient funds': InsufficientFunds,
  ':Insufficient margin': InsufficientFunds,
  ':Cancel pending': CancelPending,
  ':Rate limit exceeded': RateLimitExceeded,
  ':Domain rate limit exceeded': RateLimitExceeded,
  Throttled: RateLimitExceeded,
  'EOrder:': InvalidOrder,
};
