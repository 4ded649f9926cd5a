import { CoinbaseinternationalPositions } from './positions.ts';

/** Coinbase International: spot markets and linear swaps. Private calls work in one portfolio, the setting `portfolio`. */
export class coinbaseinternational extends CoinbaseinternationalPositions {}
