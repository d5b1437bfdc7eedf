import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['**/*.test.{ts,tsx}'],
    exclude: ['node_modules', 'build'],
    globalSetup: 'testing/temporaryFolder.ts',
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // A busy machine takes its time; a wait that ends early would blame the code for it.
    expect: { poll: { timeout: 15_000 } },
  },
});
