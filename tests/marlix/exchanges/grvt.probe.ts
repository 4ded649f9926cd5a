/*
 * Gives the probe a grvt session that stays valid for an hour after now, so that no login is
 * needed. One perpetual market, the numeric ids of its currencies and arguments for withdraw and
 * transfer complete what the calls need.
 */
import { now } from '../harness.ts';
import { standInCredentials } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  // Logged in already: a login answers in headers.
  settings: {
    apiKey: '',
    options: {
      AuthCookieValue: 'gravity=session',
      AuthAccountId: 'account',
      signInExpiration: now + 3_600_000,
      userMainAccountId: standInCredentials.walletAddress,
      accountId: '7',
    },
  },
  markets: [
    {
      symbol: 'BTC/USDT:USDT',
      info: { instrument_hash: '0x030501' },
      precision: { amount: 0.001, price: 0.1, base: 1e-9 },
    },
  ],
  currencies: { BTC: { numericId: 5 }, USDT: { numericId: 3 } },
  params: { withdraw: { network: 'ERC20' } },
  arguments: { transfer: { fromAccount: '0', toAccount: '7' } },
};
