import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startWorker } from 'services/core/worker.fixture';
import type { CustomizationService } from 'services/customization';
import type { FileManagerService } from 'services/file-manager';
import { makeFolder } from 'test/helpers/folder';
import type { StartOptions } from 'test/helpers/start-record';
import { expect, test, vi } from 'vitest';

/** The user's preferences stand for every record: they are stored, and hold a nested one. */
async function start(userData = makeFolder(), options: StartOptions = {}) {
  const { getService } = await startWorker(
    () => [
      import('services/customization'),
      import('services/file-manager'),
      import('services/usage-statistics'),
      import('services/user'),
    ],
    { ...options, paths: { userData } },
  );
  const preferences = getService<CustomizationService>('CustomizationService');
  const file = join(userData, 'persistent.realm');
  const readStored = async () => {
    await getService<FileManagerService>('FileManagerService').flushAll();
    return JSON.parse(readFileSync(file, 'utf8'));
  };
  return { preferences, state: preferences.state, userData, file, readStored };
}

test('a record of an older version has the defaults of the members that it lacks', async () => {
  const first = await start();
  first.preferences.setSettings({ theme: 'day-theme', pinnedStatistics: { cpu: true } });
  const stored = await first.readStored();
  const [row] = stored.tables.CustomizationState;
  delete row.eventsSize;
  delete row.pinnedStatistics.fps;
  writeFileSync(first.file, JSON.stringify(stored));
  expect((await start(first.userData)).state.toObject()).toMatchObject({
    theme: 'day-theme',
    eventsSize: 156,
    pinnedStatistics: { cpu: true, fps: false },
  });
});

test('a transaction that fails changes nothing, and nobody hears of it', async () => {
  const { state } = await start();
  const listener = vi.fn();
  state.onChange(listener);
  const before = state.toObject();
  const fail = () =>
    state.db.write(() => {
      state.deepPatch({ theme: 'day-theme', pinnedStatistics: { cpu: true } });
      throw new Error('half-way');
    });
  expect(fail).toThrow('half-way');
  expect(state.toObject()).toEqual(before);
  expect(listener).not.toHaveBeenCalled();
  expect(() => state.deepPatch({ leftDock: true })).toThrow('write transaction');
});

test('a patch goes into nested records and is announced; a reset makes the record anew', async () => {
  const storage = { 'PersistentStatefulService-CustomizationService': '{"leftDock":true}' };
  const { preferences, state, readStored } = await start(makeFolder(), { storage });
  expect(state.leftDock).toBe(true); // taken over when the record was made
  const announced: unknown[] = [];
  preferences.settingsChanged.subscribe(patch => announced.push([patch, state.leftDock]));

  const patch = { leftDock: false, eventsSize: 10, pinnedStatistics: { cpu: true } };
  preferences.setSettings(patch);
  expect(announced).toEqual([[patch, false]]);
  preferences.setSettings({ pinnedStatistics: { fps: true } });
  expect(state.pinnedStatistics).toMatchObject({ cpu: true, fps: true, bandwidth: false });

  preferences.restoreDefaults();
  const anew = { leftDock: true, eventsSize: 156, pinnedStatistics: { cpu: false } };
  expect(state.toObject()).toMatchObject(anew);
  expect((await readStored()).tables.CustomizationState).toMatchObject([anew]);
});
