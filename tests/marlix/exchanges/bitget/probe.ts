/*
 * Gives the bitget probe its data and runs nothing: call parameters by method, a negative amount
 * for reduceMargin, implied swap terms and one settings variant.
 */
import type { ProbeFixture } from '../../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: {
    addMargin: { holdSide: 'long' },
    reduceMargin: { holdSide: 'long' },
    createConvertTrade: { price: '100', toAmount: '200' },
    withdraw: { network: 'ERC20' },
  },
  arguments: { reduceMargin: { amount: -2 } },
  impliedTerms: ['swap: reduceOnly beside stopLossPrice', 'swap: reduceOnly beside takeProfitPrice'],
  variants: { unified: { settings: { options: { uta: true } } } },
};
