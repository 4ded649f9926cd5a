/*
 * Fixture data for probing the woo adapter: argument and parameter values, plus a canned
 * listen-key answer for the streaming login.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['reduceOnly'],
  params: { withdraw: { network: 'ERC20' } },
  arguments: { createTrailingAmountOrder: { start: 105 }, createTrailingPercentOrder: { start: 105 } },
  streaming: {
    answers: { 'POST account/listenKey': { success: true, data: { authKey: 'listen-key' } } },
  },
};
