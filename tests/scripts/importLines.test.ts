import { expect, test } from 'vitest';
import { objectionTo } from '../../scripts/importLines.mjs';

test.each([
  ['exchanges/okx/funds.ts', 'exchanges/okx/core.ts', true],
  ['exchanges/okx/funds.ts', 'exchanges/kraken/errors.ts', false],
  ['exchanges/okx/funds.ts', 'exchanges/myokx.ts', false],
  ['exchanges/okx/funds.ts', 'exchanges/index.ts', false],
  ['exchanges/okx/funds.ts', 'pro/okx/core.ts', false],
  ['exchanges/myokx.ts', 'exchanges/okx/regions.ts', true],
  ['exchanges/myokx.ts', 'exchanges/okxus.ts', false],
  ['pro/myokx.ts', 'pro/okx/index.ts', true],
  ['pro/myokx.ts', 'exchanges/myokx.ts', true],
  ['pro/okx/core.ts', 'exchanges/kraken/index.ts', false],
  ['pro/mexc/core.ts', 'protobuf/mexc/index.ts', true],
  ['pro/okx/core.ts', 'protobuf/mexc/index.ts', false],
  ['protocols/signature.ts', 'base/chains/ethereum.ts', true],
  ['protocols/signature.ts', 'exchanges/okx/core.ts', false],
  ['base/exchange.ts', 'base/chains/ethereum.ts', false],
  ['base/exchange.ts', 'protocols/signature.ts', false],
  ['exchanges/index.ts', 'exchanges/okx/index.ts', true],
])('%s may import %s: %s', (importer, imported, isAllowed) => {
  expect(objectionTo(importer, imported) === undefined).toBe(isAllowed);
});
