import { afterEach, expect, test, vi } from 'vitest';
import { totp } from '../../../../marlix/base/crypto/index.ts';

afterEach(() => vi.useRealTimers());

// RFC 6238, appendix B, cut to six digits.
test.each([
  [59_999, '287082'],
  [1_111_111_109_000, '081804'],
  [1_234_567_890_000, '005924'],
  [20_000_000_000_000, '353130'],
])('the code at %d ms', (now, code) => {
  vi.useFakeTimers({ now });
  expect(totp('GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ')).toBe(code);
  expect(totp('gezd gnbv gy3t qojq gezd gnbv gy3t qojq')).toBe(code);
});
