import { readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { humanFileSize } from 'util/file-size';
import { afterEach, expect, test, vi } from 'vitest';
import { releaseChannelOf } from './build-info';
import { findFolders } from './folders';
import { describeFullDisk } from './full-disk';
import { Log } from './log';

afterEach(() => vi.restoreAllMocks());

test('the log is cut at its start only, and gives each line of a text its own', async () => {
  vi.spyOn(process.stdout, 'write').mockReturnValue(true);
  const file = join(makeFolder(), 'app.log');
  const limit = 131_072;
  writeFileSync(file, `x${'y'.repeat(limit - 1)}`);
  new Log(file);
  expect(readFileSync(file, 'utf8')).toHaveLength(limit);

  writeFileSync(file, `x${'y'.repeat(limit)}`);
  const log = new Log(file);
  log.write('warn', 'child', 'one\ntwo');
  log.info('three', { four: 4 });
  await log.flush();
  const [marker, ...lines] = readFileSync(file, 'utf8').split('\n');
  expect(marker).toBe('[LOG TRUNCATED]');
  expect(lines.map(line => line.replace(/^y+/, '').replace(/\[[^[]*Z\]/, '[time]'))).toEqual([
    '[time] [warn] [child] - one',
    '[time] [warn] [child] - two',
    '[time] [info] [main-process] - three { four: 4 }',
    '',
  ]);
  expect(lines[0].match(/^y+/)?.[0]).toHaveLength(limit);

  // More than can be read at once.
  truncateSync(file, 3 * 2 ** 30);
  new Log(file);
  expect(readFileSync(file)).toHaveLength(limit + marker.length + 1);
});

test('a start that fails for want of room says whose disk is full', () => {
  const folders = findFolders({ TARVO_CACHE_DIR: makeFolder() });
  expect(describeFullDisk(folders)).toBeNull();
  // It never has any.
  expect(describeFullDisk({ ...folders, temp: '/proc' })).toContain('/proc');
});

test('names sizes and release channels', () => {
  expect([1023, 1024, 17_179_869_184].map(size => humanFileSize(size, false))).toEqual([
    '1023 B',
    '1.0 KiB',
    '16.0 GiB',
  ]);
  expect(humanFileSize(1_500_000, true)).toBe('1.5 MB');
  expect(['1.2.3', '1.18.0-preview.3', '1.18.0-beta'].map(releaseChannelOf)).toEqual([
    'latest',
    'preview',
    'beta',
  ]);
});
