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
const choose = (locale: string) =>
  studio.evaluate('main', `${service}.actions.setLocale('${locale}')`);

/** What goes on in the second line where the last letter has no room in the first. */
const readSecondLine = (word: string) =>
  studio.evaluate(
    'main',
    `(() => {
      const place = document.body.appendChild(document.createElement('p'));
      place.textContent = '${word}';
      place.style.width = '${word.length - 0.5}em';
      const range = new Range();
      const readTop = at => {
        range.setStart(place.firstChild, at);
        range.setEnd(place.firstChild, at + 1);
        return range.getBoundingClientRect().top;
      };
      const second = [...'${word}'].filter((_, at) => readTop(at) > readTop(0)).join('');
      place.remove();
      return second;
    })()`,
  );

test('Japanese is spoken after a restart, also when the terminal is gone, and wraps as it should', async () => {
  studio = new RunningStudio();
  await waitFor('the first run', async () => (await readLocale()) === 'en-US');
  studio.process.stdout!.destroy();
  studio.process.stderr!.destroy();
  await choose('ja-JP');
  expect(await studio.ended).toBe(0);
  const isJapanese = `document.documentElement.lang === 'ja-JP'`;
  await waitFor('the second run', () => studio.evaluate('main', isJapanese).catch(() => false));
  expect(await readSecondLine('フォロー')).toBe('ロー');
});

test('after a restart the terminal still ends the studio', async () => {
  studio = new RunningStudio({ isRelease: true });
  await waitFor('the first run', async () => (await readLocale()) === 'en-US');
  const findRun = () => studio.processes.find(({ command }) => command.includes('main/main.js'));
  const first = findRun();
  await choose('de-DE');
  await waitFor('the second run', () => {
    const isOpen = studio.processes.some(({ command }) => command.includes('--type=renderer'));
    return isOpen && findRun()?.pid !== first?.pid;
  });
  studio.process.kill('SIGINT');
  expect(await studio.ended).toBe(0);
});
