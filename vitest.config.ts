import { availableParallelism, totalmem } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** These keep time with real programs, so few share the processors. Mostly they wait. */
const timed = '{engine/process,shell}/**/*.test.ts';
/** These measure what the whole program makes in real time: each has the machine to itself. */
const timedRuns = 'test/runs/engine*.run.ts';
/** A studio with its display wants more than two processors, and 2 GB. */
const studiosAtOnce = Math.max(
  1,
  Math.floor(Math.min(4, availableParallelism() / 2.5, totalmem() / 2 ** 31)),
);
/** These take longest, and are short: by their sizes others would begin first, and all wait for them at the end. */
const longFiles =
  /sources\/(media-source|sources)\.test|runs\/(lifecycle|pauses|new-user|release)\.run/;
const slow = { testTimeout: 120_000, hookTimeout: 120_000 };

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) => longFiles.test(moduleId);
    return [...sorted.filter(isLong), ...sorted.filter(file => !isLong(file))];
  }
}

export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    sequence: { sequencer: LongestFirst },
    expect: { poll: { timeout: 20_000 } },
    // No test reaches the key ring of whoever runs it, nor asks their desktop for anything.
    env: { DBUS_SESSION_BUS_ADDRESS: 'disabled:', WAYLAND_DISPLAY: '' },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['**/*.test.{ts,tsx}'],
          exclude: ['**/node_modules/**', 'dist/**', timed],
          // A test that starts services afresh also waits until their sources are transformed.
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'timed',
          include: [timed],
          maxWorkers: 4,
          ...slow,
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: {
          name: 'program',
          include: ['test/runs/*.run.ts'],
          exclude: [timedRuns],
          globalSetup: 'scripts/build.mjs',
          maxWorkers: studiosAtOnce,
          ...slow,
          sequence: { groupOrder: 2 },
        },
      },
      {
        extends: true,
        test: {
          name: 'timed program',
          include: [timedRuns],
          globalSetup: 'scripts/build.mjs',
          fileParallelism: false,
          ...slow,
          sequence: { groupOrder: 3 },
        },
      },
    ],
  },
});
