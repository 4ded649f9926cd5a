/*
 * Holds the REST side of an exchange to general rules, one group of tests per registered exchange.
 * The first three tests feed its probe odd answers, missing arguments and named kinds of market,
 * and collect faults that must come out empty. The last works the other way round: it reads the
 * exchange's source text for overridden operations, then calls those that `offers` denies. Helper
 * modules do the calling, so a failed expectation shows their fault lines or the names of
 * operations.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { NotSupported } from '../../../marlix/base/errors.ts';
import { outcomeOf } from '../harness.ts';
import { entriesOf, probesOf } from '../registries.ts';
import { replacedTypes } from './marketWords.ts';
import { oddAnswers } from './oddAnswers.ts';
import { signatures, type RestOperation } from './operationCalls.ts';
import { argumentsOf, operationFaults, runOf } from './operationFaults.ts';
import { faultOf } from './outcomeFaults.ts';

const modules = new Map(entriesOf('exchanges'));

/** The operations that stand in the exchange's own file or folder. */
function definedOperations(id: string): RestOperation[] {
  const module = modules.get(id)!;
  const folder = new URL('.', module);
  // An exchange in its own folder is read whole, since its overrides may be spread over several
  // files. Otherwise the single name is an absolute href, which `new URL(name, folder)` leaves as
  // it is.
  const names = module.pathname.endsWith(`/${id}/index.ts`) ? readdirSync(folder) : [module.href];
  const source = names.map((name) => readFileSync(new URL(name, folder), 'utf8')).join('\n');
  // Only methods written with `override` count, so `override async fetchTicker(` yields
  // `fetchTicker`. Names without an entry in `signatures` drop out next, because no arguments
  // could be built for them.
  const replaced = Array.from(source.matchAll(/\boverride (?:async )?(\w+)\(/g), ([, name]) => name!);
  return replaced.filter((name): name is RestOperation => name in signatures);
}

describe.each(await probesOf('exchanges'))('%s', (id, probe) => {
  const { exchange } = probe;

  test('bears odd answers and missing arguments in every operation that it claims', async () => {
    const faults = await operationFaults(probe);
    expect(
      faults.join('\n'),
      'safeList, safeDict, recordsOf and recordOf bear any answer; requireWithdrawalId refuses one without an id',
    ).toBe('');
  }, 120_000);

  test('keeps the types of its requests where a kind of market is named', async () => {
    for (const [name, variant] of probe.withVariants()) {
      const faults = await replacedTypes(variant);
      expect(faults, `${name}: withoutMarketType takes our word out of the parameters`).toEqual([]);
    }
  });

  test('looks for errors in odd answers without crashing', async () => {
    for (const status of [200, 400, 500]) {
      const check = async (answer: unknown) => {
        const url = 'https://exchange.test/path';
        const { error } = await outcomeOf(() =>
          exchange.handleErrors(status, '', url, 'POST', {}, '', answer),
        );
        expect(faultOf({ error }), `HTTP ${status} with ${JSON.stringify(answer)}`).toBeUndefined();
      };
      await check(undefined);
      await check({});
      for (const shape of oddAnswers()) await check(shape());
    }
  });

  test('flags every operation that it defines, unless that only refuses', async () => {
    const unflagged = [];
    for (const operation of definedOperations(id).filter((name) => !exchange.offers(name))) {
      for (const market of probe.markets) {
        const { error } = await runOf({ probe, operation, values: argumentsOf(probe, operation, market) });
        // A call that succeeds leaves `error` undefined and so counts as unflagged too. The same
        // operation may be pushed once per market, hence the Set in the expectation.
        if (!(error instanceof NotSupported)) unflagged.push(operation);
      }
    }
    expect([...new Set(unflagged)], 'name them in `has`, with supports()').toEqual([]);
  });
});
