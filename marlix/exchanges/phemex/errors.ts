/*
 * Tells the exchange's failures apart as errors that callers can catch by kind. One table goes
 * from error names to the number codes that mean them, the other from message texts straight to
 * error classes. The second is needed where a number alone is too coarse.
 */
import { AuthenticationError, BadRequest, PermissionDenied } from '../../base/errors.ts';
import { errorTable } from '../../base/errorTable.ts';

/**
 * Each code stands under one name only; keep it so when adding one, or its meaning becomes
 * ambiguous. The long list spans several lines, so newlines and indents part its codes as well as
 * spaces.
 */
export const errorCodes = errorTable({
  AuthenticationError: '401',
  PermissionDenied: '34003 39996',
  AccountSuspended: '11022',
  BadRequest: '412 6001 11016 11025 11097 11098 11102 11103 11104 11113 19999 30000 30018',
  BadSymbol: '11027 11028 11070 39997',
  InsufficientFunds: '100 116 117 11001 11003 11005 11010 11082 11100 11101 11105 11106 35104',
  InvalidOrder: `
    11002 11004 11011 11012 11013 11014 11015 11031 11032 11034 11035 11036 11037 11038 11039 11040 11041
    11042 11043 11044 11045 11046 11047 11048 11049 11050 11051 11052 11053 11054 11055 11056 11057 11058
    11059 11060 11063 11064 11065 11066 11067 11068 11071 11072 11073 11074 11075 11076 11077 11078 11079
    11080 11081 11083 11084 11086 11087 11088 11089 11090 11091 11092 11093 11094 11095 11096 11108 11109
    11110 11111 11112 11114 11115 11116 11117 11118 11119 11120 11121 11122 11123 11124 11125 11126 11128
    11129 11130 11131 11132 11133 11134`,
  DuplicateOrderId: '10001 11033 11085',
  OrderNotFound: '10002 11062',
  CancelPending: '10003 10004 10005 11061',
  ExchangeNotAvailable: '11107',
  RateLimitExceeded: '39995',
});

/**
 * Code 401 by itself means AuthenticationError, but two messages that begin with 401 mean
 * PermissionDenied.
 */
export const errorTexts = {
  '401 Insufficient privilege': PermissionDenied,
  '401 Request IP mismatch': PermissionDenied,
  'Failed to find api-key': AuthenticationError,
  'Missing required parameter': BadRequest,
  'API Signature verification failed': AuthenticationError,
  'Api key not found': AuthenticationError,
};
