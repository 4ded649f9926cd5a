import { errorTable } from '../../base/errorTable.ts';

export const INVALID_SESSION = 'ESession:Invalid session';
export const ALREADY_SUBSCRIBED = 'Already subscribed';

export const streamErrorCodes = errorTable({ BadRequest: ['Event(s) not found'] });

/** What the text of a refusal contains. */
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
  RateLimitExceeded: ['EAuth:Rate limit exceeded', 'EAuth:Too many requests', 'EOrder:Rate limit exceeded'],
  ExchangeError: ['EDatabase: Internal error (to be deprecated)', 'EGeneral:Internal error[:<code>]'],
  InvalidOrder: [
    'EOrder:Cannot open opposing position',
    'EOrder:Cannot open position',
    'EOrder:Invalid price',
    'EOrder:Margin allowance exceeded',
    'EOrder:Margin level too low',
    'EOrder:Margin position size exceeded (client would exceed the maximum position size for this pair)',
    'EOrder:Order minimum not met (volume too low)',
    'EOrder:Orders limit exceeded',
    'EOrder:Positions limit exceeded',
    'EOrder:Scheduled orders limit exceeded',
    'EOrder:Invalid order',
  ],
  InsufficientFunds: [
    'EOrder:Insufficient funds (insufficient user funds)',
    'EOrder:Insufficient margin (exchange does not have sufficient funds to allow margin trading)',
  ],
  OrderNotFound: ['EOrder:Unknown position', 'EOrder:Unknown order'],
  ExchangeNotAvailable: ['EService:Deadline elapsed', 'EService:Unavailable'],
  NotSupported: [
    'EService:Market in cancel_only mode',
    'EService:Market in limit_only mode',
    'EService:Market in post_only mode',
  ],
});
