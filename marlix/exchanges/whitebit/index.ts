import { WhitebitDerivatives } from './derivatives.ts';

/** WhiteBit: spot, cross margin and swaps; each kind of order has an endpoint of its own. */
export class whitebit extends WhitebitDerivatives {}
