import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  answers: {
    'GET v1/account/accounts': {
      status: 'ok',
      data: [
        { id: 7002, type: 'spot' },
        { id: 7003, type: 'super-margin' },
        { id: 7004, type: 'margin', subtype: 'BTC-USDT' },
      ],
    },
  },
  arguments: { createTrailingPercentOrder: { start: 90 } },
  // Such a stop belongs to a position and can only close it.
  impliedTerms: ['swap: reduceOnly beside stopLossPrice', 'swap: reduceOnly beside takeProfitPrice'],
};
