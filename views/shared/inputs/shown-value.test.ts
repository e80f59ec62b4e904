import { expect, test } from 'vitest';
import { ShownValue } from './shown-value';

/** "a" is typed and reported, "~a" only typed, "<a" comes from the owner. */
function play(steps: string) {
  const shown = new ShownValue('start');
  for (const step of steps.split(' ')) {
    if (step.startsWith('<')) shown.receive(step.slice(1));
    else if (step.startsWith('~')) shown.current = step.slice(1);
    else {
      shown.report(step);
    }
  }
  return shown;
}

test.each([
  ['an old value, drawn again', 'a <start', 'a', true],
  ['edits that come back late', 'a ab abc <a <ab', 'abc', true],
  ['the last edit, back alone', 'a ab <ab', 'ab', false],
  ['typing after the last report', 'a ~ab <a', 'ab', false],
  ['typing and taking it back', 'a ab a <a <ab <a', 'a', false],
  ['a value of the owner’s own', 'a ab <other', 'other', false],
  ['an undo to an earlier edit', 'a ab <ab <a', 'a', false],
])('%s', (_, steps, current, isWaiting) => {
  const shown = play(steps);
  expect([shown.current, shown.isWaiting]).toEqual([current, isWaiting]);
});

test('an edit that was not taken gives way, and is not mistaken for a later value', () => {
  const shown = play('a ab');
  shown.revert();
  expect(shown.current).toBe('start');
  shown.receive('a');
  expect(shown.current).toBe('a');
});
