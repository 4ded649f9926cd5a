/*
 * Applies the rules for placing, editing and cancelling orders to each exchange, and to each
 * variant that its probe yields. The fault finders send the orders and return one line per fault,
 * so most tests here expect an empty list. What an exchange offers decides which tests run, while
 * its fixture states the exceptions that the finders allow.
 */
import { describe, expect, test } from 'vitest';
import { probesOf } from '../registries.ts';
import { placerOf } from './attempts.ts';
import { cancelAllFaults, cancelFaults } from './cancels.ts';
import { editFaults, editsByCancel } from './edits.ts';
import { costFaults, proofFaults } from './orderProof.ts';
import { orderFaults, takesMarketOrders } from './orderTerms.ts';

/**
 * The table must be complete before `describe.each` registers its groups, so the probes are
 * awaited at the top level.
 */
const probes = (await probesOf('exchanges')).flatMap(([, probe]) => probe.withVariants());

describe.each(probes)('%s', (_name, probe) => {
  const { exchange, markets, fixture } = probe;
  // An exchange that offers neither operation leaves this list empty, and the two `test.each`
  // blocks below then register nothing.
  const operations = ['createOrder', 'createOrders'].filter((operation) => exchange.offers(operation));

  test.each(operations)(
    '%s makes no order another one',
    async (operation) => {
      expect(
        await orderFaults(placerOf(probe, operation), markets, fixture),
        'refuseUnreadParameters refuses unread terms, checkRequiredArgument a missing price; the fixture lists in `ownNames` what the exchange calls the same',
      ).toEqual([]);
    },
    120_000,
  );

  test.each(operations)('%s reports no order as placed without proof', async (operation) => {
    const faults = await proofFaults(probe, operation);
    expect(faults, 'requireOrderId must see the record: it raises where the answer names no order').toEqual(
      [],
    );
  });

  // The comparison works in both directions. Without the flag at least one market order must go
  // out, and with it none may, so a flag that has become outdated fails as well.
  test.runIf(exchange.offers('createOrder'))('takes market orders unless its fixture says no', async () => {
    const takes = await takesMarketOrders(placerOf(probe, 'createOrder'), markets);
    expect(
      takes,
      '`hasNoMarketOrders: true` stands in the fixture if no market order goes out, and only then',
    ).toBe(!fixture.hasNoMarketOrders);
  });

  test('never sends a cost as a quantity', async () => {
    expect(await costFaults(probe), 'createOrder must read `cost`, or refuse it').toEqual([]);
  });

  test.runIf(editsByCancel(exchange))(
    'checks the new order of an edit before it cancels the old one',
    async () => {
      expect(await editFaults(probe), 'checkNewOrder must build the request as createOrder does').toEqual([]);
    },
  );

  // This has no `runIf`, unlike its neighbour below, so `cancelFaults` is called for any probe,
  // whatever it offers.
  test('cancels by id only with an id', async () => {
    expect(await cancelFaults(probe)).toEqual([]);
  });

  test.runIf(exchange.offers('cancelAllOrders'))('cancels all orders of one market only there', async () => {
    expect(
      await cancelAllFaults(probe),
      'the request names the market, or refuseCancelBySymbol refuses one',
    ).toEqual([]);
  });
});
