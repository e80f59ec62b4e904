import { readdirSync, readFileSync } from 'node:fs';
import { isRunning, RunningStudio, waitFor } from 'test/helpers/studio';
import { afterEach, expect, test } from 'vitest';

let studio: RunningStudio;

/** The main process of the run that uses the studio's folder; after a restart nobody knows it as a child. */
function findProcess() {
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

afterEach(async () => {
  const successor = findProcess();
  if (successor) {
    process.kill(successor.pid);
    await waitFor('the end', () => !isRunning(successor));
  }
  await studio.closeAndRemoveData();
});

const readLocale = () =>
  studio.evaluate('main', `sm.getService('I18nService').instance.state.locale`).catch(() => null);

test('another language is spoken after a restart, also when the terminal is gone', async () => {
  studio = new RunningStudio();
  await waitFor('the first run', async () => (await readLocale()) === 'en-US');
  studio.process.stdout!.destroy();
  studio.process.stderr!.destroy();
  await studio.evaluate('main', `sm.getService('I18nService').instance.actions.setLocale('de-DE')`);
  expect(await studio.ended).toBe(0);
  await waitFor('the second run', async () => (await readLocale()) === 'de-DE');
});
