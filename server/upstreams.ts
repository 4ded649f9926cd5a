import type { Dict } from '../marlix/base/records.ts';
import { exchangeAdapters } from './exchangeAdapters.ts';
import { services } from './services.ts';

/** The upstream of one request to the relay, or nothing when the prefix is unknown. */
export type FindUpstream = (prefix: string, method: string, path: string) => Promise<URL | undefined>;

type PickHost = (method: string, path: string) => URL;

/** Finds upstreams by prefix, unless `replacements` names another base URL for the prefix. */
export function createUpstreams(replacements: Record<string, string> = {}): FindUpstream {
  const pickers = new Map<string, Promise<PickHost>>();
  const fixed = new Map(
    Object.entries({ ...services, ...replacements }).map(([prefix, base]) => [prefix, new URL(base)]),
  );
  return async (prefix, method, path) => {
    if (fixed.has(prefix)) return fixed.get(prefix);
    if (!Object.hasOwn(exchangeAdapters, prefix)) return undefined;
    if (!pickers.has(prefix)) pickers.set(prefix, describeAdapter(prefix).then(hostPicker));
    return (await pickers.get(prefix)!)(method, path);
  };
}

/** The description of an exchange's adapter, which knows the hosts. */
async function describeAdapter(exchange: string): Promise<Dict> {
  const Adapter = await exchangeAdapters[exchange]!();
  return new Adapter().describe();
}

interface Route {
  method: string;
  pattern: RegExp;
  host: URL;
  /** The more of a path an endpoint names, the surer it is the one that was called. */
  segments: number;
  letters: number;
}

/**
 * Tells the hosts of one exchange apart by the path, from the description of its adapter. A path that two hosts know
 * goes to the one whose endpoints come first in the description, and so does a path that none knows.
 */
export function hostPicker(description: Dict): PickHost {
  const routes = readRoutes(description, description.api, []);
  const first = routes[0]!.host;
  routes.sort((a, b) => b.segments - a.segments || b.letters - a.letters);
  return (method, path) =>
    routes.find((route) => route.method === method && route.pattern.test(path))?.host ?? first;
}

function readRoutes(description: Dict, endpoints: Dict, groups: string[]): Route[] {
  return Object.entries(endpoints).flatMap(([key, value]) => {
    if (!/^(get|post|put|delete|head|patch)$/.test(key))
      return readRoutes(description, value, [...groups, key]);
    const { urls, hostname } = description;
    const base = textFor(urls.api, groups)?.replace(
      '{hostname}',
      textFor(urls.hostnames, groups) ?? hostname,
    );
    if (!base) return [];
    const paths: string[] = Array.isArray(value) ? value : Object.keys(value);
    return paths.map((path) => createRoute(key.toUpperCase(), new URL(base), path));
  });
}

/** The text that a table, nested by endpoint group, holds for one group. */
function textFor(table: unknown, groups: string[]): string | undefined {
  let value = table;
  for (const group of groups) {
    if (value && typeof value === 'object' && Object.hasOwn(value, group)) value = (value as Dict)[group];
  }
  // Some adapters have one host for all groups, under a name of its own.
  if (value && typeof value === 'object')
    value = Object.values(value).find((entry) => typeof entry === 'string');
  return typeof value === 'string' ? value : undefined;
}

function createRoute(method: string, host: URL, path: string): Route {
  const base = host.pathname.replace(/\/$/, '');
  const literal = path.replaceAll(/\{[^}]*\}/g, '');
  const endpoint = path
    .split(/\{[^}]*\}/)
    .map((text) => text.replaceAll(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`))
    .join('[^/]+');
  return {
    method,
    // Adapters put a version such as "api/v3" between the two.
    pattern: new RegExp(`^${base}(/[^/]+){0,3}/${endpoint}$`),
    host: new URL(host.origin),
    segments: `${base}/${path}`.split('/').length,
    letters: literal.length,
  };
}
