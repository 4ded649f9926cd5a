/*
 * Sorts the exchange's error codes and message texts under the kinds of error that callers can
 * handle. Each service has a table of its own, and `exceptions` sets these beside a common table
 * of codes and whole messages and a small one of message fragments. A code's meaning therefore
 * depends on the service that answered, and the common table counts where that service lists
 * nothing. Refusals of the matching engine are kept in a separate export, since their text says
 * more than the code they come with.
 */
import { errorTable } from '../../base/errorTable.ts';

/** The codes from the first down to the last. */
const range = (first: number, last: number): string =>
  Array.from({ length: first - last + 1 }, (_, index) => first - index).join(' ');

/**
 * Several entries here exist to override the common table: -4051 is a plain ExchangeError for spot
 * but InsufficientFunds in common. `range` counts downwards, so the number nearer to zero comes
 * first: `range(-4048, -4059)` has length -4048 + 4059 + 1 = 12 and lists -4048 to -4059. Swapped
 * arguments give an empty string without an error, and the codes silently drop out. The ranges
 * stop around codes listed elsewhere, as at -4060, which is an OperationFailed.
 */
const spot = errorTable({
  ExchangeError: `
    -4000 -4009 -4020 ${range(-4048, -4059)} ${range(-4061, -4089)} ${range(-4091, -4099)}
    ${range(-4101, -4110)} ${range(-4112, -4139)} ${range(-4141, -4150)}`,
  BadRequest: `
    -1108 -1131 -1134 -1135 -1145 -3003 -3005 -3006 -3008 -3010 -3011 -3013 -3015 -3016 -3020 -3021 -3025
    -3026 -3038 -3042 -4001 -4002 -4003 -4006 -4011 -4019 -4021 -4022 -4028 -4029 -4033 -4047 -5001 -5007
    -5011 -5021 -5022 -6004 -6005 -6006 -6015 -6016 -6020 -7001 -7002 -10002 -10007 -10008 -10009 -10010
    -10012 -10018 -10019 -10020 -10022 -10024 -10026 -10028 -21001 -21002 -32603 400002`,
  OperationRejected: `
    -2016 -3004 -3009 -3012 -3017 -3023 -3024 -3045 -4014 -4023 -4032 -4034 -4040 -4042 -4043 -5004 -5005
    -5006 -5008 -6007 -6008 -6011 -6014 -6019 -10017 -10029 -10030 -10031 -10034 -10039 -10040 -10043 -10044
    -10045 -10046 -11008 -13000 -13001 -13002 -13004 -13005 -13006 -18002 -18003 -18004 -18006 -18007 -21004`,
  OperationFailed: `
    -1004 -3000 -3007 -3029 -3037 -3044 -4027 -4031 -4037 -4038 -4041 -4045 -4060 -5010 -5012 -10001
    -10015 -10016 -10023 -10025 -10032 -10041 -21006 -21007`,
  PermissionDenied: `
    -3043 -3999 -4007 -4008 -4010 -4012 -4015 -4016 -4017 -4035 -4036 -4039 -4044 -6003 -6017 -10047 -13003
    -13007 -18005`,
  InsufficientFunds: '-3041 -4024 -4025 -4026 -5002 -5003 -5013 -6012 -6018 -10011 -10013 -21005',
  AuthenticationError: '-1099 -2008 -3001 -4004 -4013 -4046 100001003 200003903',
  BadSymbol: '-1151 -3002 -3027 -3028 -4018 -5009 -6001 -10042',
  BadResponse: '-2021 -2022 -4030 -6013 -10005 -21003',
  AccountSuspended: '-3014 -3018 -3019 -3022 -3036',
  RateLimitExceeded: '-4005 -6009 -12014',
  InvalidOrder: '-2026 -10021',
});

/**
 * Holds the codes whose meaning is particular to linear contracts. -2021 means an order that would
 * fill at once, while for spot it is a BadResponse, and -5022 is OrderNotFillable here but
 * BadRequest there. A code not listed, such as -1021, is left to the common table, where it is
 * InvalidNonce.
 */
const linear = errorTable({
  BadRequest: `
    -1023 -1110 -1113 -1122 -1136 -4063 -4064 -4065 -4066 -4069 -4070 -4071 -4073 -4075 -4079 -4081 -4085
    -4114 -4115 -4140 -4165 -4167 -4168 -4183 -4184 -4210 -4211 -5028 -5037 -5038 -5039 -5040`,
  OperationRejected: `
    -2016 -2025 -2027 -2028 -4072 -4074 -4076 -4077 -4117 -4118 -4131 -4141 -4169 -4170 -4171 -4172 -4208
    -4209 -5024 -5025 -5026 -5027`,
  PermissionDenied: `
    -1005 -1011 -1109 -2017 -4080 -4087 -4088 -4192 -4202 -4203 -4205 -4206 -4400 -4401 -4402 -4403`,
  OperationFailed: '-2012 -2023 -4078 -5041',
  InvalidOrder: '-2022 -2026 -4136 -4164',
  InsufficientFunds: '-2018 -2019 -2024',
  BadSymbol: '-1126 -4144',
  OrderNotFillable: '-5021 -5022',
  AuthenticationError: '-1099',
  OrderImmediatelyFillable: '-2021',
});

