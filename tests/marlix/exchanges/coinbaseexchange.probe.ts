import type { ProbeFixture } from '../probeFixture.ts';

const accounts = ['BTC', 'USDT'].map((currency) => ({ id: `${currency}-account`, currency }));

export const probeFixture: ProbeFixture = {
  settings: {
    accounts: accounts.map(({ id, currency }) => ({ id, code: currency })),
    options: { coinbaseAccounts: accounts },
  },
};
