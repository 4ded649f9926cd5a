import { BitvavoFunds } from './funds.ts';

/** Bitvavo: spot markets; orders, changes and cancels need the option or parameter `operatorId`. */
export class bitvavo extends BitvavoFunds {}
