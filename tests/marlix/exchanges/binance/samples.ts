/*
 * Sample markets, credentials and request patterns for tests. The symbols are constants, so that
 * the market list and the cases that import them name the same market; signed builds an address
 * and signedBody a body, both with a window of 10000.
 */
import { expect } from 'vitest';

export const credentials = { apiKey: 'key', secret: 'secret' };

export const spot = 'BTC/USDT';
export const linear = 'BTC/USDT:USDT';
export const dated = 'BTC/USDT:USDT-250328';
export const inverse = 'BTC/USD:BTC';
export const option = 'BTC/USDT:USDT-250328-60000-C';

/**
 * The spot and the linear market share the id BTCUSDT, so an id alone does not tell which of them
 * is meant.
 */
export const markets = [
  { id: 'BTCUSDT', symbol: spot, precision: { amount: 0.0001, price: 0.01 } },
  { id: 'ETHUSDT', symbol: 'ETH/USDT' },
  { id: 'BTCUSDT', symbol: linear, precision: { amount: 0.001, price: 0.1, quote: 1e-8 } },
  { id: 'BTCUSDT_250328', symbol: dated },
  { id: 'BTCUSD_PERP', symbol: inverse, contractSize: 100, precision: { amount: 1, price: 0.1, base: 1e-8 } },
  { id: 'BTC-250328-60000-C', symbol: option },
];

/** The address of a signed request with these fields. */
export const signed = (request: string, fields = '') =>
  `${request}?timestamp=*&${fields && `${fields}&`}recvWindow=10000&signature=*`;

/** The body of a signed request with these fields. */
export const signedBody = (fields: { [name: string]: unknown }) => ({
  timestamp: '1735787045678',
  recvWindow: '10000',
  signature: expect.any(String),
  ...fields,
});
