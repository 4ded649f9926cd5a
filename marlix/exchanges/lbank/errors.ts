import { errorTable } from '../../base/errorTable.ts';

/** The exchange sends only the code. */
const textsByClass = {
  BadRequest: {
    '10001': 'The required parameters can not be empty',
    '10003': 'Invalid parameter',
    '10018': 'Page size should be between 1 and 50',
    '10019': 'Cancel NO more than 3 orders in one request',
    '10020': 'Volume < 0.001',
    '10028': 'Wrong query time',
    '10029': 'from is not in the query time',
    '10030': 'from do not match the transaction type of inqury',
    '10101': 'Invalid fee rate to withdraw',
    '10106': 'None trade time',
    '10107': 'Start price exception',
    '10111': 'mount > 0',
    '10112': 'fee is too lower',
    '10113': 'transfer fee is 0',
    '10600': 'intercepted by replay attacks filter, check timestamp',
  },
  AuthenticationError: {
    '10002': 'Validation failed',
    '10005': 'Secret key does not exist',
    '10006': 'User does not exist',
    '10007': 'Invalid signature',
  },
  PermissionDenied: {
    '10022': 'Invalid authorization',
    '10024': 'User cannot trade on this pair',
    '10100': 'Has no privilege to withdraw',
    '10702': 'not allowed deposit',
  },
  RateLimitExceeded: {
    '10004': 'Request too frequent',
  },
  BadSymbol: {
    '10008': 'Invalid Trading Pair',
    '10701': 'invalid asset code',
  },
  InvalidOrder: {
    '10009': 'Price and/or Amount are required for limit order',
    '10010': 'Price and/or Amount must be less than minimum requirement',
    '10013': 'The amount is too small',
    '10015': 'Invalid order type',
    '10021': 'Price < 0.01',
    '10023': 'Market Order is not supported yet',
  },
  OrderNotFound: {
    '10025': 'Order has been filled',
    '10026': 'Order has been cancelld',
  },
  CancelPending: {
    '10027': 'Order is cancelling',
  },
  DuplicateOrderId: {
    '10036': 'customID duplicated',
  },
  InsufficientFunds: {
    '10014': 'Insufficient amount of money in the account',
    '10016': 'Insufficient account balance',
    '10102': 'Too little to withdraw',
  },
  InvalidAddress: {
    '10109': 'wallet address is not mapping',
  },
  InvalidNonce: {
    '10031': 'echostr length must be valid and length must be from 30 to 40',
  },
  ExchangeNotAvailable: {
    '10000': 'Internal error',
    '10017': 'Server Error',
  },
  ExchangeError: {
    '10033': 'Failed to create order',
    '10103': 'Exceed daily limitation of withdraw',
    '10104': 'Cancel was rejected',
    '10105': 'Request has been cancelled',
    '10108': 'can not create order',
    '10110': 'transfer fee is not mapping',
    '10601': 'Interface closed unavailable',
  },
};

export const errorTexts: { [code: string]: string } = Object.assign({}, ...Object.values(textsByClass));

export const errorCodes = errorTable(
  Object.fromEntries(Object.entries(textsByClass).map(([name, texts]) => [name, Object.keys(texts)])),
);
