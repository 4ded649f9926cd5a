import { PacificaDerivatives } from './derivatives.ts';

/** Pacifica: perpetuals in USDC. An Ed25519 key signs each action, and queries name an address. */
export class pacifica extends PacificaDerivatives {}
