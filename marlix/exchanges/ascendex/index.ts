import { AscendexDerivatives } from './derivatives.ts';

/** AscendEX: cash, margin and futures accounts, whose addresses begin with the user's account group. */
export class ascendex extends AscendexDerivatives {}
