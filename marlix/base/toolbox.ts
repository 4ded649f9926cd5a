import * as crypto from './crypto/index.ts';
import * as precision from './precision.ts';
import * as support from './support/index.ts';

/** The free functions that every exchange instance also offers as members. */
export const toolbox = { ...support, ...crypto, ...precision };

/** Members of the same names that follow the instance's own settings. */
type OwnForm =
  | 'parseNumber'
  | 'safeNumber'
  | 'safeNumber2'
  | 'safeNumberN'
  | 'safeNumberOmitZero'
  | 'timeout'
  | 'parseJson';

export type Toolbox = Omit<typeof toolbox, OwnForm>;
