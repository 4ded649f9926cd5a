import { OrderNotFound } from '../../base/errors.ts';

const isGone = (error: unknown): boolean => error instanceof OrderNotFound;

/**
 * The answers to cancels that go out side by side, where the exchange has none for all orders at once. One that fails
 * keeps no other from being sent, and is told in the end; what has ended by itself needs no cancel.
 */
export async function sendCancels<Answer>(cancels: Promise<Answer>[], hasEnded = isGone): Promise<Answer[]> {
  const outcomes = await Promise.allSettled(cancels);
  for (const outcome of outcomes) {
    if (outcome.status === 'rejected' && !hasEnded(outcome.reason)) throw outcome.reason;
  }
  return outcomes.flatMap((outcome) => (outcome.status === 'fulfilled' ? [outcome.value] : []));
}
