import { expect, test } from 'vitest';
import { type Dialog, updateDialogs } from './dialog-stack';

const shown = (componentName: string, more = {}) => ({ componentName, isShown: true, ...more });

test('a dialog over another keeps the lower one and gives it back', () => {
  const names = (dialogs: Dialog[]) => dialogs.map(({ options }) => options.componentName);
  const first = updateDialogs([], shown('A'));
  const both = updateDialogs(first, shown('B', { preservePrevWindow: true }));
  expect(names(both)).toEqual(['A', 'B']);
  const back = updateDialogs(both, shown('A', { isPreserved: true }));
  expect(back[0]).toBe(first[0]); // the same view, with its state
  expect(names(updateDialogs(back, shown('C')))).toEqual(['C']);
  expect(updateDialogs(both, { componentName: '', isShown: false })).toEqual([]);
  // As after the page was loaded again: with the lower one on top, and with the upper one.
  for (const known of [[], both.slice(1)]) {
    expect(names(updateDialogs(known, shown('A', { isPreserved: true })))).toEqual(['A']);
  }
});
