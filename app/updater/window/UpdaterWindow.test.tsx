/*
 * Feeds series of pushes through `applyPush` and compares the plain text of the resulting window,
 * so state and markup are tested together without a browser.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { applyPush, startState, type UpdateState } from './state';
import { UpdateProgress } from './UpdaterWindow';

const link = 'please download a fresh installer.';
const waiting = `This may take a few minutes. If you are having issues updating, ${link}`;
const failed = 'There was an error updating. Please download a fresh installer.';

// The empty push after an error shows that the error stays.
test.each<[UpdateState[], string]>([
  [[], 'Checking for updates'],
  [[{ version: '2.0.0', percent: 0 }], 'Downloading version 2.0.0'],
  [[{ version: '2.0.0' }, { percent: 42.9 }], 'Downloading version 2.0.0 42% complete'],
  [[{ version: '2.0.0', percent: 100, installing: true }], `Installing version 2.0.0 ${waiting}`],
  [[{ percent: 5 }, { error: true }, {}], `Something went wrong ${failed}`],
  [[{ installing: true }, { error: true }], `Something went wrong ${waiting} ${failed}`],
])('after %j the window says "%s"', (pushes, text) => {
  const markup = renderToStaticMarkup(<UpdateProgress {...pushes.reduce(applyPush, startState)} />);
  // Each run of tags, with a space before any of them, becomes one space, which leaves the bare
  // text.
  expect(markup.replace(/( ?<[^>]+>)+/g, ' ').trim()).toBe(text);
});
