import { expect, test } from 'vitest';
import { Utils } from '.';

test('packs colours as the engine keeps them', () => {
  const red = Utils.rgbaToInt(255, 0, 0, 255);
  expect(red).toBe(-16_776_961);
  expect(Utils.intToRgba(red)).toEqual({ r: 255, g: 0, b: 0, a: 255 });
});

test('turns numbers into bits and back', () => {
  expect(Utils.numberToBinnaryArray(5, 4)).toEqual([0, 1, 0, 1]);
  expect(Utils.numberToBinnaryArray(21, 4)).toEqual([0, 1, 0, 1]);
  expect(Utils.binnaryArrayToNumber([0, 1, 0, 1])).toBe(5);
});

test.each([
  [0, '0.1 kB'],
  [500, '0.5 kB'],
  [1024 * 1024, '1024.0 kB'],
  [1024 * 1024 + 1, '1.0 MB'],
])('%i bytes are %s', (bytes, text) => {
  expect(Utils.getReadableFileSizeString(bytes)).toBe(text);
});
