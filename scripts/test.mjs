/** Sets up what is missing and runs every check. Arguments go to the test runner. */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { report } from './failed-runs.mjs';
import { setUp } from './setup.mjs';

setUp({ forTests: true });

const root = fileURLToPath(new URL('..', import.meta.url));
const passes = (command, ...args) =>
  spawnSync(`${root}/node_modules/.bin/${command}`, args, { cwd: root, stdio: 'inherit' })
    .status === 0;

/** More than these are no chance, and would take too long. */
const mostRepeatedRuns = 4;

/**
 * Runs of the whole program share the processors and use real windows, so one can miss a click. One
 * that failed is repeated once, alone, and named. Any other failure counts at once.
 */
function passesTests() {
  rmSync(report, { force: true });
  const reporters = ['--reporter=default', '--reporter=./scripts/failed-runs.mjs'];
  if (passes('vitest', 'run', ...reporters, ...process.argv.slice(2))) return true;

  const runs = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : [];
  if (runs.length === 0 || runs.length > mostRepeatedRuns) return false;
  console.log(`\n> once more, alone: ${runs.join(', ')}`);
  if (!passes('vitest', 'run', '--no-file-parallelism', ...runs)) return false;
  console.warn(`UNSTEADY, passed only at the second try: ${runs.join(', ')}`);
  return true;
}

const checks = {
  types: () => passes('tsc', '--noEmit'),
  lint: () => passes('biome', 'check', '--error-on-warnings', '.'),
  tests: passesTests,
};
const failed = Object.keys(checks).filter(name => {
  console.log(`\n> ${name}`);
  return !checks[name]();
});

if (failed.length > 0) {
  console.error(`Failed: ${failed.join(', ')}`);
  process.exit(1);
}
