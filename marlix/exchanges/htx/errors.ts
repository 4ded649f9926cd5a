import { errorTable } from '../../base/errorTable.ts';
import { PermissionDenied } from '../../base/errors.ts';
import { spotErrorCodes, spotErrorTexts } from '../../protocols/htx/spot.ts';

/** By error code, or by the message where the exchange gives no telling code. */
export const errorCodes = {
  ...spotErrorCodes,
  ...errorTable({
    AuthenticationError: '403 1003',
    AccountNotEnabled: '1010 1220',
    BadSymbol: '1013 1066 require-symbol',
    OrderNotFound: '1017 1061',
    InvalidOrder: `
      1034 1036 1039 1041 1051 1067 1094 1461 order-limitorder-price-buy-min-error
      order-limitorder-price-buy-max-error order-limitorder-price-sell-min-error
      order-limitorder-price-sell-max-error order-stop-order-hit-trigger order-value-min-error
      order-invalid-price`,
    InsufficientFunds: '1047 1048',
    BadRequest: `
      1303 4007 validation-format-error validation-constraints-required base-withdraw-fee-error
      dw-withdraw-min-limit`,
    RateLimitExceeded: ['base-request-exceed-frequency-limit', 'rate-too-many-requests', 'request limit'],
  }),
};

/** Texts anywhere in the answer; the first one found counts. */
export const errorTexts = { ...spotErrorTexts, 'API key has no permission': PermissionDenied };
