/*
 * Supplies the shared probe with settings, a market, currencies and arguments that suit the
 * lighter adapter. The key sits under account 7 and key index 254, and accountIndex names the same
 * account, so a signed call finds it. The streaming settings keep those two indices but hold a
 * signer and token in place of the private key.
 */
import type { ProbeFixture } from '../probeFixture.ts';
import { lighterOptions } from '../standInModules/index.ts';

export const probeFixture: ProbeFixture = {
  settings: {
    options: {
      ...lighterOptions,
      accountIndex: 7,
      auths: { 7: { 254: { lighterPrivateKey: 'stand-in-api-key' } } },
    },
  },
  markets: [
    {
      symbol: 'ETH/USDC:USDC',
      id: '0',
      info: { size_decimals: 4, price_decimals: 2 },
      precision: { amount: 0.0001, price: 0.01 },
    },
  ],
  currencies: { ETH: { id: '1' }, USDC: { id: '3' } },
  params: { fetchDeposits: { address: '0xab' }, setMargin: { direction: 1 } },
  withdrawal: { address: '' },
  arguments: { cancelAllOrders: { symbol: undefined }, withdraw: { address: '' } },
  orderPlacedAnswer: { code: 200 },
  // Signed in already: while the module loads, a call does not yet wait on any connection.
  streaming: {
    settings: {
      options: {
        accountIndex: 7,
        auths: { 7: { 254: { signer: {}, token: 'stand-in-token', deadline: 4e9 } } },
      },
    },
  },
};
