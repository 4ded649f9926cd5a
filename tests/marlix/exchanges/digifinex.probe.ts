/*
 * Gives the probe a side for margin changes and a second, margin-typed variant.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  params: { addMargin: { side: 'long' }, reduceMargin: { side: 'long' } },
  variants: { margin: { settings: { options: { defaultType: 'margin' } } } },
};
