/**
 * Display names and colours, looked up by wallet type or by exchange id. A key that is in none of
 * these records yields undefined, so a caller needs its own fallback.
 */
export const walletTypeLabels: Record<string, string> = {
  spot: 'Spot',
  funding: 'Funding',
  futures: 'Futures',
  earn: 'Earn',
  margin: 'Margin',
  other: 'Sonstige',
};

/**
 * Has the same keys as `walletTypeLabels`; a type added to only one of them lacks its name or
 * colour.
 */
export const walletTypeColors: Record<string, string> = {
  spot: '#6366f1',
  funding: '#06b6d4',
  futures: '#f59e0b',
  earn: '#10b981',
  margin: '#ec4899',
  other: '#64748b',
};

/** Shorter than the labels of the connection form. */
export const exchangeDisplayNames: Record<string, string> = {
  binance: 'Binance',
  bitget: 'Bitget',
  bybit: 'Bybit',
  kraken: 'Kraken',
  coinbase: 'Coinbase',
  okx: 'OKX',
  kucoin: 'KuCoin',
  gateio: 'Gate.io',
  htx: 'HTX',
  mexc: 'MEXC',
  cryptocom: 'Crypto.com',
  bitpanda: 'Bitpanda',
};

/**
 * Keyed by the same ids as `exchangeDisplayNames`.
 */
export const exchangeColors: Record<string, string> = {
  binance: '#f0b90b',
  bitget: '#54f0c4',
  bybit: '#f7a600',
  kraken: '#5848d6',
  coinbase: '#0052ff',
  okx: '#aeb4c0',
  kucoin: '#23d6a3',
  gateio: '#e8623d',
  htx: '#2aa1e6',
  mexc: '#7c6cf0',
  cryptocom: '#1aa3ff',
  bitpanda: '#19a974',
};
