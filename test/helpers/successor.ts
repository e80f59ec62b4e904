import { readdirSync, readFileSync } from 'node:fs';
import { isRunning, type RunningStudio, waitFor } from './studio';

/** The main process of the run that uses the studio's folder; after a restart nobody knows it as a child. */
function findProcess(studio: RunningStudio) {
  const pid = readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .find(name => {
      try {
        const environment = readFileSync(`/proc/${name}/environ`, 'utf8').split('\0');
        const command = readFileSync(`/proc/${name}/cmdline`, 'utf8');
        return (
          command.includes('/main/main.js') &&
          environment.includes(`TARVO_CACHE_DIR=${studio.folder}`)
        );
      } catch {
        return false; // it has just ended
      }
    });
  return pid ? { pid: Number(pid) } : null;
}

/** Ends the run that has followed a restart, if any. */
export async function endSuccessor(studio: RunningStudio) {
  const successor = findProcess(studio);
  if (successor) {
    process.kill(successor.pid);
    await waitFor('the end', () => !isRunning(successor));
  }
}
