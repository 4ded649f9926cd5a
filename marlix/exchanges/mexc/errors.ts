/*
 * Sorts the exchange's failures into the library's error classes, by code in one table and by
 * message text in the other.
 */
import { errorTable } from '../../base/errorTable.ts';
import { BadRequest, BadSymbol, InsufficientFunds, InvalidOrder, OnMaintenance } from '../../base/errors.ts';

/**
 * A key is the name of an error class, and its value lists codes separated by spaces or line
 * breaks. The minus sign counts: -2011 is `OrderNotFound`, while 2011 is `BadRequest`. No code
 * stands under two classes, so one that moves to another class must also leave its old row.
 */
export const errorCodes = errorTable({
  BadRequest: `
    -1128 2011 33333 44444 30018 30019 400 600 10015 10073 10099 10100 10201 10202 10206
    10211 10212 10222 10232 10268 22222 30021 30026 700004 700008 730001 730002 730600 730601
    730602 730700 730701 730702 730703 730704 730705 730706 730707 730101 140001`,
  InvalidOrder: `
    2009 1002 30005 2003 88013 10095 10096 10097 10098 10102 30001 30002 30003 30010 30014 30016 30025
    30027 30028 30029 30032 30041 30087`,
  OrderNotFound: '-2011 2040 5002',
  AuthenticationError: '401 402 602 10001 10072 30020 700001 700002 700007 700013 140002',
  InsufficientFunds: '10101 30004 2005 88004 88015',
  BadSymbol: '-1121 10007',
  InvalidNonce: '700003 700005',
  PermissionDenied: '403 406 701 702 703 704 70011 700006',
  RateLimitExceeded: '429 510 2037',
  ExchangeNotAvailable: '500 503',
  RequestTimeout: '504',
  // "Transfer operation processing": the money may be on its way.
  OperationFailed: '10200',
});

/** What an answer says somewhere in its text, whatever its code. */
export const errorTexts = {
  'Order quantity error, please try to modify.': BadRequest,
  'Combination of optional parameters invalid': BadRequest,
  'api market order is disabled': BadRequest,
  'Contract not allow place order!': InvalidOrder,
  Oversold: InsufficientFunds,
  'Insufficient position': InsufficientFunds,
  'Insufficient balance!': InsufficientFunds,
  'Bid price is great than max allow price': InvalidOrder,
  'Invalid symbol.': BadSymbol,
  'Param error!': BadRequest,
  maintenance: OnMaintenance,
};
