import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'test/**/*.test.ts'],
    globalSetup: 'test/empty-database.ts',
    // Each file that uses a store has a whole PostgreSQL of its own.
    maxWorkers: 6,
    testTimeout: 20_000,
  },
});
