/* oxlint-disable vitest/valid-title -- the cases name themselves */
import { setTimeout as sleep } from 'node:timers/promises';
import {
  afterAll,
  afterEach,
  beforeAll,
  beforeEach,
  describe,
  expect,
  onTestFinished,
  test,
  vi,
} from 'vitest';
import type { Exchange } from '../../marlix/base/exchange.ts';
import type { Dict, Market } from '../../marlix/base/records.ts';
import { Counterpart, type Dialogue } from './counterpart.ts';
import { checkOutcome, completeMarket, now, outcomeOf, type Outcome } from './harness.ts';
import { StreamCounterpart, type Streams } from './streamCounterpart.ts';
import { TimerWatch } from './timerWatch.ts';

export { inTurn, now, reply } from './harness.ts';
export { deflated, gzipped, type Step } from './streamCounterpart.ts';

/** With no frame for so long, a call that still waits will wait for ever. */
const PATIENCE_MS = 4000;

interface StreamConversation<Adapter> {
  /** One call, or several, one after the other. */
  call: (exchange: Adapter) => unknown;
  /** What happens on the sockets, in this order. */
  streams: Streams;
  /** The REST requests on the way, with their answers. */
  dialogue?: Dialogue;
  /** Laid over the credentials, for this case. */
  settings?: Dict;
  /** The members that matter. */
  returns?: unknown;
  /** Class and text; without a text only the class. */
  throws?: Error;
  /** How many frames cannot be read or handled; any other such frame fails the case. */
  oddFrames?: number;
}

/** The name and the text of the error that a call ends in. */
export const failureOf = (call: Promise<unknown>): Promise<string> =>
  call.then(
    () => 'no error',
    (error: Error) => `${error.name}: ${error.message}`,
  );

/** Runs each case against a loopback server that plays the exchange, its sockets and its REST interface. */
export function testStreams<Adapter extends Exchange>(
  AdapterClass: new (settings?: Dict) => Adapter,
  credentials: Dict,
  markets: Partial<Market>[] | undefined,
  cases: { [name: string]: StreamConversation<Adapter> },
): void {
  describe(`${AdapterClass.name} streams`, () => {
    const counterpart = new Counterpart();
    beforeAll(() => counterpart.start());
    afterAll(() => counterpart.stop());
    beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now }));
    afterEach(() => void vi.useRealTimers());

    test.each(Object.entries(cases))('%s', async (_name, { call, streams, dialogue = {}, ...details }) => {
      const agent = counterpart.createAgent();
      const settings = {
        enableRateLimit: false,
        agent,
        httpAgent: agent,
        ...credentials,
        ...details.settings,
      };
      const exchange = new AdapterClass(settings);
      if (markets) exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
      const logged: string[] = [];
      exchange.log = (...values) => logged.push(values.join(' '));
      counterpart.prepare(dialogue);
      const timers = new TimerWatch();
      const sockets = new StreamCounterpart(counterpart.server, timers, streams);
      onTestFinished(() => {
        sockets.stop();
        timers.stop();
        // A call that has gone wrong must not go on into the next case.
        exchange.client = () => expect.unreachable('the case is over');
      });
      const fetch = exchange.fetch.bind(exchange);
      exchange.fetch = (url, method = 'GET', ...rest) =>
        sockets.relay(method, url, fetch(url, method, ...rest));

      const outcome = await outcomeOrSilence(() => call(exchange), exchange, sockets);
      while (isMidway(sockets)) await sleep(1);
      await exchange.close();

      expect(counterpart.unknownRequests, 'requests that are not in the dialogue').toEqual([]);
      if (sockets.failure) throw sockets.failure;
      const odd = logged.filter((line) => / onMessage (failed|JSON\.parse) /.test(line));
      expect(odd.length, `frames that could not be handled:\n${odd.join('\n')}\n`).toBe(
        details.oddFrames ?? 0,
      );
      checkOutcome(outcome, details);
      expect(counterpart.entriesLeft, 'requests that were never made').toEqual([]);
      expect(sockets.stepsLeft, 'steps that have not happened').toEqual({});
      expect(await timers.leftOver(), 'timers that outlive close, in ms').toEqual([]);
    });
  });
}

const isQuiet = (sockets: StreamCounterpart, ms: number) => performance.now() - sockets.lastActivity > ms;

/** Whether the sockets may still have something to say. */
const isMidway = (sockets: StreamCounterpart) =>
  !sockets.failure && !isQuiet(sockets, 1500) && Object.keys(sockets.stepsLeft).length > 0;

async function outcomeOrSilence(call: () => unknown, exchange: Exchange, sockets: StreamCounterpart) {
  const calling = outcomeOf(call);
  const over = new AbortController();
  const silence = async (): Promise<Outcome> => {
    while (!isQuiet(sockets, PATIENCE_MS) && !sockets.failure && !over.signal.aborted) await sleep(50);
    const steps = JSON.stringify(sockets.stepsLeft);
    const hashes = hashesWaitedFor(exchange).join(', ');
    return { error: new Error(`The call waits in vain for ${hashes}; steps left: ${steps}`) };
  };
  const outcome = await Promise.race([calling, silence()]);
  over.abort();
  return outcome;
}

const hashesWaitedFor = (exchange: Exchange) =>
  Object.values(exchange.clients).flatMap(({ futures }) =>
    Object.keys(futures).filter((hash) => !futures[hash]!.isSettled),
  );
