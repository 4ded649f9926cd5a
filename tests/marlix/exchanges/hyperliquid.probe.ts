/*
 * Gives a probe run a spot and a swap market on the same coin, answers picked by the request's
 * body, and default arguments. For other bodies the answer functions return undefined; the account
 * kind comes as JSON text, quotes included.
 */
import type { Dict } from '../../../marlix/base/records.ts';
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [
    {
      symbol: 'BTC/USDC',
      id: '@1',
      base: 'BTC',
      baseId: '10001',
      baseName: 'UBTC',
      precision: { amount: 0.01 },
    },
    {
      symbol: 'BTC/USDC:USDC',
      id: '0',
      base: 'BTC',
      baseId: '0',
      baseName: 'BTC',
      precision: { amount: 0.01 },
    },
  ],
  answers: {
    'POST info': ({ params }: Dict) => (params.type === 'userAbstraction' ? '"default"' : undefined),
    'POST exchange': ({ params }: Dict) =>
      params.action.type === 'setReferrer' ? { status: 'ok' } : undefined,
  },
  arguments: { transfer: { code: 'USDC' }, withdraw: { code: 'USDC' } },
};
