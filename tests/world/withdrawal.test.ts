/*
 * Orders withdrawals through the app's bybit adapter against a played world and checks both what
 * the caller learns and what the world recorded. Each row of the table gets its own world, sets
 * its fault before the adapter connects, and closes the world when the test ends.
 */
import { expect, onTestFinished, test } from 'vitest';
import { connectAdapter } from '../../app/engine/adapters.ts';
import { connectionOf, startWorldForEngine } from './engine.ts';
import type { Fault } from './state.ts';

/** With the parameters of the card's top-up. */
test.each<[name: string, amount: number, fault: Fault | undefined, outcome: RegExp, sent: number]>([
  ['arrives as it was ordered', 255.2, undefined, /^withdrawal-1$/, 1],
  ['is sent only once when its answer is lost', 100, { instead: 'lose', path: 'withdraw' }, /502|failed/, 1],
  ['is refused when the account holds too little', 1000, undefined, /"retCode":131212/, 0],
  ['is refused when it is too exact', 1.00001, undefined, /scale more than 4/, 0],
])('a withdrawal from bybit through the relay %s', async (_name, amount, fault, outcome, sent) => {
  const world = await startWorldForEngine();
  onTestFinished(() => world.close());
  const { accounts, card, faults, withdrawals } = world.state;
  faults.bybit = fault;

  const adapter = await connectAdapter(connectionOf(accounts.bybit!));
  const params = { network: 'BASE', accountType: 'FUND,UTA', forceChain: 1 };
  const result = await adapter!.withdraw('USDC', amount, card.evm, undefined, params).then(
    ({ id }) => id,
    (error: Error) => error.message,
  );
  expect(result).toMatch(outcome);
  const order = { exchange: 'bybit', asset: 'USDC', amount, address: card.evm, network: 'BASE' };
  // The array must match in length too, so 0 demands an empty record, and a second order after the
  // lost answer would fail the test.
  expect(withdrawals).toMatchObject(Array.from({ length: sent }, () => order));
});
