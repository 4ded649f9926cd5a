/*
 * Gives a probe of ndax one market, a session token, account 7 and withdrawal form answers;
 * cancelAllOrders gets no symbol, since the adapter refuses one.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/CAD', id: '1' }],
  settings: { options: { sessionToken: 'stand-in-session', accountId: 7 } },
  arguments: { cancelAllOrders: { symbol: undefined } },
  answers: {
    'GET GetUserAccounts': [7],
    'GET GetWithdrawTemplateTypes': { TemplateTypes: [{ TemplateName: 'ToAddress', AccountProviderId: 3 }] },
    'GET GetWithdrawTemplate': { Template: '{"ExternalAddress":"","Memo":""}' },
  },
};
