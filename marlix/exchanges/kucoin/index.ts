import { KucoinHistories } from './histories.ts';

/** KuCoin: classic accounts, those with high-frequency trading, and unified ones. */
export class kucoin extends KucoinHistories {}
