/*
 * Maps the exchange's error codes and error phrases to exception classes. `checkResponse` in
 * core.ts looks up a reply's `errorCode` under `exact` and its `error` text under `broad`, so code
 * 216 becomes `InsufficientFunds`.
 */
import { errorTable } from '../../base/errorTable.ts';
import { BadRequest, BadSymbol, InvalidOrder } from '../../base/errors.ts';

export const exceptions = {
  exact: errorTable({
    BadRequest: '102 200 201 202 204 205 206 232 236 315 406 411',
    RateLimitExceeded: '103 104 105 110',
    ExchangeNotAvailable: '107 108 109',
    BadSymbol: '203',
    InvalidOrder: '210 211 212 213 214 215 217 233 234',
    InsufficientFunds: '216 408',
    OrderNotFound: '240',
    AuthenticationError: '300 301 302 303 304 305 306 308 309',
    PermissionDenied: '307 310 311 312 402 403',
    AccountSuspended: '317',
    OnMaintenance: '404',
    InvalidAddress: '409 412 413',
  }),
  broad: {
    'start parameter is invalid': BadRequest,
    'symbol parameter is invalid': BadSymbol,
    'amount parameter is invalid': InvalidOrder,
    'orderId parameter is invalid': InvalidOrder,
  },
};
