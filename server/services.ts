/** What the app calls without an adapter: relay prefix to service. The phone app calls some of them directly. */
export const services = {
  binance: 'https://api.binance.com',
  'binance-fapi': 'https://fapi.binance.com',
  bitget: 'https://api.bitget.com',
  'base-rpc': 'https://mainnet.base.org',
  'arbitrum-rpc': 'https://arb1.arbitrum.io',
  solana: 'https://api.mainnet-beta.solana.com',
  coingecko: 'https://api.coingecko.com',
};
