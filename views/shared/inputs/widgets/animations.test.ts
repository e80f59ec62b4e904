import { expect, test } from 'vitest';
import { listAnimations } from './animations';

const [dictionary] = Object.values(
  import.meta.glob<object>('/app/i18n/en-US/widgets.json', { eager: true, import: 'default' }),
);

test('each filter offers its own animations, under labels that can be translated', () => {
  expect(listAnimations('in')).toMatchObject({ fadeInDownBig: 'Fade In Down Big' });
  expect(listAnimations('in')).not.toHaveProperty('fadeOut');
  expect(listAnimations('out')).toMatchObject({ fadeOut: 'Fade Out', flipOutX: 'Flip Out X' });
  expect(listAnimations('text')).toMatchObject({ tada: 'Tada', rubberBand: 'Rubber Band' });
  const all = Object.values(listAnimations());
  expect(all.filter(label => !(label in dictionary))).toEqual([]);
});
