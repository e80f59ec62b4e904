import { readdir, readFile, writeFile } from 'node:fs/promises';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { afterEach, expect, test, vi } from 'vitest';
import { type DownloadProgress, downloadChecked, downloadFile, getChecksum } from './download';
import { fitFileName, mostBytesElsewhere } from './fit-file-name';
import { lazyModule } from './lazy-module';
import { Mutex } from './mutex';
import { pmap } from './pmap';
import { replaceFile } from './replace-file';
import { camelize, describeFailure, handleErrors, handleResponse, jfetch } from './requests';
import { suggestName } from './suggest-name';
import { sleep } from './time';

let server: Server | undefined;

async function serve(listener: RequestListener) {
  server = createServer(listener).listen(0, '127.0.0.1');
  await new Promise(resolve => server!.once('listening', resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}

afterEach(() => {
  server?.closeAllConnections();
  server?.close();
  server = undefined;
});

test.each([
  { taken: [], name: 'Cam (3)', expected: 'Cam (3)' },
  { taken: ['Scene', 'Scene (1)'], name: 'Scene', expected: 'Scene (2)' },
  { taken: ['Clip(7)'], name: 'Clip(7)', expected: 'Clip(8)' },
  { taken: ['Cam (1) (4)'], name: 'Cam (1) (4)', expected: 'Cam (1) (5)' },
])('suggests $expected for $name', ({ taken, name, expected }) => {
  expect(suggestName(name, other => (taken as string[]).includes(other))).toBe(expected);
});

test.each([
  { start: 'a'.repeat(131), ending: '.mp4', expected: 'a'.repeat(131) },
  { start: 'a'.repeat(132), ending: '.mp4', expected: 'a'.repeat(131) },
  { start: '長'.repeat(60), ending: undefined, expected: '長'.repeat(45) },
  { start: '👩‍🚀'.repeat(60), ending: '-é', expected: '👩‍🚀'.repeat(12) },
])(
  'of $start$ending an encrypted home gets whole letters and the ending',
  ({ start, ending, expected }) => {
    expect(fitFileName(start, ending)).toBe(expected + (ending ?? ''));
  },
);

test('a file is written whose name is the longest that a disk takes', async () => {
  const file = join(makeFolder(), fitFileName('長'.repeat(90), '.edl', mostBytesElsewhere));
  await replaceFile(file, 'Markers');
  expect(await readFile(file, 'utf8')).toBe('Markers');
});

test('a mutex hands itself on in order, also after a failure', async () => {
  const mutex = new Mutex();
  const steps: string[] = [];
  const run = (name: string, milliseconds: number) =>
    mutex.do(async () => {
      steps.push(`${name} starts`);
      await sleep(milliseconds);
      steps.push(`${name} ends`);
      if (name === 'a') throw new Error('on purpose');
    });
  const failing = expect(run('a', 5)).rejects.toThrow('on purpose');
  await Promise.all([failing, run('b', 1), mutex.synchronize().then(() => steps.push('after b'))]);
  expect(steps).toEqual(['a starts', 'a ends', 'b starts', 'b ends', 'after b']);
});

test('a lazy module is made when it is first read, one for each owner', () => {
  let made = 0;
  class Module {
    number = ++made;
  }
  class Owner {
    @lazyModule(Module) module!: Module;
  }
  const owners = [new Owner(), new Owner()];
  expect(made).toBe(0);
  expect([owners[1].module.number, owners[0].module.number, owners[1].module.number]).toEqual([
    1, 2, 1,
  ]);
});

test('pmap keeps the order of the items, its limit, and stops at a failure', async () => {
  let running = 0;
  let most = 0;
  const progress: number[] = [];
  const results = await pmap(
    [4, 3, 2, 1],
    async item => {
      most = Math.max(most, ++running);
      await sleep(item * 3);
      running--;
      return item * 10;
    },
    { concurrency: 2, onProgress: (_item, _result, finished) => progress.push(finished) },
  );
  expect([results, most, progress]).toEqual([[40, 30, 20, 10], 2, [1, 2, 3, 4]]);

  const started: number[] = [];
  const failing = pmap(
    [1, 2, 3, 4],
    async item => {
      started.push(item);
      await sleep(item === 1 ? 20 : 1);
      if (item === 2) throw new Error('second');
    },
    { concurrency: 2 },
  );
  await expect(failing).rejects.toThrow('second');
  await sleep(30);
  expect(started).toEqual([1, 2]);
});

test('a refused request rejects with what the server said', async () => {
  const url = await serve((_request, response) => {
    response.writeHead(404, 'Not Here', { 'content-type': 'application/json' });
    response.end('{"some_reason": [{"a-b": 1, "2": 0}]}');
  });
  const result = { some_reason: [{ 'a-b': 1, 2: 0 }] };
  const failure = await jfetch(url).catch(error => error);
  expect(failure).toEqual({ status: 404, statusText: 'Not Here', url, result });
  expect(describeFailure(failure)).toBe(`404 Not Here from ${url}`);
  await expect(fetch(url).then(handleResponse)).rejects.toEqual(result);
  await expect(fetch(url).then(handleErrors)).rejects.toEqual(result);
  expect(await camelize(await fetch(url))).toEqual({ someReason: [{ aB: 1, 2: 0 }] });

  server!.close();
  const closed = await serve(() => {});
  await new Promise(resolve => server!.close(resolve));
  const unreachable = await jfetch(closed).catch(error => error);
  expect(describeFailure(unreachable)).toBe('fetch failed (ECONNREFUSED)');
});

test('an answer that is no JSON stays a text, unless it is known better', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const url = await serve((_request, response) => response.end('[1]'));
  expect(await jfetch(url)).toBe('[1]');
  expect(await jfetch(url, {}, { forceJson: true })).toEqual([1]);
});

test('a download that breaks off leaves the earlier file', async () => {
  const folder = makeFolder();
  const file = join(folder, 'list.json');
  await writeFile(file, 'old');
  let breaks = true;
  const url = await serve((_request, response) => {
    response.writeHead(200, { 'content-length': 8 });
    if (breaks) response.write('new', () => response.destroy());
    else response.end('new text');
  });
  await expect(downloadFile(url, file)).rejects.toThrow();
  expect(await readFile(file, 'utf8')).toBe('old');

  breaks = false;
  const progress: DownloadProgress[] = [];
  await downloadFile(url, file, report => progress.push(report));
  expect(await readFile(file, 'utf8')).toBe('new text');
  expect(progress.at(-1)).toEqual({ totalBytes: 8, downloadedBytes: 8, percent: 1 });
  expect(await readdir(folder)).toEqual(['list.json']);
  expect(await getChecksum(file)).toBe('f39092e2b663fef60bc0097fe914066e');
});

test.each([
  { fault: 'a wrong digest', digest: 'ab', error: 'Checksum verification failed' },
  { fault: 'no digest', digest: undefined, error: 'Checksum verification failed' },
  { fault: 'a silent server', stalls: true, silenceLimit: 200, error: 'silent' },
  { fault: 'a cancel', stalls: true, cancels: true, error: 'aborted' },
])('a checked download with $fault leaves only the earlier file', async fault => {
  const folder = makeFolder();
  const file = join(folder, 'program');
  await writeFile(file, 'old');
  const url = await serve((_request, response) => {
    response.writeHead(200, { 'content-length': 8 });
    response.write(fault.stalls ? 'new' : 'new text');
  });
  const cancel = new AbortController();
  const download = downloadChecked(url, file, fault.digest as string, {
    silenceLimit: fault.silenceLimit,
    signal: cancel.signal,
    onProgress: () => fault.cancels && cancel.abort(),
  });
  await expect(download).rejects.toThrow(fault.error);
  expect(await readdir(folder)).toEqual(['program']);
  expect(await readFile(file, 'utf8')).toBe('old');
});
