import type { Probe } from '../probe.ts';
import { placerOf } from './attempts.ts';
import { cancelAllFaults, cancelFaults } from './cancels.ts';
import { proofFaults } from './orderProof.ts';
import { orderFaults } from './orderTerms.ts';

/** Holds the orders and cancels that go over a socket to the rules of the REST side, as one line per fault. */
export async function socketOrderFaults(probe: Probe): Promise<string[]> {
  const { exchange, markets, fixture } = probe;
  const faults = await cancelFaults(probe, 'Ws');
  if (exchange.offers('cancelAllOrdersWs')) faults.push(...(await cancelAllFaults(probe, 'Ws')));
  for (const operation of ['createOrderWs', 'createOrdersWs'].filter((name) => exchange.offers(name))) {
    const found = [
      ...(await orderFaults(placerOf(probe, operation), markets, fixture)),
      ...(await proofFaults(probe, operation)),
    ];
    faults.push(...found.map((fault) => `${operation}, ${fault}`));
  }
  return faults;
}
