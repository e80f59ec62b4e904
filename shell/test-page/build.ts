import { join } from 'node:path';
import { build, type InlineConfig } from 'vite';

const shared: InlineConfig = {
  configFile: false,
  logLevel: 'error',
  resolve: { tsconfigPaths: true },
};

/** Builds the `index.html` of a folder for the browser. Gives the folder for `createShell`. */
export async function buildPages(folder: string, output: string): Promise<string> {
  await build({
    ...shared,
    root: folder,
    build: {
      outDir: output,
      assetsDir: 'bundles',
      target: 'chrome130',
      modulePreload: { polyfill: false },
    },
  });
  return output;
}

/** Builds a module for Node. Gives the file to start. */
export async function buildProgram(module: string, output: string): Promise<string> {
  await build({
    ...shared,
    build: {
      outDir: output,
      ssr: module,
      target: 'node20',
      rolldownOptions: { output: { format: 'esm', entryFileNames: 'main.mjs' } },
    },
    // The file lies where Node finds no packages.
    ssr: { noExternal: true },
  });
  return join(output, 'main.mjs');
}