/**
 * Close to the linear table but not interchangeable with it. -2024 is BadRequest here and
 * InsufficientFunds there, -4087 is BadSymbol here and PermissionDenied there, and -1109 is
 * AuthenticationError here and PermissionDenied there. Copying a line from one to the other can
 * change which error a caller catches.
 */
const inverse = errorTable({
  BadRequest: `
    -1023 -1113 -1128 -1136 -2024 -4086 -4088 -4110 -4111 -4151 -4152 -4154 -4155 -4178 -4188 -4196 -4199`,
  OperationRejected: '-2016 -2025 -2027 -2028 -4112 -4113 -4150 -4197 -4198 -4202',
  PermissionDenied: '-1005 -1011 -4089 -4090 -4192 -4194 -4195 -4200 -4201',
  BadSymbol: '-1110 -4087',
  InsufficientFunds: '-2018 -2019',
  InvalidOrder: '-2022 -2026',
  OperationFailed: '-2023',
  AuthenticationError: '-1109',
  OrderImmediatelyFillable: '-2021',
});

/**
 * The wide ranges keep option codes from picking up the meaning that the common table gives to the
 * same numbers. A gap between two ranges does the opposite: -4013 is not listed here, so it falls
 * to the common table and becomes a BadRequest. -2027 is InsufficientFunds here, while the linear,
 * inverse and portfolio tables call it OperationRejected.
 */
const option = errorTable({
  ExchangeError: `
    -1003 -1004 -1010 -1013 -1108 -1112 -1114 -2011 ${range(-4006, -4012)} ${range(-4014, -4028)}
    ${range(-4031, -4054)} ${range(-4056, -4089)} ${range(-4091, -4099)} ${range(-4101, -4110)}
    ${range(-4112, -4139)} ${range(-4141, -4150)} -20121 -20124 -20130 -20132 -20194 -20195 -20196 -20198
    -20204`,
  BadSymbol: '-1128 -1129',
  InsufficientFunds: '-2018 -2027',
  BadRequest: '-1131',
  OperationFailed: '-3029',
  RateLimitExceeded: '-1008',
});

/**
 * Portfolio margin repeats some common codes unchanged, such as -1003, and gives others a
 * different kind. -1099 is OperationFailed here but AuthenticationError for spot and linear, and
 * -1007 is BadResponse here but RequestTimeout in common. `range(-4044, -4055)` also takes in
 * -4050 and -4051, which makes them BadRequest instead of the common InsufficientFunds.
 */
const portfolioMargin = errorTable({
  BadRequest: `
    -1004 -1023 ${range(-1100, -1106)} -1108 -1109 ${range(-1111, -1120)} -1125 -1127 -1128 -1130
    -1131 -1134 -1136 -1145 -1151 ${range(-4000, -4033)} ${range(-4044, -4055)} -4058 -4059 -4060
    ${range(-4062, -4071)} -4073 -4074 -4075 -4079 -4081 -4082 -4083 -4085 -4086 -4104 -4114 -4115 -4135 -4137
    -4138 -4139 -4141 -4165`,
  OperationRejected: '-2024 -2025 -2027 -2028 -4072 -4076 -4077 -4118 -4131 -4161',
  InvalidOrder: '-1014 -2010 -2022 -2026 -4061 -4164 -4183 -4184 -4408',
  OperationFailed: '-1000 -1099 -2016 -2023 -4078 -5028',
  InsufficientFunds: '-2018 -2019',
  PermissionDenied: '-1002 -1005 -1011 -4056 -4057 -4080 -4087 -4088',
  BadSymbol: '-1110 -1121 -4144',
  ExchangeError: '-1010 -1013',
  NotSupported: '-1016 -1020 -4084',
  OrderImmediatelyFillable: '-2021 -4140 -4142',
  OrderNotFillable: '-5021 -5022',
  BadResponse: '-1006 -1007',
  RateLimitExceeded: '-1003 -5041',
  OrderNotFound: '-2013',
});

/**
 * The fallback for codes that the answering service does not list, so a change here reaches each
 * service without an entry of its own. -1021 is in none of the five service tables and is thus
 * InvalidNonce for all of them. The ranges leave out codes of another kind: one ends at -4018 and
 * the next starts at -4020, because -4019 is an OperationRejected.
 */
