/*
 * Sorts the exchange's failures into error classes through two lookup tables. `exact` is written
 * by class name, with its codes in a whitespace-separated string that goes through `errorTable`,
 * while `broad` runs the other way, from a piece of message text to the class itself. Nothing here
 * throws or keeps state.
 */
import { errorTable } from '../../base/errorTable.ts';
import {
  BadRequest,
  BadSymbol,
  DuplicateOrderId,
  InsufficientFunds,
  InvalidOrder,
  OrderImmediatelyFillable,
  OrderNotFound,
  PermissionDenied,
} from '../../base/errors.ts';

/**
 * Each code stands under one class, so moving a code means deleting it from its old list; -2013,
 * for example, is found under OrderNotFound only. Similar texts in `broad` may differ in class: an
 * order that would trigger immediately is an InvalidOrder, one that would immediately match is
 * OrderImmediatelyFillable. MAX_NUM_ORDERS is also a part of BROKER_MAX_NUM_ORDERS, which does no
 * harm as long as both name the same class.
 */
export const exceptions = {
  exact: errorTable({
    BadRequest: `
      -1021 -1024 -1025 -1100 -1101 -1102 -1103 -1104 -1105 -1106 -1111 -1114 -1120 -1125 -1127
      -1128 -1130 -1154 -1155 -1160 -1161 -2011 -2014 -4001`,
    AuthenticationError: '-1002 -1022 -1023 -1153 -2015 -2018 -2019',
    PermissionDenied: '-1152 -2017',
    RateLimitExceeded: '-1003 -1015',
    InvalidOrder: `
      -1004 -1014 -1115 -1116 -1117 -1118 -1119 -1122 -1132 -1133 -1134 -1135 -1136 -1137 -1138 -1139 -1140
      -1144 -1145 -1148 -1149 -1150 -1156 -1158 -1159 -2010 -3126 -3127`,
    BadResponse: '-1112 -2016',
    NotSupported: '-1016 -1020',
    BadSymbol: '-1121 -1151 -1157 -100011 -100012',
    InsufficientFunds: '-1131 -30008 -30036',
    DuplicateOrderId: '-1141',
    OrderNotFound: '-1142 -1143 -2013',
    ExchangeNotAvailable: '403',
  }),
  broad: {
    'Unknown order sent': OrderNotFound,
    'Duplicate order sent': DuplicateOrderId,
    'Market is closed': BadSymbol,
    'Account has insufficient balance for requested action': InsufficientFunds,
    'Market orders are not supported for this symbol': BadSymbol,
    'Iceberg orders are not supported for this symbol': BadSymbol,
    'Stop loss orders are not supported for this symbol': BadSymbol,
    'Stop loss limit orders are not supported for this symbol': BadSymbol,
    'Take profit orders are not supported for this symbol': BadSymbol,
    'Take profit limit orders are not supported for this symbol': BadSymbol,
    'Price* QTY is zero or less': BadRequest,
    'IcebergQty exceeds QTY': BadRequest,
    'This action disabled is on this account': PermissionDenied,
    'Unsupported order combination': InvalidOrder,
    'Order would trigger immediately': InvalidOrder,
    'Cancel order is invalid. Check origClOrdId and orderId': InvalidOrder,
    'Order would immediately match and take': OrderImmediatelyFillable,
    PRICE_FILTER: InvalidOrder,
    LOT_SIZE: InvalidOrder,
    MIN_NOTIONAL: InvalidOrder,
    MAX_NUM_ORDERS: InvalidOrder,
    MAX_ALGO_ORDERS: InvalidOrder,
    BROKER_MAX_NUM_ORDERS: InvalidOrder,
    BROKER_MAX_ALGO_ORDERS: InvalidOrder,
    ICEBERG_PARTS: BadRequest,
  },
};
