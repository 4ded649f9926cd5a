/*
 * Assigns the exchange's error texts to exception classes in two tables, which `describe` passes
 * on as the exact and the broad `exceptions`. `handleErrors` has one picked text, or the status,
 * matched against the first and the whole body against the second.
 */
import { BadRequest, InsufficientFunds, InvalidOrder, PermissionDenied } from '../../base/errors.ts';
import { errorTable } from '../../base/errorTable.ts';

/** Whole texts; the numbers are what an answer has as its `status`. */
export const errorMessages = errorTable({
  AuthenticationError: ['Unauthorized request.'],
  BadSymbol: ['The market format is invalid.', 'Market is not available'],
  BadRequest: ['Invalid payload.', 'The selected from is invalid.'],
  InvalidOrder: ['Amount must be greater than 0', 'The order id field is required.'],
  DuplicateOrderId: ['This client order id is already used by the current account.'],
  PermissionDenied: [
    'This action is unauthorized.',
    'This API Key is not authorized to perform this action.',
  ],
  OrderNotFound: ['Unexecuted order was not found.', 'Order was not found.', 'order not found.', '422'],
  ExchangeNotAvailable: ['503'],
});

/**
 * Fragments that are looked for in the whole body, so a key may stop before a changing number: a
 * body with 'Total is less than 5' gives InvalidOrder.
 */
export const errorTexts = {
  'limit must be less than or equal to': BadRequest,
  'The Price should be less than or equal to': InvalidOrder,
  'The Price should be greater than or equal to': InvalidOrder,
  'This action is unauthorized': PermissionDenied,
  'Given amount is less than min amount': InvalidOrder,
  'Min amount step': InvalidOrder,
  'Total is less than': InvalidOrder,
  'fee must be no less than': InvalidOrder,
  'Not enough balance': InsufficientFunds,
  'Enable your key in API settings': PermissionDenied,
  "You don't have such amount for transfer": InsufficientFunds,
};