const commonCodes = errorTable({
  BadRequest: `
    -1013 -1016 -1020 ${range(-1100, -1106)} -1111 ${range(-1114, -1120)} -1127 -1128 -1130
    ${range(-4001, -4018)} ${range(-4020, -4031)} -4033 -4044 -4049 -4053 -4055 -4058 -4060 -4062 -4082 -4084
    -4086 -4104 -4135 -4137 -4138 -4139 -20124 -20130 -20132 -20194 -20195 -20196 -20204`,
  OperationRejected: `
    -1004 -4019 -4032 -4045 -4046 -4047 -4048 -4052 -4054 -4059 -4061 -4067 -4068 -4083 -20198`,
  AuthenticationError: '-1002 -1022 -1125 -2014 -2015 -4056 -4057',
  OperationFailed: '-1000 -1001 -1006 -1008 -1010 -1112',
  OrderNotFillable: '-2020',
  DuplicateOrderId: '-4116',
  OrderImmediatelyFillable: '-4142',
  BadSymbol: '-1108 -1121 -20121',
  InsufficientFunds: '-4050 -4051',
  InvalidOrder: '-1014 -2010 -4000',
  RateLimitExceeded: '-1003 -1015',
  OrderNotFound: '-2011 -2013',
  InvalidNonce: '-1021',
  RequestTimeout: '-1007',
});

/**
 * Whole messages, merged with the common codes into `exceptions.exact`. They are given as arrays
 * because they contain spaces, which separate the entries in the lists of codes. Keep the wording
 * to the letter, final full stops included: a text that differs by one character is a different
 * key.
 */
const messages = errorTable({
  BadRequest: [
    'Limit orders require GTC for this phase.',
    'This order type is not possible in this trading phase.',
  ],
  OperationRejected: ['This type of sub-account exceeds the maximum number limit'],
  AuthenticationError: ['API key does not exist'],
  DuplicateOrderId: ['Duplicate order sent.'],
  OperationFailed: ['System abnormality'],
  PermissionDenied: [
    'You are not authorized to execute this request.',
    'Rest API trading is not enabled.',
    'This account may not place or cancel orders.',
    "You don't have permission.",
    'This symbol is restricted for this account.',
    'This symbol is not permitted for this account.',
  ],
  OrderImmediatelyFillable: [
    'Order would trigger immediately.',
    'Stop price would trigger immediately.',
    'Order would immediately match and take.',
  ],
  InsufficientFunds: ['Account has insufficient balance for requested action.'],
  RateLimitExceeded: ['Too many requests. Please try again later.'],
  AccountSuspended: ['This action is disabled on this account.'],
  MarketClosed: ['Market is closed.'],
  OnMaintenance: ['System is under maintenance.'],
});

/**
 * Fragments for the `broad` table, looked for inside a longer text such as 'Filter failure:
 * MAX_POSITION'. Keep them distinctive, since a short common word would also match unrelated
 * messages.
 */
const messageParts = errorTable({
  BadRequest: ['MAX_POSITION'],
  InvalidOrder: ['PERCENT_PRICE_BY_SIDE'],
  PermissionDenied: ['has no operation privilege'],
});

/** The services give one code different meanings: the table of the one that answered goes before the common one. */
export const exceptions = {
  spot: { exact: spot },
  linear: { exact: linear },
  inverse: { exact: inverse },
  option: { exact: option },
  portfolioMargin: { exact: portfolioMargin },
  exact: { ...commonCodes, ...messages },
  broad: messageParts,
};

/** What the matching engine refuses may come as -1010: by itself, that code leaves the outcome open. */
export const engineRefusals = errorTable({
  OrderNotFound: ['Unknown order sent.', 'Cancel order is invalid. Check origClOrdId and orderId.'],
  OperationRejected: ['Order was not canceled due to cancel restrictions.'],
  PermissionDenied: ['WebSocket API trading is not enabled.'],
  InvalidOrder: [
    'Market orders are not supported for this symbol.',
    'Iceberg orders are not supported for this symbol.',
    'Stop loss orders are not supported for this symbol.',
    'Stop loss limit orders are not supported for this symbol.',
    'Take profit orders are not supported for this symbol.',
    'Take profit limit orders are not supported for this symbol.',
    'Trailing stop orders are not supported for this symbol.',
    'Pegged orders are not supported for this symbol.',
    'OCO orders are not supported for this symbol',
    'Quote order qty market orders are not support for this symbol.',
    'Order cancel-replace is not supported for this symbol.',
    'Price * QTY is zero or less.',
    'IcebergQty exceeds QTY.',
    'Unsupported order combination',
    'The relationship of the prices for the orders is not correct.',
    'Order book liquidity is less than `LOT_SIZE` filter minimum quantity.',
    'Order book liquidity is less than `MARKET_LOT_SIZE` filter minimum quantity.',
    'Order book liquidity is less than symbol minimum quantity.',
    'Order book liquidity is too low for this pegged order.',
    'This order type may not use pegged price.',
    'This price peg cannot be used with this order type.',
  ],
});
