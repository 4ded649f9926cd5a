/*
 * Sorts the exchange's error codes by the exception each one raises. The core class places the
 * table under `exceptions.exact`, and `handleErrors` looks up the code of a failed answer or entry
 * there.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Codes are matched as text, so leading zeros and minus signs belong to them: "0001" is not found
 * as "1", and "-1021" leads to `InvalidNonce`. No broad patterns stand behind this table, so a
 * code that is absent here matches nothing.
 */
export const errorCodes = errorTable({
  BadRequest: `
    0001 0206 0207 0209 0210 0402 -1004 -1024 -1129 -1130 -1132 -1133 -1135 -1136 -1167 -1168 -1172 -1173
    -1175 -1176 -1195 -1196 -1200 -1201 -1202 -1203 -1204 -1206 -1207 -1208 -1209 -2026 -2041 -2044 -2045
    -2046 -2048 -2049 -2050 -2054 -2055 -2056 -2057 -4001 -4002 -4004 -4005`,
  AuthenticationError: '0002 0102 0103 -1002 -2023',
  RateLimitExceeded: '0003',
  PermissionDenied: `
    0104 0202 -1005 -1169 -1170 -1171 -1174 -2019 -2020 -2021 -3117 -3143 -3144 -4009 -4010`,
  OrderNotFound: '0211 -1143',
  InsufficientFunds: '0401 -2030 -2034 -2038 -4003',
  BadSymbol: '-100010 -100012',
  RequestTimeout: '-1007 -1146 -1147 -2005',
  InvalidOrder: '-1014 -1015 -1115 -1117 -1123 -1124 -1126 -1137 -1138 -1140 -1148 -1153 -1154 -1177',
  OperationRejected: `
    -1020 -1144 -1149 -1151 -1155 -1166 -1193 -1194 -2010 -2011 -2016 -2017 -2018 -2022 -2027 -2028 -2029
    -2032 -2035 -2042 -2043 -2051 -2052 -2053`,
  InvalidNonce: '-1021',
  ExchangeNotAvailable: '-1101 -2001 -2040',
  OrderImmediatelyFillable: '-1139',
  DuplicateOrderId: '-1141',
  OrderNotFillable: '-1142',
  ContractUnavailable: '-1162',
  InvalidAddress: '-1163',
  ArgumentsRequired: '-1165',
  AccountSuspended: '-1179',
  DDoSProtection: '-3145',
  NotSupported: '-1145 -2031 -2036 -2039 -4007',
  OperationFailed: '-1150 -1156 -1157 -1158 -1161 -1164 -2002 -2003 -2004 -2033 -4013',
  AccountNotEnabled: '-1152 -1159 -1160 -1178 -1205 -2024 -2025 -4006 -4008',
});
