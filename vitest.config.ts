import { defineConfig } from 'vitest/config';

/** These keep time with real programs, so they don't share the processors with many others. */
const timed = '{engine/process,shell}/**/*.test.ts';
const slow = { testTimeout: 60_000, hookTimeout: 60_000 };

export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['**/*.test.{ts,tsx}'],
          exclude: ['**/node_modules/**', 'dist/**', timed],
          // A test that starts services afresh also waits until their sources are transformed.
          testTimeout: 30_000,
          hookTimeout: 30_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'timed',
          include: [timed],
          maxWorkers: 2,
          ...slow,
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: {
          name: 'program',
          include: ['test/runs/*.run.ts'],
          globalSetup: 'scripts/build.mjs',
          fileParallelism: false,
          ...slow,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
