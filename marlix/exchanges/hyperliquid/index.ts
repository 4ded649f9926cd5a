import { HyperliquidDerivatives } from './derivatives.ts';

/** Hyperliquid: spot and perpetuals on a chain of their own; a wallet signs each action, and queries name an address. */
export class hyperliquid extends HyperliquidDerivatives {}
