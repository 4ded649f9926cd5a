import { errorTable } from '../../base/errorTable.ts';
import { ExchangeNotAvailable, PermissionDenied } from '../../base/errors.ts';
import { spotErrorCodes, spotErrorTexts } from '../../protocols/htx/spot.ts';

/** By error code, or by the message where the exchange gives no telling code. */
export const errorCodes = {
  ...spotErrorCodes,
  ...errorTable({
    AuthenticationError: '403 1003 1253',
    AccountNotEnabled: '1010 1220',
    PermissionDenied: '1109 1110 1111 1112 1113 1114 1115',
    BadSymbol: '1013 1066 require-symbol',
    OrderNotFound: '1017 1061 1063 1071',
    CancelPending: '1062',
    DuplicateOrderId: '1050',
    InvalidOrder: `
      1034 1036 1039 1041 1051 1067 1094 1461 order-limitorder-price-buy-min-error
      order-limitorder-price-buy-max-error order-limitorder-price-sell-min-error
      order-limitorder-price-sell-max-error order-stop-order-hit-trigger order-value-min-error
      order-invalid-price`,
    InsufficientFunds: '1047 1048',
    BadRequest: `
      1303 4007 validation-format-error validation-constraints-required base-withdraw-fee-error
      dw-withdraw-min-limit`,
    RateLimitExceeded: [
      '1032',
      'base-request-exceed-frequency-limit',
      'rate-too-many-requests',
      'request limit',
    ],
    ExchangeNotAvailable: '500 1001',
    OnMaintenance: '1431',
  }),
};

/** Texts anywhere in the answer; the first one found counts. */
export const errorTexts = {
  ...spotErrorTexts,
  'API key has no permission': PermissionDenied,
  'Abnormal service': ExchangeNotAvailable,
  // On contracts only: the code that comes with it also means a wrong signature.
  'Abnormal redis operation': ExchangeNotAvailable,
};
