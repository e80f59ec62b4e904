import { expect, test } from 'vitest';
import { moveSection, removeCategory, type Wheel } from './wheel-lists';

const wheel: Wheel = {
  categories: ['song', 'dance', 'joke'].map(key => ({ key, prize: key, color: '#ffffff' })),
  sections: [2, 1, 0, 1].map((category, position) => ({
    key: `s${position}`,
    category,
    weight: 1,
  })),
};

test('a category takes its sections with it, and the others keep their prizes', () => {
  const { categories, sections } = removeCategory(wheel, 'dance');
  expect(sections.map(({ category }) => categories[category].prize)).toEqual(['joke', 'song']);
});

test.each([
  ['s1', -1, 's1 s0 s2 s3'],
  ['s1', 1, 's0 s2 s1 s3'],
  ['s0', -1, 's0 s1 s2 s3'],
  ['s3', 1, 's0 s1 s2 s3'],
] as const)('moving %s by %i gives %s', (key, step, order) => {
  const { sections } = moveSection(wheel, key, step);
  expect(sections.map(section => section.key).join(' ')).toBe(order);
});
