import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AppService } from 'services/app';
import { startWorker } from 'services/core/worker.fixture';
import type { MessageBoxesService } from 'services/message-boxes';
import type { PerformanceService } from 'services/performance';
import type { SceneCollectionsService } from 'services/scene-collections';
import type { UserService } from 'services/user';
import type { VideoSettingsService } from 'services/video-settings';
import type { WindowsService } from 'services/windows';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { sleep } from 'util/time';
import { afterEach, expect, test, vi } from 'vitest';

let services: Awaited<ReturnType<typeof startOnlineServices>>;

/** A worker with every service of the studio. */
async function startStudio() {
  services = await startOnlineServices();
  const folder = makeFolder();
  const worker = await startWorker(() => [vi.importActual('app-services')], {
    env: { BUILD_MODE: 'test', TARVO_VERSION: '1.2.3', ...services.environment },
    paths: { userData: folder },
  });
  const app = worker.getService<AppService>('AppService');
  // `channels` reads the list of sent messages at each call, so it can be asked again while the
  // studio goes on.
  return { ...worker, app, folder, channels: () => worker.sent.map(([channel]) => channel) };
}

afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await services.stop();
});

test('start and end wait for no server and for no failing service', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const studio = await startStudio();
  services.fail(/./, 'nothing');
  await studio.app.load();
  expect(studio.channels()).toContain('AppInitFinished');
  expect(studio.app.state).toMatchObject({ loading: false, onboarded: true });
  expect(errors).not.toHaveBeenCalled();

  const monitor = studio.getService<PerformanceService>('PerformanceService');
  vi.spyOn(monitor, 'stop').mockImplementation(() => {
    throw new Error('on purpose');
  });
  studio.receive('shutdown');
  // Checked without waiting: the acknowledgement has to go out within the handling of the message,
  // while the completion may take its time.
  expect(studio.channels().at(-1)).toBe('acknowledgeShutdown');
  await eventually(() => expect(studio.channels()).toContain('shutdownComplete'));
  // Exactly one error, from the service that was made to fail. The steps after it still run, as
  // the clean exit on disk shows.
  expect(errors.mock.calls).toEqual([['Ending the monitoring failed:', new Error('on purpose')]]);
  expect(warnings).toHaveBeenCalledWith('The last statistics could not be sent in time');
  expect(JSON.parse(await readFile(join(studio.folder, 'appState'), 'utf8'))).toEqual({
    code: 'clean_exit',
    version: '1.2.3',
    detected: '',
  });
});

test('the start is on disk and the preferences apply before anything that can take long', async () => {
  const { app, folder, getService } = await startStudio();
  const login = vi.spyOn(getService<UserService>('UserService'), 'autoLogin');
  let exitState = '';
  // Takes the file's content at the very moment the login begins, then never finishes. Whatever is
  // seen afterwards can't have waited for the login.
  login.mockImplementation(() => {
    exitState = readFileSync(join(folder, 'appState'), 'utf8');
    return new Promise(() => {});
  });
  void app.load();
  await eventually(() => expect(login).toHaveBeenCalled());
  expect(exitState).toContain('"code":"starting"');
  // The login is still pending, so this file appears only if the preferences are applied without
  // waiting for it.
  await eventually(() => expect(existsSync(join(folder, 'CrashMemoryDump'))).toBe(true));
});

test('an end during a slow start leaves the scenes on disk as they are', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { app, folder, getService } = await startStudio();
  const scenes = join(folder, 'SceneCollections');
  const manifest = JSON.stringify({
    activeId: 'mine',
    collections: [{ id: 'mine', name: 'Mine' }],
  });
  mkdirSync(scenes);
  writeFileSync(join(scenes, 'manifest.json'), manifest);
  // Replaced as soon as the promise below is created, because its function runs at once. Calling
  // it later lets the start go on.
  let logIn = () => {};
  vi.spyOn(getService<UserService>('UserService'), 'autoLogin').mockReturnValue(
    new Promise(resolve => {
      logIn = resolve;
    }),
  );
  const loaded = app.load();
  // The end completes while the start still hangs in the login. The start then resumes in a studio
  // that is already closed, and must neither add a file nor rewrite the manifest.
  await app.shutdownHandler();
  logIn();
  // Without waiting for the rest of the start, the folder could be compared before a late write
  // happens.
  await loaded;
  expect(readdirSync(scenes)).toEqual(['manifest.json']);
  expect(readFileSync(join(scenes, 'manifest.json'), 'utf8')).toBe(manifest);
});

