/*
 * Scripted answers and settings with which a probe can exercise the kucoin adapter, on the classic
 * interface by default and on the unified one as a variant.
 */
import type { ProbeFixture } from '../../probeFixture.ts';

/**
 * Serves the public and the private token request alike.
 */
const bullet = {
  code: '200000',
  data: {
    token: 'stream-token',
    instanceServers: [{ endpoint: 'wss://ws-api-spot.kucoin.com/', pingInterval: 18_000 }],
  },
};

export const probeFixture: ProbeFixture = {
  answers: { 'GET hf/accounts/opened': { code: '200000', data: false } },
  settings: { options: { uta: false } },
  variants: { unified: { settings: { options: { uta: true } } } },
  ownNames: ['postOnly', 'reduceOnly', 'timeInForce'],
  streaming: {
    settings: { options: { watchPosition: { fetchPositionSnapshot: false } } },
    answers: { 'POST bullet-public': bullet, 'POST bullet-private': bullet },
  },
};
