import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startWorker } from 'services/core/worker.fixture';
import { expect, test, vi } from 'vitest';
import type { ObsUserPluginsService } from '.';

async function startPlugins() {
  const { getService } = await startWorker(() => [import('.')]);
  return getService<ObsUserPluginsService>('ObsUserPluginsService');
}

test('a module runs when it is asked for, with its data folder, and only from the plugins folder', async () => {
  const plugins = await startPlugins();
  await plugins.initialize();
  const code = `exports.initialize = folder => require('fs').writeFileSync(folder + '/ran', '')`;
  writeFileSync(join(plugins.pluginsDir, 'clock.cjs'), code);
  writeFileSync(join(plugins.obsPluginsDir, 'clock.cjs'), code);
  await plugins.initialize();
  for (const name of ['../clock.cjs', '..', '...cjs', '']) {
    await expect(plugins.initializeModule(name)).rejects.toThrow('not the name of a file');
  }
  const mark = join(plugins.appData, 'tarvo-plugins/data/obs-plugins/clock/ran');
  expect(existsSync(mark)).toBe(false);
  await plugins.initializeModule('clock.cjs');
  expect(existsSync(mark)).toBe(true);
});

test('a file in the place of the folders does not stop the start', async () => {
  const plugins = await startPlugins();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  writeFileSync(plugins.pluginsBaseDir, '');
  await plugins.initialize();
  expect(logged).toHaveBeenCalledWith('Error creating plugin directories', expect.anything());
});
