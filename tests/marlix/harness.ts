/* oxlint-disable vitest/no-conditional-expect, vitest/valid-title -- a case names only what it expects */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Exchange } from '../../marlix/base/exchange.ts';
import { isPlain } from '../../marlix/base/support/index.ts';
import { DECIMAL_PLACES } from '../../marlix/base/precision.ts';
import type { Dict, Market } from '../../marlix/base/records.ts';
import { Counterpart, type Dialogue, type Expected } from './counterpart.ts';

export { inTurn, reply } from './counterpart.ts';

/** What adapters read from the clock: 2025-01-02T03:04:05.678Z. Timers run on. */
export const now = Date.UTC(2025, 0, 2, 3, 4, 5, 678);

/** `body` and `headers` are what the last request must carry. */
interface Conversation<Adapter> extends Expected {
  call: (exchange: Adapter) => unknown;
  dialogue: Dialogue;
  /** Laid over the credentials, for this case. */
  settings?: Dict;
  /** The members that matter. */
  returns?: unknown;
  /** Class and text; without a text only the class. */
  throws?: Error;
}

/**
 * Runs each case against a loopback server that plays the exchange. Markets need an id and a symbol; without any,
 * the case loads them itself.
 */
export function testAdapter<Adapter extends Exchange>(
  AdapterClass: new (settings?: Dict) => Adapter,
  credentials: Dict,
  markets: Partial<Market>[] | undefined,
  cases: { [name: string]: Conversation<Adapter> },
): void {
  describe(AdapterClass.name, () => {
    const counterpart = new Counterpart();
    beforeAll(() => counterpart.start());
    afterAll(() => counterpart.stop());
    beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now }));
    afterEach(() => void vi.useRealTimers());

    test.each(Object.entries(cases))('%s', async (_name, { call, dialogue, settings, ...expected }) => {
      const agent = counterpart.createAgent();
      const exchange = new AdapterClass({ enableRateLimit: false, agent, ...credentials, ...settings });
      if (markets) exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
      counterpart.prepare(dialogue);
      const { result, error } = await outcomeOf(() => call(exchange));

      expect(counterpart.unknownRequests, 'requests that are not in the dialogue').toEqual([]);
      if (error && !expected.throws) throw error;
      expect(counterpart.entriesLeft, 'entries that were never asked for').toEqual([]);
      for (const { expects, ...request } of counterpart.received) checkRequest(request, expects);
      checkRequest(counterpart.received.at(-1), expected);
      checkOutcome({ result, error }, expected);
    });
  });
}

export interface Outcome {
  result?: unknown;
  error?: Error | undefined;
}

export function checkOutcome({ result, error }: Outcome, expected: { returns?: unknown; throws?: Error }) {
  if (error && !expected.throws) throw error;
  if (expected.throws) {
    expect(error?.constructor).toBe(expected.throws.constructor);
    if (expected.throws.message) expect(error?.message).toBe(expected.throws.message);
  } else if (typeof expected.returns === 'object') {
    expect(result).toMatchObject(expected.returns!);
  } else if ('returns' in expected) {
    expect(result).toBe(expected.returns);
  }
}

export async function outcomeOf(call: () => unknown): Promise<Outcome> {
  try {
    return { result: await call() };
  } catch (error) {
    return { error: error as Error };
  }
}

/** An argument without the symbols by which the base marks the params of a call. */
export function withoutMarks(argument: unknown): unknown {
  if (Array.isArray(argument)) return argument.map(withoutMarks);
  if (!isPlain(argument)) return argument;
  return Object.fromEntries(Object.entries(argument).map(([name, value]) => [name, withoutMarks(value)]));
}

function checkRequest(request: { headers: Dict; body: string } | undefined, expected: Expected = {}) {
  if (expected.headers) expect(request?.headers).toMatchObject(expected.headers);
  if (typeof expected.body === 'string') expect(request?.body).toBe(expected.body);
  else if (expected.body instanceof RegExp) expect(request?.body).toMatch(expected.body);
  else if (expected.body) expect(fieldsOf(request?.body)).toEqual(expected.body);
}

const fieldsOf = (body = '') =>
  /^[[{]/.test(body) ? JSON.parse(body) : Object.fromEntries(new URLSearchParams(body));

/** Adds what the symbol tells, and a usual precision. */
export function completeMarket(market: Partial<Market>, exchange: Exchange): Market {
  const [baseId, quoteId, settleId, date, strike, letter] = market.symbol!.split(/[/:-]/);
  const inDecimals = exchange.precisionMode === DECIMAL_PLACES;
  return exchange.buildMarket({
    baseId,
    quoteId,
    ...(settleId && { settleId, contractSize: 1 }),
    ...(date && { expiry: Date.parse(date.replace(/(..)(..)(..)/, '20$1-$2-$3T08:00:00Z')) }),
    ...(strike && { strike: Number(strike), optionType: letter === 'C' ? 'call' : 'put' }),
    active: true,
    precision: inDecimals ? { amount: 8, price: 2 } : { amount: 1e-8, price: 0.01 },
    ...market,
  });
}
