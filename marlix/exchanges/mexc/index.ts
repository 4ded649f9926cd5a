import { MexcFunds } from './funds.ts';

/** MEXC: spot pairs and perpetual contracts, through two interfaces with logins of their own. */
export class mexc extends MexcFunds {}
