import type { Page } from 'playwright-core';
import { defaultTable } from 'services/hosts/table';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { answerBox } from 'test/helpers/editor';
import { inspectFilm } from 'test/helpers/film';
import { openLogin, waitForEditor } from 'test/helpers/login';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { noHosts } from 'test/stand-ins/online-services';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let server: RtmpServer;
let studio: RunningStudio;
let page: Page;

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const readState = () =>
  studio.evaluate<{ streamingStatus: string; streamingStatusTime: string }>(
    'main',
    `sm.getResource('StreamingService').state`,
  );
const reaches = (status: string) =>
  waitFor(`the stream to be ${status}`, async () => (await readState()).streamingStatus === status);

beforeAll(async () => {
  [display, server] = await Promise.all([startDisplay(), RtmpServer.start()]);
  const makerDefaults = Object.entries(defaultTable).filter(([, host]) =>
    host.endsWith('.example'),
  );
  const TARVO_HOSTS = JSON.stringify({
    ...JSON.parse(noHosts.TARVO_HOSTS),
    ...Object.fromEntries(makerDefaults),
    dliveIngest: server.address,
  });
  studio = new RunningStudio({ environment: { ...display.environment, TARVO_HOSTS } });
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), server.close()]);
});

test('without the service the login says what still works, and can be left', async () => {
  page = await openLogin(studio);
  await press('Log in with Twitch');
  await answerBox(page, 'Without an account you can still record', 'OK');
  await press('Skip');
  await waitForEditor(page);
});

test('a stream key is enough to go live, and the stream outlasts a visit to the login', async () => {
  await openLogin(studio);
  await press('Log in with Dlive');
  expect(await page.getByRole('button', { name: 'Finish' }).isDisabled()).toBe(true);
  await page.getByLabel('Stream Key').fill('own7key');
  await press('Finish');
  await press('Go Live');
  await answerBox(page, 'No Sources', 'Go Live Anyway');
  await reaches('live');

  await openLogin(studio);
  await press('Skip');
  const since = Date.parse((await readState()).streamingStatusTime);
  await waitFor('the stream to go on', () => Date.now() - since > 3000);
  await press('End Stream');
  await reaches('offline');

  const films = await server.recordings('own7key');
  expect(films).toHaveLength(1);
  expect(await inspectFilm(films[0])).toMatchObject({ rate: 30 });
});
