/*
 * Holds each variant of every `pro` probe to the same rules for its streams. The probes are
 * awaited before the suites are declared, because `describe.each` needs its table by then. The
 * stream and socket order checks return lists of faults, so that an empty list passes and a
 * failure shows what was found. The names for the flag check come from the base prototype.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { describe, expect, test } from 'vitest';
import { NotSupported } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { OperationsLink } from '../../../marlix/base/exchange/markets/operations.ts';
import { patientParams } from '../../../marlix/base/exchange/transport/turns.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { probesOf } from '../registries.ts';
import { socketOrderFaults } from './socketOrders.ts';
import { streamFaults } from './streamFaults.ts';

const probes = (await probesOf('pro')).flatMap(([, probe]) => probe.withVariants());

/** The streamed operations that users call: those that the base refuses. */
const operations = Object.getOwnPropertyNames(OperationsLink.prototype).filter((name) =>
  /^(watch|unWatch)|Ws$/.test(name),
);

// `ONLY` may name exchanges without streams.
describe('the streams', () => {
  // Were the name filter to match nothing, the loop over the operations below would pass without
  // looking at one.
  test.skipIf(probes.length === 0)('have operations to look at', () =>
    expect(operations).toContain('watchTrades'),
  );

  describe.each(probes)('of %s', (_name, probe) => {
    test('connect, bear garbage and a dropped connection, and leave nothing behind', async () => {
      expect(await streamFaults(probe)).toEqual([]);
    }, 60_000);

    test('make no order another one, and cancel no more than was asked', async () => {
      expect(await socketOrderFaults(probe)).toEqual([]);
    }, 120_000);

    test('ask for no order book that nobody wants any more', async () => {
      const params = patientParams(() => false);
      for (const { symbol } of probe.markets) {
        const { requests } = await probe.run((exchange) =>
          exchange.fetchOrderBook(symbol, undefined, params),
        );
        expect(requests.map(({ endpoint }) => endpoint)).toEqual([]);
      }
    });

    test('flag every operation that they define, unless that only refuses', async () => {
      const unflagged = [];
      for (const name of operations) {
        // An operation is the exchange's own when it differs from what the base prototype holds
        // under that name.
        const isOwn = (probe.exchange as Dict)[name] !== (Exchange.prototype as Dict)[name];
        if (!isOwn || probe.exchange.offers(name)) continue;
        // A bare refusal rejects before the next turn and wins the race. Anything slower loses to
        // `nextTurn()`, which leaves no error, and the name counts as unflagged.
        const { error } = await probe.run((exchange) => Promise.race([exchange[name](), nextTurn()]));
        if (!(error instanceof NotSupported)) unflagged.push(name);
      }
      expect(unflagged, 'name them in `has`, with supports()').toEqual([]);
    });
  });
});
