/*
 * Ties the exchange's error codes and message texts to the names of error classes, for numeric
 * codes and for words alike.
 */
import { errorTable } from '../../base/errorTable.ts';

export const errorCodes = errorTable({
  AuthenticationError: '-1040 -1041 -1042 -1043 -1044 -1047 -1049',
  BadRequest: '-1045 -1046 -1128 -1135 -1140 -1142 -1150 -1160 -1170 -1171',
  PermissionDenied: '-1050 -1051 -1052 -1053 -1055 -1056 -1057 -1058 -1190 -3235 -3236',
  InvalidOrder: '-1115 -1116 -1117 -1180 -3006 -3007 -3200 -3313',
  BadSymbol: '-1121 -2007',
  ArgumentsRequired: '-1141',
  OrderNotFound: '-2200 FAILED_ORDER_NOT_FOUND',
});

/**
 * A text with spaces stands in an array, as spaces part the entries of a string.
 */
export const errorTexts = errorTable({
  InsufficientFunds: ['amount not enough'],
  BadRequest: 'INVALID_ARGUMENT',
});
