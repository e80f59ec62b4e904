import { expect, test } from 'vitest';
import { followPeaks, layOutMeter } from './meter-picture';

const look = { width: 600, background: { r: 0, g: 0, b: 0 }, isDark: true };
const [green, yellow, red] = ['rgb(49,195,162)', 'rgb(255,205,71)', 'rgb(252,62,63)'];

test.each([
  { peak: -65_535, lit: [] },
  {
    peak: -30,
    lit: [
      [green, 0, 300],
      [green, 300, 4],
    ],
  },
  {
    peak: -10,
    lit: [
      [green, 0, 400],
      [yellow, 400, 100],
      [yellow, 500, 4],
    ],
  },
  {
    peak: 3,
    lit: [
      [green, 0, 400],
      [yellow, 400, 110],
      [red, 510, 90],
      [red, 630, 4],
    ],
  },
])('the bar and the mark at $peak dB', ({ peak, lit }) => {
  const [background, ...patches] = layOutMeter(followPeaks([], [-70, peak], 0), look);
  expect(background).toEqual(['rgb(0,0,0)', 0, 0, 600, 8]);
  const second = patches
    .filter(([, , y]) => y === 5)
    .map(([color, x, , width]) => [color, x, width]);
  expect(second).toEqual([
    ['rgb(10,39,32)', 0, 400],
    ['rgb(51,41,14)', 400, 110],
    ['rgb(50,12,13)', 510, 90],
    ...lit,
  ]);
});

test('on a light background the unlit part is lighter than the lit one', () => {
  const background = { r: 227, g: 232, b: 235 };
  const [, ...unlit] = layOutMeter(followPeaks([], [-70], 0), {
    ...look,
    background,
    isDark: false,
  });
  expect(unlit.map(([color]) => color)).toEqual([
    'rgb(174,221,213)',
    'rgb(235,224,186)',
    'rgb(234,181,183)',
  ]);
});

test('a peak stays marked for two and a half seconds, unless a higher one comes', () => {
  let levels = followPeaks([], [-20], 0);
  const holdAfter = (peak: number, now: number) => {
    levels = followPeaks(levels, [peak], now);
    return levels[0].hold;
  };
  expect([holdAfter(-10, 1000), holdAfter(-40, 3499), holdAfter(-50, 3500)]).toEqual([
    -10, -10, -50,
  ]);
});
