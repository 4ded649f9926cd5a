import { HibachiFunds } from './funds.ts';

/** Hibachi: perpetuals in USDT. The API key is the login; orders, cancels and withdrawals are signed as bytes. */
export class hibachi extends HibachiFunds {}
