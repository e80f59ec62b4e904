import { readdirSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { build, defineConfig } from 'vite';
import { buildCompositor } from './scripts/build-compositor.mjs';
import { buildPresets } from './scripts/build-presets.mjs';
import { writeBundleManifest } from './scripts/bundle-manifest.mjs';
import { checkFirstScripts } from './scripts/first-scripts.mjs';
import { iconFont } from './scripts/icon-font.mjs';
import { pageGuards } from './scripts/page-guards.mjs';

const folder = import.meta.dirname;
const output = resolve(folder, 'dist');

/** Services are named by their classes, on the wire and on disk. */
const keepNames = true;

/** One flat folder a process: what a file starts beside itself is found from each of its chunks. */
function nodeBundle(name, entries) {
  return {
    consumer: 'server',
    // Of many small files: they load faster as part of a bundle.
    resolve: { noExternal: ['rxjs', 'signal-exit', 'uuid', 'write-file-atomic', 'ws'] },
    build: {
      ...shared,
      outDir: resolve(output, name),
      target: 'node20',
      rolldownOptions: {
        input: entries,
        checks: quiet,
        platform: 'node',
        output: {
          keepNames,
          format: 'esm',
          entryFileNames: '[name].js',
          chunkFileNames: 'part-[name]-[hash].js',
        },
      },
    },
  };
}

/** How long each plugin took is no concern of who starts the studio. */
const quiet = { pluginTimings: false };

const shared = {
  sourcemap: true,
  minify: false,
  emptyOutDir: false,
  copyPublicDir: false,
  reportCompressedSize: false,
  chunkSizeWarningLimit: 10_000,
};

/** A file named `NAME-thread.ts` is started as a thread: `new URL('./NAME-thread.js', import.meta.url)`. */
const engineThreads = Object.fromEntries(
  readdirSync(resolve(folder, 'engine/process'), { recursive: true })
    .filter(file => file.endsWith('-thread.ts'))
    .map(file => [basename(file, '.ts'), resolve(folder, 'engine/process', file)]),
);

const rendering = resolve(folder, 'services/highlighter/rendering');

const environments = {
  main: nodeBundle('main', { main: resolve(folder, 'app/main/index.ts') }),
  worker: nodeBundle('worker', { main: resolve(folder, 'app/window/load-worker.ts') }),
  engine: nodeBundle('engine', {
    main: resolve(folder, 'engine/process/main.ts'),
    'drawing-process': resolve(folder, 'engine/process/drawing/drawing-process.ts'),
    ...engineThreads,
  }),
  rendering: nodeBundle('rendering', { main: resolve(rendering, 'process/main.ts') }),
  // It uses nothing of Node, so a browser can run it.
  renderingPage: nodeBundle('rendering/page', { main: resolve(rendering, 'page/main.ts') }),
  // One script, which the engine puts into a page of its browser.
  connector: {
    consumer: 'client',
    build: {
      ...shared,
      sourcemap: false,
      outDir: resolve(output, 'engine/connector-page'),
      target: 'chrome130',
      rolldownOptions: {
        input: resolve(folder, 'engine/process/guests/page/index.ts'),
        checks: quiet,
        output: { format: 'iife', entryFileNames: 'script.js' },
      },
    },
  },
  client: {
    build: {
      ...shared,
      outDir: resolve(output, 'pages'),
      target: 'chrome130',
      assetsDir: 'bundles',
      modulePreload: { polyfill: false },
      rolldownOptions: {
        input: { main: resolve(folder, 'index.html') },
        // "use client" means nothing here.
        checks: { ...quiet, moduleLevelDirective: false },
        output: {
          keepNames,
          // A page's first paint waits for one small script, its content for two large ones: with
          // all that they import. As forty files they take much longer to arrive.
          codeSplitting: {
            groups: [
              // Not the entry itself: it waits for the page, which so could not import from it.
              {
                name: 'first',
                tags: ['$initial'],
                test: id => !/index\.html|app\/window\//.test(id),
                priority: 2,
              },
              {
                name: 'vendors~renderer',
                test: /node_modules\/(react|react-dom|rxjs|scheduler)\//,
                priority: 1,
              },
              { name: 'page', test: /app\/window\/page\.tsx$/ },
            ],
          },
          minify: { compress: true, mangle: { keepNames }, codegen: true },
          entryFileNames: 'bundles/renderer-[hash].js',
          chunkFileNames: 'bundles/[name]-[hash].js',
          assetFileNames: ({ names }) =>
            names[0]?.endsWith('.css')
              ? 'bundles/[name]-[hash][extname]'
              : 'bundles/media/[name]-[hash][extname]',
        },
      },
    },
  },
};

/** The page of the updater window shares no file with the studio's, which it sees replaced. */
const updaterPage = {
  configFile: false,
  root: resolve(folder, 'app/updater/window'),
  logLevel: 'warn',
  resolve: { tsconfigPaths: true },
  build: {
    ...shared,
    sourcemap: false,
    outDir: resolve(output, 'updater'),
    target: 'chrome130',
    assetsDir: 'bundles',
    modulePreload: { polyfill: false },
    rolldownOptions: { checks: quiet },
  },
};

export default defineConfig({
  root: folder,
  appType: 'custom',
  clearScreen: false,
  logLevel: 'warn',
  resolve: { tsconfigPaths: true },
  plugins: [pageGuards(), iconFont(), checkFirstScripts()],
  environments,
  builder: {
    async buildApp(builder) {
      const builds = Object.fromEntries(
        Object.keys(environments).map(name => [name, builder.build(builder.environments[name])]),
      );
      await Promise.all([
        buildCompositor(resolve(output, 'engine/compositor.wasm')),
        buildPresets(resolve(folder, 'shared-resources/luts')),
        build(updaterPage),
        ...Object.values(builds),
      ]);
      writeBundleManifest(output, {
        pages: (await builds.client).output,
        worker: (await builds.worker).output,
      });
    },
  },
});
