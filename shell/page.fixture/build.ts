import { join } from 'node:path';
import { build, type InlineConfig, mergeConfig } from 'vite';

const shared: InlineConfig = {
  configFile: false,
  logLevel: 'error',
  resolve: { tsconfigPaths: true },
};

/** Builds the `index.html` of a folder for the browser. Gives the folder for `createShell`. */
export async function buildPages(
  folder: string,
  output: string,
  config: InlineConfig = {},
): Promise<string> {
  const pages: InlineConfig = {
    ...shared,
    root: folder,
    build: {
      outDir: output,
      assetsDir: 'bundles',
      target: 'chrome130',
      modulePreload: { polyfill: false },
    },
  };
  await build(mergeConfig(pages, config));
  return output;
}

/** Builds a module for Node. Gives the file to start. */
export async function buildProgram(
  module: string,
  output: string,
  config: InlineConfig = {},
): Promise<string> {
  const program: InlineConfig = {
    ...shared,
    build: {
      outDir: output,
      ssr: module,
      target: 'node20',
      rolldownOptions: { output: { format: 'esm', entryFileNames: 'main.mjs' } },
    },
    // The file lies where Node finds no packages.
    ssr: { noExternal: true },
  };
  await build(mergeConfig(program, config));
  return join(output, 'main.mjs');
}
