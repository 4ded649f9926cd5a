/** A classic account without high-frequency trading; cases lay other kinds over it. */
export const credentials = {
  apiKey: 'key',
  secret: 'secret',
  password: 'phrase',
  options: { uta: false, hf: false },
};
/**
 * Lets the trading account be the high-frequency one without asking first.
 */
export const highFrequency = { options: { uta: false, hf: true } };
/**
 * With uta settled, calls go straight to the unified endpoints.
 */
export const unified = { options: { uta: true } };

/**
 * Linear and inverse contracts stand beside spot pairs.
 */
export const markets = [
  { id: 'BTC-USDT', symbol: 'BTC/USDT', info: { quoteIncrement: '0.01' } },
  { id: 'ETH-USDT', symbol: 'ETH/USDT' },
  { id: 'XBTUSDTM', symbol: 'BTC/USDT:USDT', precision: { amount: 1, price: 0.1 }, contractSize: 0.001 },
  { id: 'XBTUSDM', symbol: 'BTC/USD:BTC' },
];

/**
 * Wraps data in the code that means success.
 */
export const success = (data: unknown) => ({ code: '200000', data });
