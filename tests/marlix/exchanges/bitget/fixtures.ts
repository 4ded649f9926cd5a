/**
 * Shares credentials, markets and the reply envelope among the bitget tests.
 */
export const credentials = { apiKey: 'key', secret: 'secret', password: 'phrase' };

/**
 * Spot pair and contract share the id BTCUSDT, so an id alone names no market.
 */
export const markets = [
  { id: 'BTCUSDT', symbol: 'BTC/USDT', precision: { amount: 0.0001, price: 0.01 } },
  { id: 'BTCUSDT', symbol: 'BTC/USDT:USDT', precision: { amount: 0.001, price: 0.1 } },
  { id: 'BTCUSD', symbol: 'BTC/USD:BTC' },
  { id: 'DEGENUSDT', symbol: 'DEGEN/USDT' },
];
export const spot = 'BTC/USDT';
export const swap = 'BTC/USDT:USDT';
export const unified = { options: { uta: true } };

export const ok = (data: unknown) => ({ code: '00000', msg: 'success', requestTime: 1700000000000, data });
