import { existsSync } from 'node:fs';
import type { Dict } from '../../marlix/base/records.ts';

/**
 * What an exchange needs in order to take part in the tests over the registries. It is the export `probeFixture` of
 * `exchanges/<id>.probe.ts` or `exchanges/<id>/probe.ts`, beside the exchange's own tests; most need none.
 */
export interface ProbeFixture {
  /** Laid over the stand-in credentials. */
  settings?: Dict;
}

/** The fixture of the class, else that of the nearest exchange that it extends. */
export async function probeFixtureOf(ExchangeClass: Function): Promise<ProbeFixture> {
  for (let current = ExchangeClass; current.name; current = Object.getPrototypeOf(current)) {
    const file = [`${current.name}.probe.ts`, `${current.name}/probe.ts`]
      .map((name) => new URL(`exchanges/${name}`, import.meta.url))
      .find((url) => existsSync(url));
    if (file) return (await import(file.href)).probeFixture;
  }
  return {};
}
