/** Root of every failure that the library reports. */
export class BaseError extends Error {}

/** Failures that repeating the same request will not cure. */
export class ExchangeError extends BaseError {}
export class AuthenticationError extends ExchangeError {}
/**
 * A handler for `AuthenticationError` catches this too, so test for the narrower class first.
 */
export class PermissionDenied extends AuthenticationError {}
export class AccountNotEnabled extends PermissionDenied {}
export class AccountSuspended extends AuthenticationError {}
export class ArgumentsRequired extends ExchangeError {}
export class BadRequest extends ExchangeError {}
export class BadSymbol extends BadRequest {}
export class OperationRejected extends ExchangeError {}
export class NoChange extends OperationRejected {}
/**
 * Whoever treats `NoChange` as harmless covers this case as well, since `instanceof` follows the
 * tree.
 */
export class MarginModeAlreadySet extends NoChange {}
export class MarketClosed extends OperationRejected {}
export class ManualInteractionNeeded extends OperationRejected {}
export class RestrictedLocation extends OperationRejected {}
export class InsufficientFunds extends ExchangeError {}
export class InvalidAddress extends ExchangeError {}
export class AddressPending extends InvalidAddress {}
export class InvalidOrder extends ExchangeError {}
/**
 * Being an `InvalidOrder`, it falls outside the failures that are repeated: asking again for an
 * unknown order is not expected to help.
 */
export class OrderNotFound extends InvalidOrder {}
export class OrderNotCached extends InvalidOrder {}
export class OrderImmediatelyFillable extends InvalidOrder {}
export class OrderNotFillable extends InvalidOrder {}
export class DuplicateOrderId extends InvalidOrder {}
export class ContractUnavailable extends InvalidOrder {}
export class NotSupported extends ExchangeError {}
export class InvalidProxySettings extends ExchangeError {}
export class ExchangeClosedByUser extends ExchangeError {}

/** Failures that may pass: the only ones that a request is repeated for. */
export class OperationFailed extends BaseError {}
/**
 * The parent decides about repetition, so moving a class between this branch and `ExchangeError`
 * changes how requests behave, not just how errors are grouped.
 */
export class NetworkError extends OperationFailed {}
export class DDoSProtection extends NetworkError {}
export class RateLimitExceeded extends NetworkError {}
export class ExchangeNotAvailable extends NetworkError {}
export class OnMaintenance extends ExchangeNotAvailable {}
/**
 * Its place under `NetworkError` makes it, and `ChecksumError` with it, a failure that may pass.
 */
export class InvalidNonce extends NetworkError {}
export class ChecksumError extends InvalidNonce {}
export class RequestTimeout extends NetworkError {}
/**
 * A sibling of `NetworkError`: a handler for that class does not catch unusable answers, one for
 * `OperationFailed` catches both.
 */
export class BadResponse extends OperationFailed {}
export class NullResponse extends BadResponse {}
export class CancelPending extends OperationFailed {}

/** Rejects a streamed result that is still awaited when its subscription is removed. */
export class UnsubscribeError extends BaseError {}

/**
 * The type of a class itself, not of an instance, so that tables such as the one from `errorTable`
 * can hold classes to construct later. The options can carry a `cause`.
 */
export type ErrorClass = new (message?: string, options?: ErrorOptions) => BaseError;

/** Every class of the tree by its name. */
export const errorClasses = {
  BaseError,
  ExchangeError,
  AuthenticationError,
  PermissionDenied,
  AccountNotEnabled,
  AccountSuspended,
  ArgumentsRequired,
  BadRequest,
  BadSymbol,
  OperationRejected,
  NoChange,
  MarginModeAlreadySet,
  MarketClosed,
  ManualInteractionNeeded,
  RestrictedLocation,
  InsufficientFunds,
  InvalidAddress,
  AddressPending,
  InvalidOrder,
  OrderNotFound,
  OrderNotCached,
  OrderImmediatelyFillable,
  OrderNotFillable,
  DuplicateOrderId,
  ContractUnavailable,
  NotSupported,
  InvalidProxySettings,
  ExchangeClosedByUser,
  OperationFailed,
  NetworkError,
  DDoSProtection,
  RateLimitExceeded,
  ExchangeNotAvailable,
  OnMaintenance,
  InvalidNonce,
  ChecksumError,
  RequestTimeout,
  BadResponse,
  NullResponse,
  CancelPending,
  UnsubscribeError,
} as const;

// Set by hand: a minified page has other class names.
for (const [name, errorClass] of Object.entries(errorClasses)) {
  // Each prototype gets its own name; a class left out of `errorClasses` would report the name of
  // its nearest listed ancestor. The property is not enumerable, so it stays out of the keys of an
  // error, and it remains writable so that a single instance can still be renamed.
  Object.defineProperty(errorClass.prototype, 'name', { value: name, writable: true, configurable: true });
}
