import type { Exchange } from '../../marlix/base/exchange.ts';
import type { Dict } from '../../marlix/base/records.ts';
import { exchangeAdapters } from '../../server/exchangeAdapters.ts';
import type { ConnectionRecord } from './records.ts';
import { relayUrl } from './serviceUrls.ts';

/**
 * The app needs coins only, but all of them. A list of contracts that fails would end every call, and mexc allows its
 * own only every five seconds.
 */
const settingsByExchange: Record<string, Dict> = {
  bybit: { options: { defaultType: 'spot', fetchMarkets: ['spot'] } },
  // The types of accounts that its balance adds up.
  coinbase: { options: { accounts: ['wallet', 'fiat', 'vault'] } },
  gateio: { options: { fetchMarkets: { types: ['spot'] } } },
  htx: { options: { fetchMarkets: { types: { linear: false, inverse: false } } } },
  kucoin: { options: { fetchMarkets: { types: ['spot'] } } },
  mexc: { fetchSwapMarkets: async () => [] },
};

/** Whether the app can do more at this exchange than read balances and prices. */
export const hasAdapter = (exchange: string): boolean => Object.hasOwn(exchangeAdapters, exchange);

/** A new adapter for one use that reaches its exchange through the relay; nothing when none serves the exchange. */
export async function createAdapter(exchange: string, settings: Dict = {}): Promise<Exchange | undefined> {
  const Adapter = await exchangeAdapters[exchange]?.();
  if (!Adapter) return undefined;
  const adapter = new Adapter({ enableRateLimit: true, ...settingsByExchange[exchange], ...settings });
  rewriteApiUrlsToProxy(adapter, exchange);
  return adapter;
}

/** The same with the connection's credentials, for its balances and withdrawals. */
export function connectAdapter(connection: ConnectionRecord): Promise<Exchange | undefined> {
  const { exchange, apiKey, apiSecret, passphrase } = connection;
  return createAdapter(exchange, {
    apiKey,
    secret: apiSecret,
    password: passphrase || undefined,
    timeout: 45_000,
    // Loading inverse contracts and options as well would only take time.
    ...(exchange === 'bybit' && { options: { fetchMarkets: ['spot', 'linear'] } }),
  });
}

/** Points the instance at the relay path of the app's exchange id; the paths behind the hosts stay. */
export function rewriteApiUrlsToProxy(adapter: { urls: Dict }, exchange: string): void {
  const base = relayUrl(exchange);
  const rewrite = (value: unknown, depth: number): unknown => {
    if (typeof value === 'string') return value.replace(/^https?:\/\/[^/]+/i, () => base);
    if (!value || typeof value !== 'object' || Array.isArray(value) || depth === 0) return value;
    return Object.fromEntries(
      Object.entries(value).map(([name, entry]) => [name, rewrite(entry, depth - 1)]),
    );
  };
  adapter.urls.api = rewrite(adapter.urls.api, 2);
}
