/** Opens the studio against the stand-ins for the online services, with data that end with it. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { onEndSignal } from './end-signals.mjs';
import { setUp } from './setup.mjs';

setUp({ forTests: true });
const { createServer } = await import('vite');

const root = fileURLToPath(new URL('..', import.meta.url));
// It stays open: the stand-ins load some of their parts only when those are asked for.
const loader = await createServer({
  configFile: false,
  root,
  appType: 'custom',
  server: { middlewareMode: true, ws: false, watch: null },
  optimizeDeps: { noDiscovery: true },
  resolve: { tsconfigPaths: true },
});
const { startOnlineServices } = await loader.ssrLoadModule(
  '/test/stand-ins/online-services/index.ts',
);

const online = await startOnlineServices({
  withIngests: true,
  onMistake: mistake => console.error(`The stand-in refuses ${mistake}`),
});
// The stand-in forgets its tokens when it ends, so a login that was kept would be worthless.
const folder = mkdtempSync(join(tmpdir(), 'tarvo-sandbox-'));
// Nor may its key stay in the developer's key ring: one that no ring takes lies with the data.
const programs = join(folder, 'programs');
mkdirSync(programs);
writeFileSync(join(programs, 'secret-tool'), '#!/bin/sh\nexit 1\n', { mode: 0o755 });
online.feed.rememberExamples();
online.apps.installed = ['scoreboard', 'plain'];
online.apps.devMode = true;
console.log(`Dashboard: ${online.originOf('maker')}/dashboard`);
console.log(`Streams:   recorded in ${online.ingests.folder}`);
for (const name of ['instagram', 'custom']) {
  const { server, key } = online.ingests.handOut(name);
  console.log(`           ${server} takes the key ${key}`);
}
console.log(`Data:      ${folder}`);

const starter = spawn(
  process.execPath,
  [join(root, 'scripts/start.mjs'), ...process.argv.slice(2)],
  {
    // Without the stand-in's PATH: pages open in the real browser.
    env: {
      ...process.env,
      BUILD_MODE: process.env.BUILD_MODE || 'development',
      PATH: programs + delimiter + process.env.PATH,
      TARVO_HOSTS: online.environment.TARVO_HOSTS,
      TARVO_CACHE_DIR: folder,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: true,
  },
);
for (const name of ['stdout', 'stderr']) {
  // The terminal can be closed before the end.
  process[name].on('error', () => {});
  starter[name].on('data', data => process[name].write(data));
}
onEndSignal(signal => starter.kill(signal));
const [code] = await once(starter, 'close');

online.takeMistakes(); // they were printed
await online.stop();
await loader.close();
rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
process.exit(code ?? 1);
