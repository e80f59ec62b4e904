import { RunningStudio, waitFor } from 'test/helpers/studio';
import { endSuccessor } from 'test/helpers/successor';
import { afterEach, expect, test } from 'vitest';

let studio: RunningStudio;

afterEach(async () => {
  await endSuccessor(studio);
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
