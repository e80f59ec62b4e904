import { makeFolder } from 'test/helpers/folder';
import { createStartRecord } from 'test/helpers/start-record';
import { afterEach, expect, test, vi } from 'vitest';
import { type ErrorReport, logFeatureError, startErrorReports } from './error-reports';
import { attachShell } from './ipc';

const { error } = console;
afterEach(() => {
  vi.restoreAllMocks();
  console.error = error;
});

function startWindow(env: Record<string, string>, drawn: number) {
  const reports: ErrorReport[] = [];
  const send = (_: string, report: unknown) => reports.push(report as ErrorReport);
  attachShell({ send } as never, createStartRecord('main', makeFolder(), { env }));
  vi.spyOn(Math, 'random').mockReturnValue(drawn);
  console.error = () => {};
  startErrorReports();
  return reports;
}

const release = { BUILD_MODE: 'production' };
const all = ['clip', 'plain'];

test.each([
  [release, 0.09, all],
  [release, 0.1, ['clip']],
  [{ ...release, TARVO_PREVIEW: 'true' }, 0.99, all],
  [{ BUILD_MODE: 'development' }, 0, []],
  [{ BUILD_MODE: 'development', TARVO_REPORT_TO_SENTRY: '1' }, 0.99, all],
])('with %o a window that drew %d reports %o', (env, drawn, expected) => {
  const reports = startWindow(env, drawn);
  logFeatureError('highlighter', 'clip');
  console.error('plain');
  expect(reports.map(({ subject }) => subject)).toEqual(expected);
});

test('values that are no error are reported too, also those that refer to themselves', () => {
  const reports = startWindow(release, 0);
  const circle: unknown[] = [];
  circle.push(circle);
  console.error({ status: 500 });
  console.error('Round', circle);
  expect(reports).toMatchObject([
    {
      subject: 'console.error was called with other type than string or Error',
      extra: { 'console-args': expect.stringContaining('"status": 500') },
    },
    { subject: 'Round' },
  ]);
});
