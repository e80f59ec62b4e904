import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';

/** Arguments of `setpriv` for a command that ends with this process, even when nobody gets to stop it. */
export const endingWithUs = (...command: string[]) => ['--pdeathsig', 'KILL', ...command];

export async function endProcess(child: ChildProcess) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const ended = once(child, 'exit');
  child.kill();
  await ended;
}

/** One that has ended and waits to be collected doesn't count. */
export function isRunning(id: number) {
  try {
    return !/\) [ZX] /.test(readFileSync(`/proc/${id}/stat`, 'utf8'));
  } catch {
    return false;
  }
}
