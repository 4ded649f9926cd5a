import { DigifinexDerivatives } from './derivatives.ts';

/** DigiFinex: spot and cross margin on one API, perpetual swaps on another. */
export class digifinex extends DigifinexDerivatives {}
