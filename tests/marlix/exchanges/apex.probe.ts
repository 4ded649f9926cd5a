/*
 * Sets up a probe that prepares a transfer on this exchange: settings to sign with, one market and
 * two prepared answers. The parameter `for: 'transfer'` marks a request's address, and
 * `ofTransfer` answers just the addresses that end with it, returning undefined for others.
 */
import type { ProbeRequest } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';
import { zkLinkOptions } from '../standInModules/index.ts';

/** Marks the requests that prepare a transfer: other operations ask the same endpoints for their own sake. */
const ofTransfer = (data: unknown) => (request: ProbeRequest) =>
  request.url.endsWith('for=transfer') ? { data } : undefined;

/**
 * `zkLinkOptions` is spread first, so the seeds and account id named here win.
 */
export const probeFixture: ProbeFixture = {
  settings: { options: { ...zkLinkOptions, seeds: '0xabcdef', accountId: '7002' } },
  markets: [{ symbol: 'BTC/USDT:USDT', id2: 'BTCUSDT', quote: 'USDT', quoteId: '50001' }],
  answers: {
    'GET v3/symbols': ofTransfer({
      spotConfig: {
        assets: [{ token: 'BTC', tokenId: '1', decimals: 8 }],
        global: { contractAssetPoolEthAddress: '0xpool', contractAssetPoolSubAccount: '0' },
      },
    }),
    'GET v3/account': ofTransfer({ spotAccount: { zkAccountId: '5' } }),
  },
  params: { transfer: { for: 'transfer' } },
  ownNames: ['reduceOnly'],
};
