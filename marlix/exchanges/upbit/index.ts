import { UpbitFunds } from './funds.ts';

/** Upbit: spot markets whose ids have the quote currency first; every private request carries a token of its own. */
export class upbit extends UpbitFunds {}
