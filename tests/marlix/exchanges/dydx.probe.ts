/*
 * Supplies the probe with what dydx calls need: ready credentials, one market with the chain's
 * numbers for converting amounts and prices, and answers for the account, the block height and the
 * gas simulation.
 */
import { standInSecrets } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';

/**
 * Shared by the withdrawal and the transfer, both of which are made in USDC.
 */
const inCoin = { code: 'USDC' };

export const probeFixture: ProbeFixture = {
  // The keys are derived already: that takes longer than all else.
  settings: {
    walletAddress: 'dydx1own',
    options: { dydxCredentials: { privateKey: standInSecrets.privateKey } },
  },
  markets: [
    {
      symbol: 'BTC/USDC:USDC',
      info: { atomicResolution: '-10', quantumConversionExponent: '-9', clobPairId: '1' },
    },
  ],
  answers: {
    'GET cosmos/auth/v1beta1/account_info/{dydxAddress}': {
      info: { pub_key: { key: 'AAEC' }, account_number: 4 },
    },
    'GET abci_info': { result: { response: { last_block_height: 100 } } },
    'POST cosmos/tx/v1beta1/simulate': { gas_info: { gas_used: 100000 } },
  },
  params: { withdraw: { subaccountId: 0 }, transfer: { toSubaccountId: 1 } },
  withdrawal: inCoin,
  arguments: { transfer: { ...inCoin, fromAccount: 'main' } },
  orderPlacedAnswer: { result: { code: 0 } },
};
