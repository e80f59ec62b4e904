import { spawn } from 'node:child_process';
import { settlesWithin } from 'util/time';

/** A script that was stopped in its terminal gives no answer. */
const answerWithin = 2000;

/**
 * Runs the next studio, just before this one ends. The script that has started this one does it if it can, so that
 * the terminal's Ctrl+C reaches the next one too.
 */
export async function startAgain(args: string[]) {
  if (process.connected) {
    const answer = new Promise(resolve => process.once('message', resolve));
    process.send?.(args, () => {});
    if (await settlesWithin(answerWithin, answer)) return;
  }
  const command = [...process.execArgv, process.argv[1], ...args];
  spawn(process.execPath, command, { stdio: 'inherit', detached: true }).unref();
}
