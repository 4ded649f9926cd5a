import { errorTable } from '../../base/errorTable.ts';
import { BadRequest, OrderNotFound, PermissionDenied, RateLimitExceeded } from '../../base/errors.ts';

/** Several codes equal HTTP statuses. The texts stand in `msg`, some in `data`. */
export const errorCodes = {
  ...errorTable({
    OrderNotFound: '100001 126043 130103 130108',
    InvalidOrder: `
      103000 126003 126022 126027 126028 126029 126030 126033 126034 126036 126044 130308 130309 130311
      130312 130313 130314 210014 300000 300009 300012 330005 330012 400200 400330 400350 400370 400760
      600101`,
    DuplicateOrderId: '300018',
    InsufficientFunds: '126013 130105 130203 130301 200004 210021 230003 260100 300003 330008 600100',
    BadRequest: '400 100004 130101 130204 400100 400400 401000 408000 415000 900014',
    BadSymbol: '400000 400600',
    AuthenticationError: '401 400001 400003 400004 400005 400006 400007 400401',
    NotSupported: `
      403 404 405 415 126001 126021 126045 126046 130106 130303 130304 130305 130306 130307 130315 400008
      404000`,
    RateLimitExceeded: '429 1015 429000',
    ExchangeNotAvailable: '500 503 500000',
    PermissionDenied: '101030 112010 126005 126047 126048 130201 130302 400303',
    InvalidAddress: '260000 260220',
    InvalidNonce: '400002',
    RestrictedLocation: '400500',
    AccountSuspended: '411100',
  }),
  ...errorTable({
    OrderNotFound: [
      'Order not exist or not allow to be cancelled',
      'The order does not exist.',
      'order not exist',
      'order not exist.',
      'order_not_exist',
    ],
    InvalidOrder: [
      'order_not_exist_or_not_allow_to_cancel',
      'Order size below the minimum requirement.',
      'Order size increment invalid.',
      'The quantity is below the minimum requirement.',
    ],
    InsufficientFunds: ['Unsuccessful! Exceeded the max. funds out-transfer limit'],
    BadRequest: [
      'The amount increment is invalid.',
      'not in the given range!',
      'recAccountType not in the given range',
    ],
    BadSymbol: ['Unsupported trading pair.'],
  }),
};

/** Parts of a refused answer. */
export const errorTexts = {
  'pageSize should not greater than 500': BadRequest,
  'Exceeded the access frequency': RateLimitExceeded,
  'Too many requests': RateLimitExceeded,
  'require more permission': PermissionDenied,
  'Position does not exist': OrderNotFound,
};
