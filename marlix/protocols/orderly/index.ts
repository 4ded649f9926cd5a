// The finished REST adapter for venues on the Orderly network: modetrade and woofipro.
import { OrderlyDerivatives } from './derivatives.ts';

/**
 * A venue for linear swaps on the Orderly network. `apiKey` and `secret` are an Ed25519 key pair in Base58 that is
 * registered for the `accountId`. A venue adds its names and broker ids, and loads its currencies.
 */
export class OrderlyVenue extends OrderlyDerivatives {}
