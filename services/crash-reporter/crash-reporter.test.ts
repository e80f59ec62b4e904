/*
 * Checks how the crash reporter reads the file of the last run and what it writes during its own.
 * `startRun` puts a text in place, starts a worker on that folder and takes it through
 * `beginStartup`. It hands back the reported crashes and a reader for the file.
 */
import { readFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startWorker } from 'services/core/worker.fixture';
import type { CrashReporterService } from 'services/crash-reporter';
import { EStreamingState, type StreamingService } from 'services/streaming';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { expect, test, vi } from 'vitest';

/** Starts a run after one that left this text. */
async function startRun(lastText: string | null) {
  const folder = makeFolder();
  const file = join(folder, 'appState');
  // With null no file exists, which differs from an empty one: the first counts as a first run,
  // the second as a crash.
  if (lastText !== null) await writeFile(file, lastText);
  const worker = await startWorker(
    () => [
      import('services/crash-reporter'),
      import('services/signals-manager'),
      import('services/streaming'),
      import('services/usage-statistics'),
      import('services/user'),
    ],
    { env: { TARVO_VERSION: '2.0.0' }, paths: { userData: folder } },
  );
  const statistics = worker.getService<UsageStatisticsService>('UsageStatisticsService');
  // The spies must be in place before `beginStartup`, which reports at once.
  vi.spyOn(statistics, 'recordAnalyticsEvent').mockReturnValue();
  const recordEvent = vi.spyOn(statistics, 'recordEvent').mockResolvedValue();
  const reporter = worker.getService<CrashReporterService>('CrashReporterService');
  reporter.beginStartup();
  // Read without waiting: the starting mark must be on disk as soon as `beginStartup` returns.
  expect(readFileSync(file, 'utf8')).toContain('"code":"starting"');
  return {
    reporter,
    streaming: worker.getService<StreamingService>('StreamingService'),
    crashes: recordEvent.mock.calls.map(([, metadata]) => metadata?.crashType),
    written: async () => JSON.parse(await readFile(file, 'utf8')),
  };
}

/**
 * The version defaults to the running one, which the reporter fills in when the text names none,
 * as with the empty text.
 */
const crash = (code: string, version = '2.0.0') => [{ code, version, detected: '' }];

test.each([
  { name: 'the first run', text: null, crashes: [] },
  { name: 'a clean exit', text: '{"code":"clean_exit","version":"1.0.0"}', crashes: [] },
  { name: 'a clean exit of an old version', text: 'clean_exit', crashes: [] },
  {
    name: 'a run that died while live',
    text: '{"code":"streaming","version":"1.0.0","detected":""}',
    crashes: crash('streaming', '1.0.0'),
  },
  { name: 'a run that died while it wrote', text: '', crashes: crash('') },
])('knows $name', async ({ text, crashes }) => {
  expect((await startRun(text)).crashes).toEqual(crashes);
});

test('the file follows the run and keeps what others wrote into it', async () => {
  const { reporter, streaming, written } = await startRun('{"code":"idle","by":"somebody"}');
  reporter.endStartup();
  streaming.streamingStatusChange.next(EStreamingState.Reconnecting);
  reporter.beginShutdown();
  // Comes after `beginShutdown`, so it must not turn `closing` back into `idle`.
  streaming.streamingStatusChange.next(EStreamingState.Offline);
  // These writes go through a queue, so the file catches up a little later.
  await eventually(async () => expect((await written()).code).toBe('closing'));
  await reporter.endShutdown();
  expect(await written()).toEqual({
    code: 'clean_exit',
    by: 'somebody',
    version: '2.0.0',
    detected: '',
  });
});
