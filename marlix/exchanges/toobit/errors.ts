/*
 * Maps the exchange's error codes and message texts to the library's exception classes. The two
 * tables serve as the exact and the broad part of `exceptions`, and `checkResponse` supplies a
 * code for the first and a message for the second.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Codes are listed as words in one string, parted by spaces or line breaks, while the texts below
 * need arrays because they contain spaces themselves. A code belongs under one class only; moving
 * it changes which exception callers catch.
 */
export const errorCodes = errorTable({
  PermissionDenied: '-1002 -2014 -2015',
  RateLimitExceeded: '-1003 -1015',
  BadRequest: `
    -1004 -1100 -1101 -1102 -1103 -1104 -1105 -1106 -1111 -1114 -1115 -1116 -1117 -1120 -1121 -1128 -1130
    -2016 -3103 -3129`,
  InvalidNonce: '-1021',
  AuthenticationError: '-1022',
  OperationRejected: `
    -1016 -1020 -1112 -1125 -1127 -1132 -1133 -1134 -1135 -1136 -1137 -1138 -1140 -1144 -1145 -1193
    -1194 -1195 -1196 -1197 -1198 -1199 -1200 -1201 -1202 -1203 -1206 -3101 -3102 -3105 -3107 -3108 -3109
    -3116 -3117 -3120 -3124 -3125 -3126 -3128`,
  InvalidOrder: '-1118 -1119',
  DuplicateOrderId: '-1141',
  InsufficientFunds: '-1131 -3110 -3130',
  OrderNotFound: '-1139 -1142 -1143 -2013',
  NotSupported: '-3131',
});

/** The codes -2010 and -2011 leave it to the text why an order or its cancel was refused. */
export const errorTexts = errorTable({
  OrderNotFound: ['Unknown order sent'],
  DuplicateOrderId: ['Duplicate order sent'],
  OperationRejected: [
    'Market is closed',
    'Market orders are not supported for this symbol',
    'Iceberg orders are not supported for this symbol',
    'Stop loss orders are not supported for this symbol',
    'Stop loss limit orders are not supported for this symbol',
    'Take profit orders are not supported for this symbol',
    'Take profit limit orders are not supported for this symbol',
    'IcebergQty exceeds QTY',
    'Order would trigger immediately',
    'Cancel order is invalid. Check origClOrdId and orderId',
    'Order would immediately match and take',
  ],
  InsufficientFunds: ['Account has insufficient balance for requested action'],
  BadRequest: ['QTY is zero or less', 'Unsupported order combination'],
  PermissionDenied: ['This action disabled is on this account'],
});
