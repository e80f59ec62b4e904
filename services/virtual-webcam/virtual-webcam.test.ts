import { readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { OutputSignalInfo } from 'obs-api';
import type { MessageBoxesService } from 'services/message-boxes';
import { startStudio } from 'services/scenes/studio.fixture';
import type { SettingsService } from 'services/settings';
import type { SignalsService } from 'services/signals-manager';
import { makeFolder } from 'test/helpers/folder';
import { afterEach, expect, test, vi } from 'vitest';
import type { VirtualWebcamService } from '.';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/** `pkexec` is played by a script, and the device by a file. */
async function start({ isInstalled = false, platform = 'linux', stored = [3, ''] } = {}) {
  const folder = makeFolder();
  const device = join(folder, 'device');
  if (isInstalled) writeFileSync(device, '');
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  vi.stubEnv('TARVO_ENGINE_TEST_CAMERA', device);
  vi.spyOn(console, 'error').mockImplementation(() => {});

  const { getService, obs } = await startStudio(() => [
    import('services/message-boxes'),
    import('services/virtual-webcam'),
    import('obs-api').then(({ NodeObs }) => {
      NodeObs.OBS_service_updateVirtualCam(stored[0], String(stored[1]));
      return {};
    }),
  ]);
  (await import('shell/client/ipc')).getStartRecord().platform = platform;
  const boxes = getService<MessageBoxesService>('MessageBoxesService').state;
  return {
    NodeObs: obs.NodeObs,
    webcam: getService<VirtualWebcamService>('VirtualWebcamService'),
    settings: getService<SettingsService>('SettingsService'),
    messages: () => boxes.boxes.map(({ message }) => message),
    commands: () => readFileSync(join(folder, 'commands'), 'utf8'),
    playPkexec(script: string) {
      const text = `#!/bin/sh\ncd '${folder}'\necho "$*" >> commands\n${script}\n`;
      writeFileSync(join(folder, 'pkexec'), text, { mode: 0o755 });
    },
    signal: (info: Partial<OutputSignalInfo>) =>
      getService<SignalsService>('SignalsService').handOut({
        type: 'virtual-camera',
        signal: 'stop',
        code: 0,
        error: '',
        ...info,
      }),
  };
}

test('it is installed while the worker goes on, and uninstalled', async () => {
  const { webcam, settings, playPkexec, commands, messages } = await start();
  playPkexec('touch device');
  const installing = webcam.install();
  expect(webcam.views.installStatus).toBe('notPresent');
  await installing;
  expect(webcam.views.installStatus).toBe('installed');

  webcam.update('1', 'a scene');
  playPkexec('rm device');
  await webcam.uninstall();
  expect(commands()).toMatch(
    /^modprobe v4l2loopback exclusive_caps=1 .*\nmodprobe -r v4l2loopback\n$/,
  );
  expect(webcam.views).toMatchObject({ installStatus: 'notPresent', outputType: '3' });
  expect(webcam.views.outputSelection).toBe('a scene');
  expect(settings.views.values['Virtual Webcam'].OutputSelection).toBe('');
  expect(messages()).toEqual([]);
});

test.each([
  { call: 'install', script: 'exit 1', says: [/while installing.*v4l2loopback-dkms/s] },
  { call: 'install', script: 'true', says: [/while installing.*v4l2loopback-dkms/s] },
  { call: 'install', script: 'exit 126', says: [] },
  { call: 'uninstall', script: 'exit 1', says: [/while uninstalling.*v4l2loopback-dkms/s] },
] as const)('$call that ends with "$script" changes nothing', async ({ call, script, says }) => {
  const { webcam, playPkexec, messages } = await start({ isInstalled: call === 'uninstall' });
  webcam.update(2, 'a source');
  const before = { ...webcam.state };
  playPkexec(script);
  await webcam[call]();
  expect(webcam.state).toEqual(before);
  expect(messages()).toEqual(says.map(text => expect.stringMatching(text)));
});

test('it stays stopped when it cannot start, and stops with one box when it fails later', async () => {
  const { webcam, NodeObs, signal, messages } = await start();
  const changes: boolean[] = [];
  webcam.runningChanged.subscribe(running => changes.push(running));
  webcam.start();
  webcam.stop();
  expect(messages()).toEqual(['Unable to start virtual camera.\n\nPlease try again.']);

  vi.spyOn(NodeObs, 'OBS_service_startVirtualCam').mockImplementation(() => {});
  webcam.start();
  webcam.start();
  signal({ type: 'recording', signal: 'writing_error', code: -7 });
  signal({ signal: 'start' });
  signal({ code: -4, error: 'No such device' });
  signal({ code: -4, error: 'Once more' });
  expect(changes).toEqual([true, false]);
  expect(webcam.views.running).toBe(false);
  expect(messages().slice(1)).toEqual([expect.stringContaining('No such device')]);
});

test.each([
  { stored: [1, 'a scene'], outputType: 1, outputSelection: 'a scene' },
  { stored: [1, ''], outputType: 3, outputSelection: '' },
  { stored: [3, 'a scene'], outputType: 3, outputSelection: '' },
])('it shows what the engine has stored from earlier: $stored', async ({ stored, ...choice }) => {
  const { webcam } = await start({ stored });
  expect(webcam.state).toMatchObject(choice);
});

test('on macOS nothing is installed, and signals bring the status', async () => {
  const { webcam, signal } = await start({ isInstalled: true, platform: 'darwin' });
  await webcam.install();
  expect(webcam.views.installStatus).toBe('notPresent');
  signal({ signal: 'start' });
  expect(webcam.views.installStatus).toBe('installed');
  expect(webcam.getInstallErrorMessage(101).split('\n\n')).toHaveLength(3);
});
