import { expect, test } from 'vitest';
import { fitPlace } from './fit-place';
import { plainDisplay } from './plain-display';
import type { Bounds } from './types';

const area = (...[x, y, width, height]: number[]): Bounds => ({ x, y, width, height });
const display = (bounds: Bounds, workArea = bounds) => ({ ...plainDisplay, bounds, workArea });

/** With a panel at its top. */
const laptop = display(area(0, 0, 1366, 768), area(0, 28, 1366, 740));
const large = display(area(1366, 0, 2560, 1440));

test.each([
  {
    name: 'the wish is larger than the screen',
    wanted: { width: 1600, height: 1000 },
    place: area(0, 28, 1366, 740),
  },
  {
    name: 'there is room in the middle',
    wanted: { width: 1000, height: 700 },
    place: area(183, 48, 1000, 700),
  },
  {
    name: 'a dialog stands over the corner of a small main window',
    wanted: area(-100, -50, 900, 750),
    place: area(0, 28, 900, 740),
  },
  {
    name: 'most of it lies on the next display',
    wanted: area(1108, 34, 800, 800),
    place: area(1366, 34, 800, 800),
  },
  {
    name: 'its display is gone',
    wanted: area(5000, 34, 800, 600),
    place: area(283, 98, 800, 600),
  },
  {
    name: 'it was fine already',
    wanted: area(3000, 900, 600, 540),
    place: area(3000, 900, 600, 540),
  },
])('a window lies whole on one screen when $name', ({ wanted, place }) => {
  expect(fitPlace(wanted, [laptop, large], laptop)).toEqual(place);
});
