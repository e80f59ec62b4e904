/** `node scripts/bench/long/run.mjs 60` streams and records for an hour. */
import { join } from 'node:path';
import { build } from '../../build.mjs';
import { setUp } from '../../setup.mjs';

// Both calls come before vite is imported; the run itself takes its length in minutes from the
// first argument, or 60.
setUp({ forTests: true });
build();
const { runnerImport } = await import('vite');
const { module } = await runnerImport(join(import.meta.dirname, 'long.ts'), {
  resolve: { tsconfigPaths: true },
});
console.log(await module.run(Number(process.argv[2] ?? 60)));
// Ends the process even if open handles would still keep the event loop alive.
process.exit();
