/*
 * Sorts the exchange's numeric error codes by the error class that each one stands for. The
 * description in core.ts installs the table as the exact exceptions, and checkResponse() offers it
 * the message text first and the code second.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Codes are compared as text, so the minus sign is part of each key. An answer with the code
 * -1121, for example, falls under BadSymbol. Whitespace alone separates the codes, so a list may
 * run over several lines.
 */
export const errorCodes = errorTable({
  BadRequest: `
    -1005 -1013 -1023 -1100 -1101 -1103 -1104 -1106 -1108 -1109 -1111 -1112 -1113 -1114 -1120 -1127 -1128
    -1130 -2027 -2028 -4012 -4019 -4020 -4021 -4025 -4026 -4027 -4028 -4029 -4030 -4031 -4032 -4044 -4063
    -4064 -4065 -4066 -4069 -4073 -4078 -4079 -4080 -4081 -4082 -4085 -4086 -4165`,
  InvalidOrder: `
    -1115 -1116 -1117 -1118 -1119 -1136 -2010 -4000 -4001 -4002 -4003 -4004 -4005 -4006 -4007 -4008 -4009
    -4010 -4011 -4013 -4014 -4015 -4016 -4017 -4018 -4023 -4024 -4058 -4060 -4061 -4070 -4071 -4074 -4114
    -4131 -4135 -4137 -4139 -4142 -4164 -4183 -4184`,
  OperationRejected: `
    -1010 -2022 -2025 -4045 -4047 -4048 -4049 -4053 -4054 -4062 -4067 -4068 -4075 -4076 -4077 -4138 -4140
    -4161 -4168 -5060 -5076`,
  RateLimitExceeded: '-1003 -1015',
  AuthenticationError: '-1002 -1022 -1125 -2014 -2015 -4056 -4057',
  InsufficientFunds: '-2018 -2019 -2024 -4050 -4051 -4118',
  BadSymbol: '-1110 -1121 -4104 -4144',
  NoChange: '-4046 -4052 -4059 -4072',
  PermissionDenied: '-1011 -4087 -4088',
  NotSupported: '-1020 -2026 -4084',
  ArgumentsRequired: '-1102 -1105 -4055',
  MarketClosed: '-2016 -4022 -4141',
  DuplicateOrderId: '-1004 -4115',
  OrderNotFillable: '-1014 -2020',
  OrderNotFound: '-2011 -2013',
  NetworkError: '-1001',
  BadResponse: '-1006',
  RequestTimeout: '-1007',
  ExchangeClosedByUser: '-1016',
  InvalidNonce: '-1021',
  OrderImmediatelyFillable: '-2021',
  AccountSuspended: '-2023',
  AccountNotEnabled: '-4033',
  OperationFailed: '-1000 -4083',
});
