import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { eventually } from 'test/helpers/eventually';
import { isRunning } from 'test/helpers/processes';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ProcessTree } from './process-tree';

vi.mock('node:child_process', { spy: true });

test('when this process is gone, the guard kills the program and what it has started', async () => {
  const program = spawn('sh', ['-c', 'sleep 600 & echo $!; wait']);
  const child = Number(await once(program.stdout, 'data'));
  new ProcessTree(program);
  onTestFinished(() => ProcessTree.killAll());
  const { stdin } = vi.mocked(spawn).mock.results[1].value;
  await eventually(() => expect(stdin.bytesWritten).toBeGreaterThan(0));
  // What the system does for a process that was killed. The tree itself must not step in.
  program.removeAllListeners('exit');
  stdin.end();
  await eventually(() => expect([program.pid!, child].filter(isRunning)).toEqual([]));
});
