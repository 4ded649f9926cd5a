import { NdaxFunds } from './funds.ts';

/** NDAX: Canadian spot markets. Each request is signed until `signIn` opens a session, which withdrawals need. */
export class ndax extends NdaxFunds {}
