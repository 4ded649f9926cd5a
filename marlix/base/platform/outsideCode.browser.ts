/*
 * Browsers get no means to run outside code, just undefined.
 */
import type { OutsideCode } from './outsideCode.node.ts';

export const outsideCode: OutsideCode | undefined = undefined;
