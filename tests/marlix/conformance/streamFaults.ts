/*
 * Tries the socket operations of an exchange against a local WebSocket server that sends nothing
 * of its own accord. For each market in turn one trial starts them together, then closes during
 * loading, drops the connections, sends garbage and closes for good. A started call is kept as a
 * watch object whose outcome is filled in later, so the steps can tell a waiting call from an
 * ended one. Faults and the record of unseen operations are shared by the trials and turned into
 * lines at the end.
 */
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises';
import { WebSocketServer } from 'ws';
import { BadRequest, ExchangeClosedByUser, NetworkError, NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { Deferred } from '../../../marlix/base/ws/deferred.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';
import { Counterpart } from '../counterpart.ts';
import { outcomeOf, type Outcome } from '../harness.ts';
import type { Probe } from '../probe.ts';
import { roundTrip } from '../streamCounterpart.ts';
import { TimerWatch } from '../timerWatch.ts';
import { signatures, valuesOn } from './operationCalls.ts';
import { faultOf } from './outcomeFaults.ts';

/**
 * A bare base instance serves as the measure: what it offers by itself is no claim of the exchange
 * and is left out.
 */
const plain = new Exchange();

/**
 * Besides hollow JSON there is plain text, an empty frame, a binary frame that is not valid UTF-8,
 * and JSON that breaks off.
 */
const garbage = ['{}', '[]', '[{}]', '[null]', 'null', 'some text', '', Buffer.from([255, 0, 7]), '{"cut":'];

/** How long a call may take to hear of what has happened. */
const PATIENCE_MS = 2000;

/** A call, and how it has ended, once it has. */
interface Watch {
  operation: string;
  outcome?: Outcome;
}

/**
 * Starts all that the exchange claims to stream, on each market, against a server that answers nothing; closes while it
 * still loads, drops the connections, sends garbage, and closes again. One line per fault.
 */
export async function streamFaults(probe: Probe): Promise<string[]> {
  const offered = Object.keys(probe.exchange.has).filter(
    (name) => /^(un)?watch|Ws$/i.test(name) && probe.exchange.offers(name) && !plain.offers(name),
  );
  // Operations such as `createOrderWs` stay in `offered` alone, so they take part only in the
  // closes during loading. `fetchBalanceWs` would be in both lists.
  const claimed = offered.filter((name) => /^(un)?watch|^fetch/i.test(name));
  const counterpart = new Counterpart();
  const server = new WebSocketServer({ server: counterpart.server });
  await counterpart.start();
  const faults = new Set<string>();
  // An entry has three states: an empty text before anything is known, a reason once a call has
  // ended too early, and undefined once it has waited. Only a reason is reported, so an operation
  // that is declined on every market passes in silence.
  const unseen = new Map<string, string | undefined>(claimed.map((operation) => [operation, '']));
  try {
    for (const market of probe.markets) {
      const { requests, error } = await probe.run((exchange) => {
        exchange.agent = exchange.httpAgent = counterpart.createAgent();
        return new StreamTrial(probe, exchange, market, server, faults, unseen).run(claimed, offered);
      });
      if (error) throw error;
      for (const request of requests) {
        const fault = faultOf({}, [request]);
        // The exception covers the leak of that one credential; other faults in the same requests
        // still count.
        if (fault && !(probe.fixture.loginCarriesSecret && fault.includes('the secret'))) faults.add(fault);
      }
    }
  } finally {
    counterpart.stop();
  }
  for (const [operation, story] of unseen) {
    if (story) faults.add(`${operation} was not seen: ${story}; the fixture may lack answers or params`);
  }
  return [...faults];
}

/** The streams of one market, all at once on one instance: that is quick, and it is how they are used. */
class StreamTrial {
  constructor(
    private readonly probe: Probe,
    private readonly exchange: Exchange & Dict,
    private readonly market: Market,
    private readonly server: WebSocketServer,
    private readonly faults: Set<string>,
    /** Why an operation has not yet waited on a connection; nothing once it has. */
    private readonly unseen: Map<string, string | undefined>,
  ) {
    // Garbage is logged, and snapshots would answer in place of the streams.
    exchange.log = () => {};
    exchange.options.watchBalance = { ...exchange.options.watchBalance, fetchBalanceSnapshot: false };
    exchange.options.watchPositions = { ...exchange.options.watchPositions, fetchPositionsSnapshot: false };
  }

  async run(claimed: string[], offered: string[]): Promise<void> {
    const endings = claimed.filter((name) => name.startsWith('un'));
    const watches = claimed.filter((name) => !endings.includes(name));
    const timers = new TimerWatch();
    try {
      // Both closes come before the streams are tried, and the exchange is used again after them,
      // so it must be able to start anew after `close`.
      await this.closeWhileLoading(offered, 'fetch');
      await this.closeWhileLoading(offered, 'loadMarkets');
      await this.dropConnections(watches);
      await this.sendGarbage(watches);
      // The watches start first, so that the `un` operations find something to end.
      const waiting = [...(await this.start(watches)), ...(await this.start(endings))];
      await this.exchange.close();
      await this.awaitEnd(waiting, 'close');
      const left = await timers.leftOver();
      if (left.length > 0) this.faults.add(`close leaves timers of ${[...new Set(left)].join(', ')} ms`);
      await this.until(() => this.server.clients.size === 0);
      if (this.server.clients.size > 0) this.faults.add('close leaves a connection');
    } finally {
      timers.stop();
      // The server outlives this trial, and a leftover socket would be counted against the next
      // market.
      for (const socket of this.server.clients) socket.terminate();
    }
  }

  /** What has begun by then ends at once and connects nothing, also when the rest of it has loaded. */
  private async closeWhileLoading(operations: string[], loading: 'loadMarkets' | 'fetch'): Promise<void> {
    const { exchange } = this;
    const load: (...values: any[]) => Promise<any> = exchange[loading];
    const isClosed = new Deferred<void>();
    // The real load begins only once `isClosed` resolves, which holds the operations in the middle
    // of loading while `close` runs.
    exchange[loading] = (...values: any[]) => isClosed.then(() => load.apply(exchange, values));
    const waiting = (await this.start(operations)).filter(({ outcome }) => !outcome);
    await exchange.close();
    // This must come before `isClosed.resolve()`: a call that ends only when its loading ends
    // would otherwise look as if `close` had ended it.
    await this.awaitEnd(waiting, `close while ${loading} is under way`);
    for (const { operation, outcome } of waiting) {
      if (!outcome || outcome.error instanceof ExchangeClosedByUser) continue;
      this.faults.add(`${operation} takes close while it loads for ${outcome.error ?? 'a result'}`);
    }
    isClosed.resolve();
    exchange[loading] = load;
    // No operation is started here. The call serves for its quiet rounds, in which the released
    // loads can go on and open a connection if they wrongly do so.
    await this.start([]);
    if (Object.keys(exchange.clients).length > 0) {
      this.faults.add(`a connection opens after close while ${loading} was under way`);
      await exchange.close();
    }
  }

  private async dropConnections(operations: string[]): Promise<void> {
    const watches = await this.start(operations);
    const waiting = watches.filter(({ outcome }) => !outcome);
    for (const { operation, outcome } of watches) {
      const error = outcome?.error;
      // A stream may serve only other kinds of market than those of the probe.
      const isDeclined = error instanceof NotSupported || error instanceof BadRequest;
      // Having waited on one market is enough: the entry becomes undefined, and the next condition
      // keeps an error on a later market from overwriting it.
      if (!outcome) this.unseen.set(operation, undefined);
      else if (this.unseen.get(operation) !== undefined && !isDeclined) {
        this.unseen.set(operation, error ? `it raises ${error}` : 'it returns without a frame');
      }
    }
    for (const socket of this.server.clients) socket.terminate();
    await this.awaitEnd(watches, 'its connection is dropped');
    for (const { operation, outcome } of waiting) {
      // A call without an outcome was already reported by `awaitEnd` as still waiting.
      if (!outcome || outcome.error instanceof NetworkError) continue;
      this.faults.add(`${operation} takes a dropped connection for ${outcome.error ?? 'a result'}`);
    }
  }

  private async sendGarbage(operations: string[]): Promise<void> {
    const waiting = (await this.start(operations)).filter(({ outcome }) => !outcome);
    for (const socket of this.server.clients) {
      for (const frame of garbage) socket.send(frame);
      // Unlike `terminate`, `close` lets the frames sent before it go out first.
      socket.close();
    }
    await this.awaitEnd(waiting, 'garbage and the end of its connection');
    for (const { operation, outcome } of waiting) {
      // An error of the base's own kinds is a fair answer to garbage; `awaitEnd` has reported
      // other errors as crashes.
      if (outcome && !outcome.error) this.faults.add(`${operation} takes garbage for a result`);
    }
  }

  /** Returns once the connections are open and the adapter has nothing more to say. */
  private async start(operations: string[]): Promise<Watch[]> {
    const watches = operations.map((operation) => {
      const watch: Watch = { operation };
      const values = [...this.argumentsOf(operation), this.probe.paramsOf(operation)];
      // The promise is not awaited, since a stream may wait for good. The outcome is written into
      // the same object that the caller holds, so it must be read again after each wait.
      void outcomeOf(() => this.exchange[operation](...values)).then((outcome) => (watch.outcome = outcome));
      return watch;
    });
    const isOpening = () =>
      Object.values(this.exchange.clients).some((client) => client.startedConnecting && !client.isConnected);
    // Three quiet rounds in a row are needed. If a client begins to connect after the second, the
    // count goes from 2 back to 0 and three more must follow.
    for (let quietRounds = 0; quietRounds < 3; quietRounds = isOpening() ? 0 : quietRounds + 1) {
      await Promise.all([...this.server.clients].map(roundTrip));
      await nextTurn();
    }
    return watches;
  }

  private async awaitEnd(watches: Watch[], event: string): Promise<void> {
    await this.until(() => watches.every(({ outcome }) => outcome));
    for (const { operation, outcome } of watches) {
      // Only the error is passed on, so the content of a result is not judged here.
      const fault = outcome ? faultOf({ error: outcome.error }) : `still waits after ${event}`;
      if (fault) this.faults.add(`${operation}: ${fault}`);
    }
  }

  private async until(isDone: () => boolean): Promise<void> {
    const start = performance.now();
    // Running out of time raises nothing, so callers check the condition again themselves.
    while (!isDone() && performance.now() - start < PATIENCE_MS) await sleep(1);
  }

  private argumentsOf(operation: string): unknown[] {
    const values: Dict = { ...valuesOn(this.market), timeframe: '1m', since: undefined, limit: undefined };
    Object.assign(values, this.probe.fixture.arguments?.[operation]);
    // The fixture's values are already merged in, so the pair follows a symbol or timeframe that
    // it replaces, and `pairs` from the fixture win outright.
    values.pairs ??= [[values.symbol, values.timeframe]];
    return signatureOf(operation)
      .split(' ')
      .filter(Boolean)
      .map((name) => values[name.replace('?', '')]);
  }
}

/**
 * The first match counts, so the narrow pattern must precede the wide ones: `watchOHLCVForSymbols`
 * takes `pairs`, though the two patterns for `OHLCV` and `ForSymbols` would match it too.
 */
const subjects: [RegExp, string][] = [
  [/Balance|Status|Heartbeat/, ''],
  [/OHLCVForSymbols/, 'pairs'],
  [/OHLCV/, 'symbol timeframe'],
  [/ForSymbols|Tickers|BidsAsks|Prices|Rates|Positions/, 'symbols'],
];

/** The arguments before the `params`; the name of a streamed operation tells them. */
function signatureOf(operation: string): string {
  if (operation.endsWith('Ws')) return (signatures as Dict)[operation.slice(0, -2)] ?? 'symbol';
  // The empty subject survives `??`, so `watchBalance` gets no arguments before its params, while
  // an unmatched name such as `watchOrders` falls back to `symbol`.
  const subject = subjects.find(([pattern]) => pattern.test(operation))?.[1] ?? 'symbol';
  if (operation.startsWith('un')) return subject;
  if (operation.includes('OrderBook')) return `${subject} limit`;
  return /Trades|OHLCV|Orders|Positions|PositionFor|Liquidations/.test(operation)
    ? `${subject} since limit`
    : subject;
}
