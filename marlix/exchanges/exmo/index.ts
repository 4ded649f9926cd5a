import { ExmoFunds } from './funds.ts';

/** EXMO: spot markets, some of which also trade on isolated margin from a wallet of its own. */
export class exmo extends ExmoFunds {}
