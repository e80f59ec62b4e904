import { ELayout, ELayoutElement } from 'services/layout/layout-data';
import { layouts } from 'views/editor/layouts';
import { expect, test } from 'vitest';
import { placeElement } from './arrangement';
import { getZones } from './zones';

const { Browser, Display, Mixer } = ELayoutElement;
const before = { Display: { slot: '1' }, Browser: { slot: '2', src: 'a.b' } } as const;

test.each([
  { name: 'a free zone', element: Browser, slot: '3', expected: { Display: '1', Browser: '3' } },
  { name: 'its own zone', element: Browser, slot: '2', expected: { Display: '1', Browser: '2' } },
  { name: "another's zone", element: Display, slot: '2', expected: { Display: '2', Browser: '1' } },
  { name: 'no zone', element: Browser, slot: null, expected: { Display: '1', Browser: null } },
  {
    name: "another's zone, from the list",
    element: Mixer,
    slot: '2',
    expected: { Display: '1', Browser: null, Mixer: '2' },
  },
] as const)('a drop on $name', ({ element, slot, expected }) => {
  const after = placeElement(before, element, slot);
  const slots = Object.entries(after).map(([name, placement]) => [name, placement.slot]);
  expect(Object.fromEntries(slots)).toEqual(expected);
  expect(after.Browser?.src).toBe('a.b');
});

test.each(Object.values(ELayout))('the zones of %s are its slots, and fill the sketch', layout => {
  const zones = getZones(layout);
  expect(zones.map(({ slot }) => slot)).toEqual(layouts[layout].parts.flat(2).sort());
  expect(zones.reduce((area, { width, height }) => area + width * height, 0)).toBe(100 * 100);
});
