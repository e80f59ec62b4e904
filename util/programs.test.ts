import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { makeFolder } from 'test/helpers/folder';
import { isRunning } from 'test/helpers/processes';
import { transformWithOxc } from 'vite';
import { expect, test, vi } from 'vitest';
import { startProgram, stopProgram } from './programs';

function writeProgram(text: string) {
  const path = join(makeFolder(), 'program.exe');
  writeFileSync(path, text, { mode: 0o755 });
  return path;
}

/** It has a child, prints both ids, and ignores the request to end. */
const stubborn = (last: string) =>
  writeProgram(`#!/bin/sh\ntrap '' TERM\nsleep 100 &\necho $$ $!\n${last}\n`);

const idsFrom = async (output: Readable | null) =>
  String(await once(output!, 'data'))
    .split(' ')
    .map(Number);

test('a program that ignores the signal is killed with its child, and is then forgotten', async () => {
  const program = startProgram(stubborn('wait'), [], { stdio: 'pipe' });
  const ids = await idsFrom(program.stdout);
  expect(ids.filter(isRunning)).toHaveLength(2);
  await stopProgram(program);
  await expect.poll(() => ids.filter(isRunning)).toEqual([]);

  const kill = vi.spyOn(process, 'kill');
  await stopProgram(program);
  expect(kill).not.toHaveBeenCalled();
});

test('a program that ends by itself leaves no child', async () => {
  const ids = await idsFrom(startProgram(stubborn('exit'), [], { stdio: 'pipe' }).stdout);
  await expect.poll(() => ids.filter(isRunning)).toEqual([]);
});

test('a program ends with the process that started it, also when that is killed', async () => {
  const { code } = await transformWithOxc(
    `${readFileSync(join(import.meta.dirname, 'programs.ts'))}
    startProgram(process.argv[1], [], { stdio: 'pipe' }).stdout.pipe(process.stdout);`,
    'owner.ts',
  );
  const owner = spawn(process.execPath, ['--input-type=module', '-e', code, stubborn('wait')]);
  const ids = await idsFrom(owner.stdout);
  expect(ids.filter(isRunning)).toHaveLength(2);
  owner.kill('SIGKILL');
  await expect.poll(() => ids.filter(isRunning)).toEqual([]);
});

test('a file for another system is not handed to the shell', () => {
  const mark = join(makeFolder(), 'mark');
  expect(() => startProgram(writeProgram(`MZ\ntouch ${mark}\n`), [])).toThrow('no program');
  expect(existsSync(mark)).toBe(false);
});
