/** Builds what `npm start` runs into dist/. With nothing changed it only compares file times. */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { requireRights } from './require-rights.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const output = join(root, 'dist');
const stampFile = join(output, 'stamp');
const sources = [
  'app',
  'engine',
  'services',
  'shell',
  'styles',
  'util',
  'views',
  'app-services.ts',
  'index.html',
  'package-lock.json',
  'package.json',
  'scripts/build-compositor.mjs',
  'scripts/build-presets.mjs',
  'scripts/build.mjs',
  'scripts/bundle-manifest.mjs',
  'scripts/bundle.mjs',
  'scripts/first-scripts.mjs',
  'scripts/icon-font.mjs',
  'scripts/page-guards.mjs',
  'tsconfig.json',
  'vite.config.mjs',
];

function filesIn(path) {
  if (!existsSync(path)) return [];
  if (!statSync(path).isDirectory()) return [path];
  return readdirSync(path, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile() && !/\.(test|fixture)\.tsx?$/.test(entry.name))
    .map(entry => join(entry.parentPath ?? entry.path, entry.name));
}

function stampOfSources() {
  const hash = createHash('sha1');
  for (const file of sources.flatMap(source => filesIn(join(root, source)))) {
    const { mtimeMs, size } = statSync(file);
    hash.update(`${file} ${mtimeMs} ${size}\n`);
  }
  return hash.digest('hex');
}

export function build() {
  const stamp = stampOfSources();
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return;

  for (const folder of ['dist', 'node_modules/.vite-temp']) requireRights(folder);
  const buildStart = Date.now();
  // The bundler's memory ends with its process. Whoever asks gets the same build: under the test
  // runner's NODE_ENV it would hold the development builds of the libraries.
  const { status } = spawnSync(process.execPath, ['scripts/bundle.mjs'], {
    cwd: root,
    env: { ...process.env, NODE_ENV: 'production' },
    stdio: 'inherit',
  });
  if (status !== 0) throw new Error('The studio could not be built');
  writeFileSync(stampFile, stamp);
  removeOldFiles(buildStart);
}

/** For the test runner. */
export { build as setup };

/** A studio that runs since before this build still loads parts of its own, if not their maps. */
function removeOldFiles(buildStart) {
  const yesterday = buildStart - 24 * 60 * 60 * 1000;
  for (const file of filesIn(output)) {
    const limit = file.endsWith('.map') ? buildStart : yesterday;
    if (statSync(file).mtimeMs < limit) rmSync(file, { force: true });
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) build();
