import * as engine from 'obs-api';
import { build, type Rolldown } from 'vite';
import { expect, test } from 'vitest';
import { pageGuards } from '../../scripts/page-guards.mjs';

/** The module as the bundle of the pages holds it. */
async function loadInPage(): Promise<Record<string, object>> {
  const [{ output }] = (await build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    plugins: [pageGuards()],
    build: {
      write: false,
      lib: { entry: import.meta.resolve('./index.ts').slice('file://'.length), formats: ['es'] },
    },
  })) as Rolldown.RolldownOutput[];
  return import(`data:text/javascript,${encodeURIComponent(output[0].code)}`);
}

test('pages have every name of the engine, but using one fails', async () => {
  const guarded = await loadInPage();
  expect(Object.keys(guarded).sort()).toEqual(Object.keys(engine).sort());
  expect(Object.keys(guarded)).toHaveLength(14);

  const { NodeObs, Global, createSources } = guarded;
  expect(() => (NodeObs as typeof engine.NodeObs).OBS_API_QueryHotkeys()).toThrow(
    'Attempted to access OBS property OBS_API_QueryHotkeys outside of the worker process. OBS can only be accessed from the worker process.',
  );
  expect(() => (Global as typeof engine.Global).totalFrames).toThrow('totalFrames');
  expect(() => (createSources as unknown as typeof engine.createSources)([])).toThrow();
});
