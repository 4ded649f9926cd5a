/**
 * Shares among the kraken tests a login, whose secret must be readable as Base64, and three
 * markets, one inactive.
 */
export const credentials = { apiKey: 'key', secret: 'a3Jha2VuIHRlc3Qgc2VjcmV0' };

export const markets = [
  {
    id: 'XXBTZUSD',
    wsId: 'XBT/USD',
    symbol: 'BTC/USD',
    baseId: 'XXBT',
    quoteId: 'ZUSD',
    precision: { amount: 1e-8, price: 0.1 },
  },
  { id: 'ETHUSDT', symbol: 'ETH/USDT', baseId: 'XETH' },
  { id: 'OLDUSD', symbol: 'OLD/USD', active: false },
];
