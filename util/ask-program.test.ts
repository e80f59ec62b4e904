import { expect, test } from 'vitest';
import { askProgram, LateAnswer } from './ask-program';

const shell = (script: string, patienceMs = 20_000) =>
  askProgram('sh', ['-c', script], { patienceMs, input: 'question' });

test('gives what a program prints, or why it failed', async () => {
  expect(String(await shell('cat'))).toBe('question');
  await expect(shell('echo unknown >&2; exit 3')).rejects.toMatchObject({ stderr: 'unknown\n' });
  await expect(askProgram('no-such-program', [], { patienceMs: 20_000 })).rejects.toThrow(
    'no-such-program',
  );
});

test.each([
  {
    how: 'takes a polite end for success',
    script: `trap 'exit 0' TERM; while :; do sleep 0.1; done`,
  },
  { how: 'leaves somebody behind who holds its output', script: 'sleep 3 & wait' },
])('one that $how is late all the same', async ({ script }) => {
  await expect(shell(script, 300)).rejects.toBeInstanceOf(LateAnswer);
});

test('an answer that came while this process stood still counts', async () => {
  const answer = shell('echo here', 1000);
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 3000);
  expect(String(await answer)).toBe('here\n');
});
