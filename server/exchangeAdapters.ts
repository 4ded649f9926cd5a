/*
 * Ties relay prefixes to adapter classes, whose constructors must work without settings.
 * upstreams.ts looks a prefix up here only when it has no fixed base URL, calls the function it
 * finds, and reads the hosts from the description of a new instance.
 */
import type { Exchange } from '../marlix/base/exchange.ts';
import type { Dict } from '../marlix/base/records.ts';

export type AdapterClass = new (settings?: Dict) => Exchange;

/** The app's exchange ids to the adapters that serve them, each loaded on demand. */
export const exchangeAdapters: Record<string, () => Promise<AdapterClass>> = {
  bybit: async () => (await import('../marlix/exchanges/bybit/index.ts')).bybit,
  kraken: async () => (await import('../marlix/exchanges/kraken/index.ts')).kraken,
  coinbase: async () => (await import('../marlix/exchanges/coinbase/index.ts')).coinbase,
  okx: async () => (await import('../marlix/exchanges/okx/index.ts')).okx,
  kucoin: async () => (await import('../marlix/exchanges/kucoin/index.ts')).kucoin,
  // The key is what the page puts after /proxy/; the module and its class may be named otherwise,
  // as here and for bitpanda.
  gateio: async () => (await import('../marlix/exchanges/gate/index.ts')).gate,
  htx: async () => (await import('../marlix/exchanges/htx/index.ts')).htx,
  mexc: async () => (await import('../marlix/exchanges/mexc/index.ts')).mexc,
  cryptocom: async () => (await import('../marlix/exchanges/cryptocom/index.ts')).cryptocom,
  bitpanda: async () => (await import('../marlix/exchanges/onetrading/index.ts')).onetrading,
};
