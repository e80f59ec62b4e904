/**
 * Prints how the studio does against its goals: `NAME FIGURE UNIT (goal GOAL)` for each row, or for
 * the named ones. A row is a file of scripts/bench with a default export of
 * `{ name, goal, unit, run(): Promise<{ figure, notes }> }`; what it compares itself to goes into the notes.
 */
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join, parse } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from './build.mjs';
import { setUp } from './setup.mjs';

setUp({ forTests: true });

// As root the engine would take a priority that users don't get: everything runs without that right.
if (process.getuid?.() === 0 && !process.env.BENCH_AS_USER) {
  const withoutRight = ['--bounding-set=-sys_nice', '--inh-caps=-sys_nice'];
  const { status } = spawnSync('setpriv', [...withoutRight, ...process.argv], {
    env: { ...process.env, BENCH_AS_USER: '1' },
    stdio: 'inherit',
  });
  process.exit(status ?? 1);
}

build();
const { createServer, createServerModuleRunner } = await import('vite');

// Rows are TypeScript and import the studio's own modules.
const server = await createServer({
  configFile: false,
  root: fileURLToPath(new URL('..', import.meta.url)),
  appType: 'custom',
  resolve: { tsconfigPaths: true },
  optimizeDeps: { noDiscovery: true },
  logLevel: 'error',
  server: { middlewareMode: true, watch: null, ws: false },
});
const runner = createServerModuleRunner(server.environments.ssr, { hmr: false });

const folder = fileURLToPath(new URL('bench', import.meta.url));
const asked = process.argv.slice(2);
const files = readdirSync(folder).filter(file => /\.(ts|mjs)$/.test(file));
const unknown = asked.filter(name => !files.some(file => parse(file).name === name));
if (unknown.length > 0) {
  console.error(
    `No such row: ${unknown.join(', ')}. There are ${files.map(file => parse(file).name).join(', ')}`,
  );
  process.exit(1);
}

let failures = 0;
for (const file of files.sort()) {
  if (asked.length > 0 && !asked.includes(parse(file).name)) continue;
  try {
    const { default: row } = await runner.import(join(folder, file));
    const { figure, notes } = await row.run();
    const digits = Math.abs(figure) < 10 ? 2 : 0;
    console.log(`${row.name} ${figure.toFixed(digits)} ${row.unit} (goal ${row.goal})`);
    for (const note of notes) console.log(`  ${note}`);
  } catch (error) {
    failures++;
    console.error(`${parse(file).name} failed:`, error);
  }
}
process.exit(failures > 0 ? 1 : 0);
