import { expect, test } from 'vitest';
import { withinBounds } from './fields';
import { getPreview } from './preview';

test.each([
  ['top_cheerer', { format: '{NAME} gave {amount}' }, ['Pebblewick gave 499 Bits']],
  ['goal', { format: '{currentAmount}\\n{amount} {list}' }, ['$12', '$4.99 {list}']],
  [
    'tips',
    { format: '{count}: {list}', item_format: '{amount}{title}', item_separator: '\\n' },
    ['123: $4.98{title}', '$5{title}', '$1.43{title}', '$13.37{title}'],
  ],
  ['train', { duration: 5 }, []],
])('the preview of %s', (statname, settings, lines) => {
  expect(getPreview(statname, settings)).toEqual(lines);
});

test('limits and durations become whole numbers within their bounds', () => {
  const bound = (key: string, values: unknown[]) =>
    values.map(value => withinBounds({ [key]: value })[key]);
  expect(bound('limit', ['250', '-3', 'many', '', undefined])).toEqual([100, 0, 0, '', undefined]);
  expect(bound('duration', [0, 'long', 45.9, null])).toEqual([1, 1, 45, null]);
});
