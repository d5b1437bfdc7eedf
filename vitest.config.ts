import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: { include: ['**/*.test.{ts,tsx}'], exclude: ['node_modules', 'build'], testTimeout: 20_000 },
});
