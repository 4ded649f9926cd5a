import { ApexPositions } from './positions.ts';

/**
 * Apex: perpetuals on zkLink. API key, secret and passphrase are enough to read and to cancel; orders and transfers
 * also need the options `seeds` and `zkLinkModule`.
 */
export class apex extends ApexPositions {}
