import { RunningStudio, waitFor } from 'test/helpers/studio';
import { endSuccessor } from 'test/helpers/successor';
import { afterEach, expect, test } from 'vitest';

let studio: RunningStudio;

afterEach(async () => {
  await endSuccessor(studio);
  await studio.closeAndRemoveData();
});

/** A release has the second name. */
const service = `(globalThis.sm ?? servicesManager).getService('I18nService').instance`;
const readLocale = () => studio.evaluate('main', `${service}.state.locale`).catch(() => null);
const chooseGerman = () => studio.evaluate('main', `${service}.actions.setLocale('de-DE')`);

test('another language is spoken after a restart, also when the terminal is gone', async () => {
  studio = new RunningStudio();
  await waitFor('the first run', async () => (await readLocale()) === 'en-US');
  studio.process.stdout!.destroy();
  studio.process.stderr!.destroy();
  await chooseGerman();
  expect(await studio.ended).toBe(0);
  await waitFor('the second run', async () => (await readLocale()) === 'de-DE');
});

test('after a restart the terminal still ends the studio', async () => {
  studio = new RunningStudio({ isRelease: true });
  await waitFor('the first run', async () => (await readLocale()) === 'en-US');
  const findRun = () => studio.processes.find(({ command }) => command.includes('main/main.js'));
  const first = findRun();
  await chooseGerman();
  await waitFor('the second run', () => {
    const isOpen = studio.processes.some(({ command }) => command.includes('--type=renderer'));
    return isOpen && findRun()?.pid !== first?.pid;
  });
  studio.process.kill('SIGINT');
  expect(await studio.ended).toBe(0);
});
