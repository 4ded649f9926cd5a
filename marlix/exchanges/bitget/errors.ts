/*
 * Sorts the exchange's error codes and messages under the error classes to be thrown. Both tables
 * are merged into the exact exceptions of the exchange's description, and checkResponse looks an
 * answer up there unless it reports success in both text and code. The text is tried before the
 * code, so an entry in the second table can override one in the first: "invalid symbol" sent with
 * code 40019 raises BadSymbol, although the code alone stands for BadRequest.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Codes are listed as text, parted by spaces or line breaks, while the messages below need arrays
 * because they contain spaces themselves. A code has to match as a whole: "400" is a BadRequest
 * and says nothing about "40009", which is an AuthenticationError. Keep each code under one class,
 * since a lookup can give only one. Moving a code changes which error callers catch, and a code
 * that is not listed finds no class of its own here.
 */
export const errorCodes = errorTable({
  OperationFailed: '40909 43059 43137',
  ExchangeNotAvailable: '500 25000 30019 30037 40604 40725 45001',
  PermissionDenied: `
    403 4010 30011 30022 30028 32002 33001 34001 34016 34019 34020 34023 36102 36104 36105 36107 36109 36201
    36202 40014 40016 40018 40025 40038 40040 40301 43111 49003 50006 50007`,
  BadRequest: `
    400 404 405 415 30007 30020 30021 30023 30025 30031 30033 33021 33059 33060 35059 35060 35061 35095
    36001 36002 36205 36206 40007 40019 40020 40102 40103 40203 40204 40205 40206 40207 40208 40209 40302
    40303 40304 40305 40402 40403 40404 40405 40406 40700 40705 40707 40708`,
  AuthenticationError: `
    401 30001 30002 30003 30004 30006 30010 30012 30013 30015 30027 32038 34018 35005 36101 40001 40002 40003
    40006 40009 40011 40012 40036 40037 40041 40506 40507 49000`,
  InvalidNonce: '30005 40004 40005 40008',
  RequestTimeout: '25001 30008 40010 50008',
  DDoSProtection: '429 30014 30026',
  BadSymbol: '25100 30024 30032 40309 50004',
  AccountSuspended: '30029 32001 32028 33002 34017 36103 36106 40031',
  OnMaintenance: '30038 40200 40308 41114 43115',
  CancelPending: '32003',
  InvalidOrder: `
    25205 25206 25207 25208 25244 25610 25611 32005 32006 32007 32008 32009 32030 32048 32050 32051 32055
    32059 32060 32061 32062 32063 33013 33015 33022 33024 33025 33027 33028 33029 35008 35010 35012 35014
    35015 35019 35020 35021 35030 35031 35040 35049 35050 35062 35063 35064 35066 35067 35068 35069 35070
    35071 35072 35073 35074 35075 35076 35077 35078 35079 35080 35081 35082 35083 35084 35085 35086 35087
    35088 35089 36203 36207 36208 36209 36210 36211 36212 36213 36217 36218 36219 36220 36221 36222 36223
    36224 36225 36226 36227 36228 36229 36230 40108 40201 40500 40706 40774 40808 40917 41103 41117 43011
    45110 45113 45122 50014 50015 50016 50017 50018 50019 50021 50026`,
  ArgumentsRequired: '32031',
  InsufficientFunds: `
    25202 25203 25219 33003 33008 33017 34008 35025 35046 35047 35052 35055 36108 40711 40712 40754 40756
    40762 40798 40800 43012 43132 45002 45004 49023 50020 50045 60013`,
  OrderNotFound: '22001 25204 25597 33014 35029 36216 40109 40768 43001 43004 43020 43025 43033 45057',
  DuplicateOrderId: '25212 43118 45034 50060',
  InvalidAddress: '34002 34021',
  RateLimitExceeded: '1001 13001 25004 45129 50009',
  RestrictedLocation: '40024',
});

/** Whole messages. */
export const errorTexts = errorTable({
  ExchangeNotAvailable: ['failure to get a peer from the ring-balancer'],
  PermissionDenied: [
    'permissions not right',
    'user forbid',
    'User Prohibited Cash Withdrawal',
    'the account with in 24 hours ban coin',
  ],
  BadRequest: [
    'invalid period',
    'invalid accountId',
    'invalid address',
    'more than a daily rate of cash',
    'more than the maximum daily withdrawal amount',
    'Cash Withdrawal Is Less Than The Minimum Value',
    'Cash Withdrawal Is More Than The Maximum Value',
    'order cancel fail',
    'order queryorder invalid',
    'invalid start time',
    'invalid end time',
  ],
  AuthenticationError: [
    'invalid sign',
    'accesskey not null',
    'illegal accesskey',
    'sign not null',
    'illegal sign invalid',
    'api signature not valid',
  ],
  InvalidNonce: ['req_time is too much difference from server time'],
  BadSymbol: ['invalid currency', 'invalid symbol', 'base symbol error'],
  AccountSuspended: ['user locked'],
  InvalidOrder: [
    'invalid amount',
    'invalid type',
    'invalid orderId',
    'market no need price',
    'limit need price',
  ],
  InsufficientFunds: ['your balance is low'],
  RateLimitExceeded: ['Request Frequency Is Too High'],
});
