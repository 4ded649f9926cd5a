/*
 * Sorts BloFin's error codes, and a few of its full messages, under the error classes they raise.
 */
import { errorTable } from '../../base/errorTable.ts';

/**
 * Codes stand in one string, parted by spaces; lists are used where an entry is a message that
 * contains spaces itself.
 */
export const errorCodes = errorTable({
  BadRequest: '400 404 405 406 152001 152002 152003 152004 152005 102064 102065',
  AuthenticationError: '401 152401 152402 152408 152409',
  RateLimitExceeded: '429',
  PermissionDenied: '152406',
  InvalidOrder: `
    152006 152007 152008 152009 542 102005 102014 102015 102022 102037 102038 102039 102040 102047 102048
    102049 102050 102051 102052 102053 102054 102055`,
  DuplicateOrderId: '102002 150003',
  InsufficientFunds: ['150004', '103003', 'Order failed. Insufficient USDT margin in account'],
  OrderNotFound: [
    '1000',
    '102068',
    'Cancel failed as the order has been filled, triggered, canceled or does not exist.',
  ],
});
