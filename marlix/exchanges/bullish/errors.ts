/*
 * Maps the exchange's error codes, and parts of its error names, to error classes. `BullishCore`
 * installs both tables as its `exceptions`, and its `checkResponse` looks a name up before the
 * code.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Codes are text, separated by spaces or line breaks. '0' and '1001' are absent because
 * `checkResponse` counts them as success.
 */
export const errorCodes = errorTable({
  BadRequest: `
    1 13 15 18 1002 2001 2002 2003 2004 2006 2007 2008 2012 2016 2017 2018 3031 3063 8311 8313 8322 8332
    8333 8334`,
  InvalidOrder: '5 2013 6007 6011 6012 6013',
  DuplicateOrderId: '6 3007 3023',
  ExchangeNotAvailable: '8301 8307 8329',
  OnMaintenance: '6050',
  BadSymbol: '2009',
  AuthenticationError: '2010 2011 8327',
  OperationRejected: '2015 2021 3047 3048 3049 8315 8316 8317',
  PermissionDenied: '2020 3003 3033',
  InvalidNonce: '2029 2035',
  InsufficientFunds: '3001 3004 3005 3006 3051 3052',
  OrderNotFound: '3002 3032',
  RateLimitExceeded: '3034 3035 96000 96001',
  OrderNotFillable: '3064',
  MarketClosed: '3065 3067',
  InvalidAddress: '8310 8320 8331 8335 8336',
  NotSupported: '8318 8319',
});

/** Parts of the names that errors have beside their codes. */
export const errorNames = errorTable({
  BadRequest: 'HttpInvalidParameterException QUERY_FILTER_ERROR',
  AuthenticationError: 'UNAUTHORIZED_COMMAND',
  BadSymbol: 'INVALID_SYMBOL',
});
