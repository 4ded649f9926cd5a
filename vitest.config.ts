import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['tests/**/*.test.ts'],
    // These need the build, and run after it.
    exclude: ['tests/package/**'],
    testTimeout: 20_000,
  },
});
