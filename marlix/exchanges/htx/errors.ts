import { errorTable } from '../../base/errorTable.ts';
import { OnMaintenance, PermissionDenied } from '../../base/errors.ts';

/** By error code, or by the message where the exchange gives no telling code. */
export const errorCodes = errorTable({
  AuthenticationError: '403 1003 api-signature-check-failed api-signature-not-valid',
  AccountNotEnabled: '1010 1220',
  BadSymbol: [
    '1013',
    '1066',
    'base-symbol-trade-disabled',
    'base-symbol-error',
    'invalid symbol',
    'symbol trade not open now',
    'require-symbol',
  ],
  OrderNotFound: '1017 1061 order-orderstate-error order-queryorder-invalid base-record-invalid',
  InvalidOrder: `
    1034 1036 1039 1041 1051 1067 1094 1461 invalid-amount order-limitorder-amount-min-error
    order-limitorder-amount-max-error order-marketorder-amount-min-error order-limitorder-price-min-error
    order-limitorder-price-max-error order-limitorder-price-buy-min-error
    order-limitorder-price-buy-max-error order-limitorder-price-sell-min-error
    order-limitorder-price-sell-max-error order-stop-order-hit-trigger order-value-min-error
    order-invalid-price order-holding-limit-failed order-orderprice-precision-error
    order-etp-nav-price-max-error`,
  InsufficientFunds: '1047 1048 account-frozen-balance-insufficient-error dw-insufficient-balance',
  BadRequest: `
    1303 4007 bad-request validation-format-error validation-constraints-required base-date-limit-error
    invalid-address base-currency-chain-error base-withdraw-fee-error dw-withdraw-min-limit`,
  PermissionDenied: 'api-not-support-temp-addr',
  RequestTimeout: 'timeout',
  ExchangeNotAvailable: 'gateway-internal-error order-update-error',
  OnMaintenance: 'system-maintenance',
  RateLimitExceeded: ['base-request-exceed-frequency-limit', 'rate-too-many-requests', 'request limit'],
});

/** Texts anywhere in the answer; the first one found counts. */
export const errorTexts = {
  'contract is restricted of closing positions on API.  Please contact customer service': OnMaintenance,
  maintain: OnMaintenance,
  'API key has no permission': PermissionDenied,
};
