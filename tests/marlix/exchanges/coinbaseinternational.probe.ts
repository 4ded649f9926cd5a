import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { options: { portfolio: 'p1' } },
  answers: {
    'GET assets/{asset}/networks': [
      { asset_name: 'USDT', network_name: 'ethereum', network_arn_id: 'networks/ethereum' },
      { asset_name: 'USDT', network_name: 'solana', network_arn_id: 'networks/solana' },
    ],
  },
  arguments: { setMargin: { symbol: undefined }, fetchOHLCV: { since: 0 } },
};
