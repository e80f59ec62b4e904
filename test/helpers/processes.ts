import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';

/** Arguments of `setpriv` for a command that ends with this process, even when nobody gets to stop it. */
export const endingWithUs = (...command: string[]) => ['--pdeathsig', 'KILL', ...command];

export async function endProcess(child: ChildProcess) {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const ended = once(child, 'exit');
  child.kill();
  await ended;
}
