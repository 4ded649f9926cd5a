/*
 * Assigns error classes to the messages and codes with which the exchange refuses a request. Two
 * tables list the texts under the name of their class, and `exceptions` joins them for exact
 * matches, next to a short list of phrases to be found inside a message.
 */
import { errorTable } from '../../base/errorTable.ts';
import { InsufficientFunds, InvalidOrder, PermissionDenied } from '../../base/errors.ts';

/**
 * Whole messages, to be kept letter by letter, "less then" included, or they no longer match.
 */
const byMessage = errorTable({
  OnMaintenance: ['System is under maintenance.'],
  PermissionDenied: ['You are not authorized to execute this request.', "You don't have permission."],
  AuthenticationError: ['API key does not exist'],
  OrderImmediatelyFillable: [
    'Order would trigger immediately.',
    'Stop price would trigger immediately.',
    'Order would immediately match and take.',
  ],
  InsufficientFunds: ['Account has insufficient balance for requested action.'],
  ExchangeNotAvailable: ['System abnormality', 'Rest API trading is not enabled.', 'Market is closed.'],
  DDoSProtection: ['Too many requests. Please try again later.'],
  InvalidOrder: ['quantity less then minQty'],
});

/**
 * Codes are separated by spaces or line breaks and stay text, minus sign included.
 */
const byCode = errorTable({
  AuthenticationError: '-1002 -1022 -1125 -2008 -2014 -2015',
  InsufficientFunds: '-2017 -2019 -3005 -3006 -3008 -3020 -3041 -5013 -11008 -4051 19',
  ExchangeNotAvailable: '-1016',
  InvalidOrder: '-1013 -1112 -1166 -1160 -1156',
  RateLimitExceeded: '-1003 -1015',
  BadRequest: `
    -1020 -1100 -1101 -1102 -1103 -1104 -1105 -1106 -1111 -1114 -1115 -1116 -1117 -1118 -1119 -1120 -1127
    -1128 -1130 -1131 -4028`,
  InvalidNonce: '-1021',
  BadSymbol: '-1121',
  OrderNotFound: '-2011 -2013',
  AccountSuspended: '-3022',
  PermissionDenied: '966000',
});

/**
 * Codes and sentences can't collide, so one table holds both.
 */
export const exceptions = {
  exact: { ...byMessage, ...byCode },
  broad: {
    'Insufficient account balance': InsufficientFunds,
    'has no operation privilege': PermissionDenied,
    MAX_POSITION: InvalidOrder,
  },
};