test('the engine ends only after scenes that are just being loaded', async () => {
  const { app, getService } = await startStudio();
  await app.load();
  const collections = getService<SceneCollectionsService>('SceneCollectionsService');
  const release = vi.spyOn(getService<VideoSettingsService>('VideoSettingsService'), 'shutdown');
  let finishLoad: ((isDone: boolean) => void) | undefined;
  const creation = collections.create({
    // Keeps the new collection in the middle of its setup until `finishLoad` is called.
    setupFunction: () =>
      new Promise(resolve => {
        finishLoad = resolve;
      }),
  });
  await eventually(() => expect(finishLoad).toBeDefined());
  // Only intervals are faked, so `eventually` and other timeouts go on in real time, while a check
  // repeated by interval can be hurried through a minute.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'], shouldAdvanceTime: true });
  const lastStep = vi.spyOn(collections, 'deinitialize');
  const end = app.shutdownHandler();
  await eventually(() => expect(lastStep).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(60_000);
  // A minute of intervals has passed since the scenes began to close, and the video settings still
  // have to wait for the setup.
  expect(release).not.toHaveBeenCalled();
  finishLoad?.(true);
  await Promise.all([creation, end]);
  expect(release).toHaveBeenCalled();
});

test('the user hears of the first page that no browser opens', async () => {
  const { app, getService, receive } = await startStudio();
  await app.load();
  receive('not-opened', 'https://login.test/?token=secret');
  const { boxes } = getService<MessageBoxesService>('MessageBoxesService').state;
  // The list has to hold exactly one box. The pattern refuses a message that contains the token
  // from the address anywhere after its opening words.
  expect(boxes.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^No browser could be opened(?!.*secret)/),
  ]);
});

test('what the last clicks on the views open closes before the loading mode works on the scenes, but for unsaved code', async () => {
  const { app, getService, receive } = await startStudio();
  await app.load();
  const windows = getService<WindowsService>('WindowsService');
  // While the main view is noted as busy, the function given to `runInLoadingMode` is held back.
  // The windows opened in between stand for the last clicks.
  app.noteViews('main', true);
  const openWindows = app.runInLoadingMode(() =>
    Object.keys(windows.state).filter(windowId => windows.state[windowId].isShown),
  );
  await sleep(0);
  windows.showWindow({ componentName: 'SourceProperties', size: { width: 600, height: 400 } });
  const projector = windows.createOneOffWindow({ componentName: 'Projector' });
  const code = windows.createOneOffWindow({ componentName: 'CustomCodeWindow' });
  windows.noteUnsaved(code, true);
  // No desktop is there to confirm that a window has closed, so the message it would send is given
  // here.
  vi.spyOn(windows, 'closeOneOffWindow').mockImplementation(async windowId => {
    receive('desktop-closed', windowId);
  });
  app.noteViews('main', false);
  // The list was made inside the loading mode: the properties window is no longer shown and the
  // projector is gone, but the code window stays because it was noted as unsaved.
  expect(await openWindows).toEqual(['main', code]);
  expect(windows.state[projector]).toBeUndefined();
  // What is typed there belongs to the account.
  getService<UserService>('UserService').accountClosed.next();
  expect(windows.state[code]).toBeUndefined();
});

test('the loading mode lasts until the last thing in it has ended', async () => {
  const { app, getService } = await startStudio();
  await app.load();
  const collections = getService<SceneCollectionsService>('SceneCollectionsService');
  const steps: unknown[] = [];
  app.loadingChanged.subscribe(isLoading => steps.push(isLoading));
  vi.spyOn(collections, 'disableAutoSave').mockImplementation(async () => {
    steps.push('no auto-save');
  });

  const outer = app.runInLoadingMode(async () => {
    steps.push('outer');
    // Long enough for `inner` to finish first, so the mode has to outlast it and end with the
    // failure of `outer`.
    await sleep(20);
    throw new Error('outer failed');
  });
  // It comes while the mode still begins, and must not end it.
  const inner = app.runInLoadingMode(() => {
    steps.push('inner');
    return 5;
  });
  await expect(inner).resolves.toBe(5);
  expect(app.state.loading).toBe(true);
  await expect(outer).rejects.toThrow('outer failed');
  expect(app.state.loading).toBe(false);
  // Both share one loading mode: true and false appear once each, auto-save is turned off once,
  // and neither function runs before that.
  expect(steps).toEqual([true, 'no auto-save', 'outer', 'inner', false]);
});
