/*
 * Gives the probe two accounts for a transfer and an answer with a stream token.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  arguments: { transfer: { fromAccount: 'main', toAccount: '12' } },
  streaming: { answers: { 'POST websockets_token/': { token: 'stream-token', valid_sec: 60, user_id: 42 } } },
};
