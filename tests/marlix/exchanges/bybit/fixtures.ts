import type { Dict } from '../../../../marlix/base/records.ts';

export const credentials = { apiKey: 'key', secret: 'secret-secret' };

/** Settings that spare the questions about the kind of account. */
export const unified = { options: { enableUnifiedMargin: false, enableUnifiedAccount: true } };
export const classic = { options: { enableUnifiedMargin: false, enableUnifiedAccount: false } };

export const markets = [
  { id: 'BTCUSDT', symbol: 'BTC/USDT', precision: { amount: 0.000001, price: 0.01 } },
  { id: 'BTCUSDT', symbol: 'BTC/USDT:USDT', precision: { amount: 0.001, price: 0.1 } },
  // A contract of the same id may be newer than these.
  { id: 'ABCUSDT', symbol: 'ABC/USDT' },
  { id: 'BTCPERP', symbol: 'BTC/USDC:USDC' },
  { id: 'BTCUSD', symbol: 'BTC/USD:BTC', precision: { amount: 1, price: 0.5 } },
  { id: 'BTC-27JUN25-60000-C', symbol: 'BTC/USDC:USDC-250627-60000-C' },
];

/** An answer as the exchange wraps it. */
export const answer = (result: unknown, more: Dict = {}) => ({
  retCode: 0,
  retMsg: 'OK',
  result,
  retExtInfo: {},
  time: 1735787045700,
  ...more,
});
export const listed = (...list: unknown[]) => answer({ list });
