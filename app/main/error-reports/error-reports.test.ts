import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { LogFilter } from 'util/log-filter';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ErrorReports } from '.';

async function start({ hasAddresses = true } = {}) {
  const online = await startOnlineServices();
  const { environment, errorReports: received } = online;
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await online.stop();
  });
  vi.stubEnv('BUILD_MODE', 'production');
  vi.stubEnv(
    'TARVO_HOSTS',
    (hasAddresses ? received.leadHere(environment) : environment).TARVO_HOSTS,
  );
  const userData = makeFolder();
  const dumpFolder = join(userData, 'browser/Crash Reports/pending');
  mkdirSync(dumpFolder, { recursive: true });
  const log = { filter: new LogFilter(), write: vi.fn() };
  return {
    online,
    received,
    log,
    listDumps: () => readdirSync(dumpFolder).sort(),
    startRun(version: string) {
      vi.stubEnv('TARVO_VERSION', version);
      return new ErrorReports({ app: userData, userData }, log);
    },
    crash(second: number) {
      const path = join(dumpFolder, `${second}.dmp`);
      writeFileSync(path, 'MDMP');
      utimesSync(path, second, second);
    },
  };
}

test('a dump is posted with the version and user of its run, and stays while it is refused', async () => {
  const { online, received, log, startRun, crash, listDumps } = await start();
  const first = startRun('1.0.0');
  first.setContext({ username: 'ann', platform: 'twitch' });
  await first.uploadDumps();
  await first.flush();
  crash(1);
  await startRun('1.1.0').uploadDumps();
  expect(received.dumps).toMatchObject([
    { 'sentry[release]': '1.0.0', 'sentry[user][username]': 'ann', platform: 'twitch' },
  ]);

  crash(2);
  online.fail('POST /api/1/minidump/', 503);
  const third = startRun('1.1.0');
  await third.uploadDumps();
  await third.flush();
  expect(listDumps()).toEqual(['2.dmp']);
  expect(log.write).toHaveBeenCalledOnce();
});

test('an error of the main process is sent before the end, with who is logged in', async () => {
  const { received, startRun } = await start();
  const reports = startRun('1.0.0');
  reports.setContext({ username: 'ann', platform: 'twitch' });
  reports.reportOwn(new RangeError('Failed at https://example.org/a?token=abcdef'));
  await reports.flush();
  await eventually(() =>
    expect(received.events).toMatchObject([
      {
        release: '1.0.0',
        user: { username: 'ann' },
        extra: { platform: 'twitch' },
        exception: { values: [{ type: 'RangeError' }] },
      },
    ]),
  );
  expect(JSON.stringify(received.events)).not.toContain('abcdef');
});

test('without addresses nothing is sent, and only the newest dumps are kept', async () => {
  const { online, log, startRun, crash, listDumps } = await start({ hasAddresses: false });
  for (let second = 1; second <= 7; second++) crash(second);
  const reports = startRun('1.0.0');
  reports.reportOwn(new Error('Unheard'));
  await reports.uploadDumps();
  await reports.flush();
  expect(listDumps()).toEqual(['3.dmp', '4.dmp', '5.dmp', '6.dmp', '7.dmp']);
  expect(online.requests).toEqual([]);
  expect(log.write).not.toHaveBeenCalled();
});
