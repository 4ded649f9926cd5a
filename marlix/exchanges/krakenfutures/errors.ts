/*
 * Maps the exchange's error words to error classes. Two tables serve failed answers, matched by
 * whole text or by fragment; the third serves answers that succeeded as requests but whose order
 * status reports a failure.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Compared with the whole error text. Codes that contain spaces, such as `Json Parse Error`, have
 * to stand in a list, because a plain string holds several codes separated by spaces. Here
 * `notFound` is a BadRequest, while as an order status it means OrderNotFound.
 */
export const errorCodes = errorTable({
  BadRequest: [
    'requiredArgumentMissing',
    'invalidAccount',
    'invalidAmount',
    'Bad Request',
    'invalidUnit',
    'notFound',
  ],
  ExchangeError: ['accountInactive', 'Json Parse Error', 'Server Error', 'unknownError'],
  ExchangeNotAvailable: 'unavailable Unavailable',
  InvalidNonce: 'nonceBelowThreshold nonceDuplicate',
  RateLimitExceeded: 'apiLimitExceeded',
  ContractUnavailable: 'marketUnavailable',
  AuthenticationError: 'authenticationError',
  InsufficientFunds: 'insufficientFunds',
});

/**
 * Matched inside longer texts, for errors that carry details around the code.
 */
export const errorTexts = errorTable({
  BadRequest: 'invalidArgument',
  InvalidNonce: 'nonceBelowThreshold nonceDuplicate',
});

/** The statuses by which a successful answer tells that an order was not placed, changed or cancelled. */
export const actionFailures = errorTable({
  InvalidOrder: `
    invalidOrderType invalidSide invalidSize invalidPrice outsidePriceCollar orderForEditNotAStop
    wouldCauseLiquidation wouldIncreasePriceDislocation marketIsPostOnly marketIsCancelOnly tooManyOrders
    fixedLeverageTooHigh clientOrderIdTooBig clientOrderIdInvalid wouldProcessAfterSpecifiedTime
    makerProtectionOrderLimitExceeded editAlreadyHeld`,
  InsufficientFunds: 'insufficientAvailableFunds',
  ExchangeError: 'selfFill tooManySmallOrders wouldNotReducePosition',
  BadRequest: 'maxPositionViolation clientOrderIdTooLong',
  ExchangeNotAvailable: 'marketSuspended marketInactive',
  DuplicateOrderId: 'clientOrderIdAlreadyExist',
  OrderImmediatelyFillable: 'postWouldExecute',
  OrderNotFillable: 'iocWouldNotExecute',
  OrderNotFound: 'orderForEditNotFound filled notFound',
});
