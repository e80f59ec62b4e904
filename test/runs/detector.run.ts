import { pathWithoutIdling } from 'services/highlighter/clips.fixture';
import { ApiClient } from 'test/helpers/api-client';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { findFreePort } from 'test/helpers/free-port';
import { isRunning } from 'test/helpers/processes';
import { RunningStudio, waitFor, withoutDisplay } from 'test/helpers/studio';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { expect, onTestFinished, test } from 'vitest';

const stubbornDetector = `
  import { spawn } from 'node:child_process';
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {});
  console.error('running as ' + [process.pid, spawn('sleep', ['600']).pid]);`;

test('other programs cannot hand the highlighter a path, and no detector outlasts the studio', async () => {
  const online = await startOnlineServices();
  await online.detector.publish({ script: stubbornDetector });
  const apiPort = await findFreePort();
  const PATH = pathWithoutIdling(makeFolder());
  const environment = { ...withoutDisplay(), ...online.environment, PATH };
  const studio = new RunningStudio({ environment, apiPort });
  onTestFinished(async () => {
    await studio.closeAndRemoveData();
    await online.stop();
  });
  await waitFor('the start', () => studio.log.includes('Metric sceneCollectionLoadingTime'));

  const client = await ApiClient.connect(apiPort);
  for (const method of ['addClips', 'ADD_CLIP', 'setExportFile']) {
    await expect(client.call('HighlighterService', method, '/a')).rejects.toThrow('not available');
  }

  await waitFor('the services', () =>
    studio.evaluate('main', 'Boolean(globalThis.sm?.internalApiClient)').catch(() => false),
  );
  await studio.evaluate(
    'main',
    `sm.getResource('HighlighterService').actions.detectAndClipAiHighlights('/a.mp4', { id: 'a' })`,
  );
  const found = await waitFor('the detector', () => /running as (\d+),(\d+)/.exec(studio.log));
  const ids = found.slice(1).map(Number);
  expect(ids.filter(isRunning)).toHaveLength(2);
  await studio.close();
  await eventually(() => expect(ids.filter(isRunning)).toEqual([]));
});
