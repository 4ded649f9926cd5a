export interface ServerSettings {
  host: string;
  port: number;
  /** Names under which browsers reach the server, beside "localhost" and plain addresses. */
  serverNames: string[];
  pagesFolder: string;
  dataFolder: string;
  syncAccessKey: string;
  /** Where the page's requests go, beside its own server. */
  pageServices: string[];
  /** How long an upstream may stay silent before the relay answers in its place. */
  relayTimeoutMs: number;
  /** Relay prefix to the base URL that replaces its usual upstream. */
  upstreams: Record<string, string>;
}

/** Public by nature: every page carries it. */
export const defaultAccessKey = 'tallora-local';

type Environment = Record<string, string | undefined>;

/** Reads the settings that settings.env.example documents; an empty text counts as not set. Raises where one is wrong. */
export function readSettings(environment: Environment): ServerSettings {
  const port = Number(environment.PORT || 4500);
  const relayTimeoutMs = Math.round(Number(environment.RELAY_TIMEOUT_SECONDS || 60) * 1000);
  demand(Number.isInteger(port) && port >= 0 && port < 2 ** 16, 'PORT', 'a port number, such as 4500');
  demand(
    relayTimeoutMs > 0 && relayTimeoutMs < 2 ** 31,
    'RELAY_TIMEOUT_SECONDS',
    'a number of seconds, such as 60',
  );
  return {
    host: environment.HOST || '127.0.0.1',
    port,
    serverNames: (environment.SERVER_NAMES || '')
      .toLowerCase()
      .split(/[\s,]+/)
      .filter(Boolean),
    pagesFolder: environment.PAGES_FOLDER || 'dist/app',
    dataFolder: environment.DATA_FOLDER || 'data',
    syncAccessKey: environment.VITE_SYNC_ACCESS_KEY || defaultAccessKey,
    pageServices: [environment.VITE_SYNC_SERVICE_URL, environment.VITE_MAKER_SERVICE_URL].flatMap(
      (address = '') => (URL.canParse(address) ? [new URL(address).origin] : []),
    ),
    relayTimeoutMs,
    upstreams: readUpstreams(environment),
  };
}

/** UPSTREAM_BINANCE_FAPI replaces the upstream behind the prefix binance-fapi. */
function readUpstreams(environment: Environment): Record<string, string> {
  const upstreams: Record<string, string> = {};
  for (const [name, value] of Object.entries(environment)) {
    if (!name.startsWith('UPSTREAM_') || !value) continue;
    const isAddress = URL.canParse(value) && /^https?:$/.test(new URL(value).protocol);
    demand(isAddress, name, 'an address with https://, such as https://eea.okx.com');
    upstreams[name.slice('UPSTREAM_'.length).toLowerCase().replaceAll('_', '-')] = value;
  }
  return upstreams;
}

/** The text of a wrong setting stays out of the message: an upstream's address may hold a key. */
function demand(isRight: boolean, name: string, rule: string): void {
  if (!isRight) throw new Error(`The setting ${name} is wrong. It should be ${rule}.`);
}
