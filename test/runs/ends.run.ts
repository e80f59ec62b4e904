import type { Page } from 'playwright-core';
import { setAccount } from 'test/helpers/account';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { makeFolder } from 'test/helpers/folder';
import { Preview } from 'test/helpers/preview';
import { RunningStudio } from 'test/helpers/studio';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';

const videos = makeFolder();

let display: PrivateDisplay;
let server: RtmpServer;
let studio: RunningStudio;
let page: Page;

const read = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);
const call = (service: string, method: string, ...args: unknown[]) =>
  read(service, `actions.return.${method}(...${JSON.stringify(args)})`);
const reaches = (service: string, state: object) =>
  expect.poll(() => read(service, 'state'), { timeout: 20_000 }).toMatchObject(state);

beforeAll(async () => {
  [display, server] = await Promise.all([startDisplay(), RtmpServer.start()]);
  studio = new RunningStudio({ environment: display.environment });
  ({ page } = await Preview.find(studio));
  page.setDefaultTimeout(15_000);
  await call('VideoSettingsService', 'setSettings', { outputWidth: 320, outputHeight: 180 });
  await call('SettingsService', 'setSettingsPatch', { Output: { FilePath: videos, RecRB: true } });
  await call('StreamSettingsService', 'setSettings', {
    streamType: 'rtmp_custom',
    server: server.address,
    key: 'key',
  });
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), server.close()]);
});

interface Mode {
  name: string;
  enter(): Promise<unknown>;
  leave(): Promise<unknown>;
}

const modes: Mode[] = [
  {
    name: 'recording mode',
    enter: () => call('RecordingModeService', 'setRecordingMode', true),
    leave: () => call('RecordingModeService', 'setRecordingMode', false),
  },
  {
    name: 'the first steps',
    enter: () => call('NavigationService', 'navigate', 'Onboarding'),
    leave: () => call('NavigationService', 'navigate', 'Studio'),
  },
  {
    name: 'loading mode',
    enter: () => read('AppService', 'START_LOADING()'),
    leave: () => read('AppService', 'FINISH_LOADING()'),
  },
];

const outputs = [
  { start: 'startRecording', status: 'recordingStatus', runs: 'recording', end: 'Stop Recording' },
  { start: 'startReplayBuffer', status: 'replayBufferStatus', runs: 'running', end: 'Stop' },
  // Last, since its end is also that of the others.
  { start: 'goLive', status: 'streamingStatus', runs: 'live', end: 'End Stream' },
];

const editing = [
  {
    service: 'TransitionsService',
    start: () => call('TransitionsService', 'enableStudioMode'),
    state: 'studioMode',
    end: () => page.getByRole('menuitem', { name: 'Studio Mode', exact: true }),
  },
  {
    service: 'DualOutputService',
    start: () => call('DualOutputService', 'setDualOutputMode', true, true),
    state: 'dualOutputMode',
    end: () => page.getByRole('button', { name: 'Disable Dual Output', exact: true }),
  },
];

test.each(modes)('in $name every output can be ended', async ({ enter, leave }) => {
  for (const { start } of editing) await start();
  for (const { start, status, runs } of outputs) {
    await call('StreamingService', start);
    await reaches('StreamingService', { [status]: runs });
  }
  onTestFinished(async () => void (await leave()));
  await enter();
  for (const { end, status } of outputs) {
    await page.getByRole('button', { name: end, exact: true }).click();
    await reaches('StreamingService', { [status]: 'offline' });
  }
});

test.each(['nobody', 'a user'])(
  'with %s logged in each mode of editing can be ended',
  async who => {
    if (who === 'a user') await setAccount(studio);
    for (const _ of ['closed navigation', 'open navigation']) {
      for (const { service, start, state } of editing) {
        await start();
        await reaches(service, { [state]: true });
      }
      for (const { service, state, end } of editing) {
        await end().click();
        await reaches(service, { [state]: false });
      }
      await call('SideNavService', 'toggleMenuStatus');
    }
  },
);
