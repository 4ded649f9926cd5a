import { AftermathPositions } from './positions.ts';

/**
 * Aftermath: perpetuals on Sui. The venue builds each transaction, and `privateKey` (an Ed25519 key in hexadecimal
 * digits, beside the option `publicKey`) signs it unread.
 */
export class aftermath extends AftermathPositions {}
