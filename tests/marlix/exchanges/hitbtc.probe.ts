/*
 * Sets out two symbols, extra parameters, a zero margin amount and one order list for spot and
 * futures alike.
 */
import type { ProbeFixture } from '../probeFixture.ts';

const orders = [{ client_order_id: '1' }];

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/USDT' }, { symbol: 'BTC/USDT:USDT' }],
  params: { setLeverage: { margin_balance: '10' } },
  arguments: { reduceMargin: { amount: 0 } },
  openOrders: { 'GET spot/order': orders, 'GET futures/order': orders },
};
