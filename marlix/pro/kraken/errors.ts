/*
 * Sorts the texts of Kraken's stream refusals into error classes, with one table for whole texts
 * and one for fragments. Order matters in the second: "EOrder:Unknown order" has to meet
 * OrderNotFound before the bare "EOrder:" at the end, which would make it an InvalidOrder.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Shared with handleErrorMessage, which drops the kept token on this text; the request itself
 * still fails with an AuthenticationError.
 */
export const INVALID_SESSION = 'ESession:Invalid session';
/**
 * Becomes a BadRequest only when the refusal could not be settled as a subscription that already
 * runs.
 */
export const ALREADY_SUBSCRIBED = 'Already subscribed';

/**
 * These must equal the whole text; a longer message that merely contains one does not match here.
 */
export const streamErrorCodes = errorTable({ BadRequest: ['Event(s) not found'] });

/** What the text of a refusal contains, looked for in this order. */
export const streamErrorTexts = errorTable({
  BadRequest: [
    ALREADY_SUBSCRIBED,
    'Malformed request',
    'Pair field must be an array',
    'Pair field unsupported for this subscription type',
    'Subscription book depth must be an integer',
    'Subscription depth not supported',
    'Subscription field must be an object',
    'Subscription name invalid',
    'Subscription object unsupported field',
    'Subscription ohlc interval must be an integer',
    'Subscription ohlc interval not supported',
    'Subscription ohlc requires interval',
    'EGeneral:Invalid arguments',
    'ETrade:Invalid request',
  ],
  BadSymbol: ['Currency pair not in ISO 4217-A3 format', 'Currency pair not supported', 'Pair(s) not found'],
  PermissionDenied: ['EAccount:Invalid permissions'],
  AccountSuspended: ['EAuth:Account temporary disabled'],
  AuthenticationError: ['EAuth:Account unconfirmed', INVALID_SESSION],
  RateLimitExceeded: [
    'EAuth:Rate limit exceeded',
    'EAuth:Too many requests',
    'EOrder:Rate limit exceeded',
    'EOrder:Domain rate limit exceeded',
    'Throttled',
  ],
  InsufficientFunds: ['EOrder:Insufficient funds', 'EOrder:Insufficient margin'],
  OrderNotFound: ['EOrder:Unknown position', 'EOrder:Unknown order'],
  ExchangeNotAvailable: ['EService:Unavailable'],
  NotSupported: [
    'EService:Market in cancel_only mode',
    'EService:Market in limit_only mode',
    'EService:Market in post_only mode',
  ],
  // Whatever else there is to say against an order.
  InvalidOrder: ['EOrder:'],
});
