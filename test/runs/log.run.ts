import { RunningStudio, waitFor, withoutDisplay } from 'test/helpers/studio';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { afterEach, expect, test } from 'vitest';

let studio: RunningStudio;

afterEach(() => studio.closeAndRemoveData());

const isReady = () => studio.log.includes('Metric sceneCollectionLoadingTime');
const usual = [
  // Every start without an account says so.
  'User must be logged in to make a socket connection',
  // The end waits for them no longer than a second, in which a busy machine may not get to it.
  'The last statistics could not be sent in time',
];
const linesOf = (level: string) =>
  studio.log
    .split('\n')
    .filter(line => line.includes(`[${level}]`) && !usual.some(text => line.includes(text)));

test('a quiet run leaves the banner and no complaint in the log', async () => {
  const online = await startOnlineServices();
  studio = new RunningStudio({ environment: { ...withoutDisplay(), ...online.environment } });
  await waitFor('the start', isReady);
  await studio.close();
  await online.stop();
  expect(studio.log).toContain('Quillmarch Rirevur');
  expect([...linesOf('warn'), ...linesOf('error')]).toEqual([]);
  const calls = online.requests.map(({ call }) => call);
  expect(calls).toContain('GET /configs/game_capture_list.json');
  expect(calls).toContain('POST /tarvo/data/ping');
});

test('no network and no failing service ends the studio', async () => {
  studio = new RunningStudio();
  await waitFor('the start', isReady);
  await waitFor('the services', () =>
    studio.evaluate('main', 'Boolean(globalThis.sm?.internalApiClient)').catch(() => false),
  );
  expect(linesOf('error')).toEqual([]);
  expect(linesOf('warn').length).toBeGreaterThan(0);
  expect(linesOf('warn').every(line => line.includes('ECONNREFUSED'))).toBe(true);

  const windows = `sm.getResource('WindowsService')`;
  await expect(studio.evaluate('main', `${windows}.showWindow(null)`)).rejects.toThrow(
    'check the errors in the worker window',
  );
  await waitFor('the error in the log', () => linesOf('error').length > 0);
  expect(await studio.evaluate('main', `${windows}.getChildWindowOptions().isShown`)).toBe(false);
});
