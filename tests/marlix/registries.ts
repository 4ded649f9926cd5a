import { readFileSync } from 'node:fs';
import { Probe, type ExchangeClass } from './probe.ts';

type Registry = 'exchanges' | 'pro';

/** `ONLY=kraken,okx` keeps the tests over the registries to these ids; no other adapter is even imported. */
const chosenIds = process.env.ONLY?.split(',').filter(Boolean) ?? [];

/** The ids and their modules, in the order of the registry's lines. */
export function entriesOf(registry: Registry): [id: string, module: URL][] {
  const index = new URL(`../../marlix/${registry}/index.ts`, import.meta.url);
  const lines = readFileSync(index, 'utf8').matchAll(/^export \{ (.+) \} from '(.+)';$/gm);
  return [...lines].flatMap(([, ids, path]) =>
    ids!.split(', ').map((id): [string, URL] => [id, new URL(path!, index)]),
  );
}

/** A probe of every chosen class, as rows for `describe.each`. */
export async function probesOf(registry: Registry): Promise<[id: string, probe: Probe][]> {
  const registered = entriesOf('exchanges').map(([id]) => id);
  const stranger = chosenIds.find((id) => !registered.includes(id));
  if (stranger) throw new Error(`ONLY names ${stranger}, which is not in marlix/exchanges/index.ts`);
  const chosen = entriesOf(registry).filter(([id]) => chosenIds.length === 0 || chosenIds.includes(id));
  return Promise.all(
    chosen.map(async ([id, module]): Promise<[string, Probe]> => {
      const ExchangeClass: ExchangeClass = (await import(module.href))[id];
      return [id, await Probe.of(ExchangeClass, registry === 'pro')];
    }),
  );
}
