/*
 * A constant of plain data typed as ProbeFixture: an own name, parameters and a streaming answer.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['timeInForce'],
  params: { createTrailingPercentOrder: { stopLossOrTakeProfit: 'stopLoss' } },
  streaming: { answers: { 'POST userDataStream': { listenKey: 'stand-in-listen-key' } } },
};
