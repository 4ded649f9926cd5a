import { services } from '../../server/services.ts';
import { defaultAccessKey } from '../../server/settings.ts';

/** Fixed when the page is built; settings.env.example says what each of them means. */
const env: Record<string, string | undefined> = import.meta.env ?? {};

export const syncConfigured = env.VITE_SYNC !== 'off';
export const syncServiceUrl = env.VITE_SYNC_SERVICE_URL || '/functions/v1/tallora-sync';
export const syncAccessKey = env.VITE_SYNC_ACCESS_KEY || defaultAccessKey;
export const makerServiceUrl = env.VITE_MAKER_SERVICE_URL || '/api/tallora';

export const cardTab = env.VITE_CARD_TAB !== '' && env.VITE_CARD_TAB !== 'off';
export const cardProviderUrl = env.VITE_CARD_PROVIDER_URL || '';
export const bybitWebHost = env.VITE_BYBIT_WEB_HOST || 'www.bybit.com';
export const relayOutgoingAddress = env.VITE_RELAY_OUTGOING_ADDRESS || '';
/** What texts call that address. */
export const relayAddressText = relayOutgoingAddress || 'die öffentliche IP dieses Rechners';

/** The phone's page has no server of its own: its relay stands elsewhere, and these services are called directly. */
export const phone = {
  relayOrigin: env.VITE_RELAY_ORIGIN || '',
  binance: env.VITE_BINANCE_URL || services.binance,
  binanceFutures: env.VITE_BINANCE_FUTURES_URL || services['binance-fapi'],
  bitget: env.VITE_BITGET_URL || services.bitget,
  baseNode: env.VITE_BASE_NODE_URL || services['base-rpc'],
  arbitrumNode: env.VITE_ARBITRUM_NODE_URL || `${services['arbitrum-rpc']}/rpc`,
  solanaNode: env.VITE_SOLANA_NODE_URL || services.solana,
};
