import { join } from 'node:path';
import { build, type InlineConfig } from 'vite';

const shared: InlineConfig = {
  configFile: false,
  logLevel: 'error',
  resolve: { tsconfigPaths: true },
};

/** Builds the `index.html` of a folder, and its `worker.ts` for Node, as the program's own are built. */
export async function buildParts(folder: string, output: string) {
  await Promise.all([
    build({
      ...shared,
      root: folder,
      build: {
        outDir: join(output, 'pages'),
        assetsDir: 'bundles',
        target: 'chrome130',
        modulePreload: { polyfill: false },
      },
    }),
    build({
      ...shared,
      root: folder,
      build: {
        outDir: join(output, 'worker'),
        ssr: join(folder, 'worker.ts'),
        target: 'node20',
        rolldownOptions: { output: { format: 'esm', entryFileNames: 'worker.mjs' } },
      },
    }),
  ]);
  return { pagesFolder: join(output, 'pages'), worker: join(output, 'worker/worker.mjs') };
}
