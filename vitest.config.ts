import { defineConfig } from 'vitest/config';

// The server's clock is UTC, and so is that of its tests.
process.env.TZ = 'UTC';

export default defineConfig({
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'test/**/*.test.ts', 'phone/*.test.ts'],
    globalSetup: ['test/empty-database.ts', 'test/shared.ts'],
    // Each file that uses a store has a whole PostgreSQL to itself.
    maxWorkers: 6,
    // On a busy machine everything takes its time.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
    setupFiles: 'test/patience.ts',
  },
});
