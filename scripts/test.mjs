/** Sets up what is missing and runs every check. Arguments go to the test runner. */
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { setUp } from './setup.mjs';

setUp({ forTests: true });

const root = fileURLToPath(new URL('..', import.meta.url));
const checks = [
  ['types', 'tsc', '--noEmit'],
  ['lint', 'biome', 'check', '--error-on-warnings', '.'],
  ['tests', 'vitest', 'run', ...process.argv.slice(2)],
];
const failed = checks.filter(([name, command, ...args]) => {
  console.log(`\n> ${name}`);
  const file = `${root}/node_modules/.bin/${command}`;
  return spawnSync(file, args, { cwd: root, stdio: 'inherit' }).status !== 0;
});

if (failed.length > 0) {
  console.error(`Failed: ${failed.map(([name]) => name).join(', ')}`);
  process.exit(1);
}
