import type { Bar, Resizes } from 'services/layout/layout-data';
import { clamp } from 'util/clamp';

/** In pixels along the layout's direction. */
interface PartMinimums extends Resizes {
  rest: number;
}

export interface Limits {
  min: number;
  max: number;
}

/** Shares are stored as whole hundredths, and no part gets less than one: 1 would be a pixel. */
const hundredths = 100;

/** The stored sizes as shares of a layout of `size` pixels, which leave something for the rest. */
export function toFractions(stored: Resizes, size: number, hasSecondBar: boolean): Resizes {
  const count = (value: number, most: number) =>
    clamp(Math.round((value >= 1 ? value / size : value) * hundredths), 1, most);
  const bar2 = hasSecondBar ? count(stored.bar2, hundredths - 2) : 0;
  const bar1 = count(stored.bar1, hundredths - 1 - bar2);
  return { bar1: bar1 / hundredths, bar2: bar2 / hundredths };
}

/**
 * The bars' parts in pixels. Where there is room for the minimums of all parts, each has at least its own:
 * the shares may be those of a larger window, or of other elements.
 */
export function fitParts(bars: Resizes, mins: PartMinimums, size: number): Resizes {
  if (mins.rest + mins.bar1 + mins.bar2 > size) return bars;
  const bar2 = clamp(bars.bar2, mins.bar2, size - mins.rest - mins.bar1);
  return { bar1: clamp(bars.bar1, mins.bar1, size - mins.rest - bar2), bar2 };
}

/**
 * How far a bar can be dragged, in pixels. A part that has its minimum keeps it; one that lacks it
 * already doesn't make the bar jump.
 */
export function getLimits(bar: Bar, bars: Resizes, mins: PartMinimums, size: number): Limits {
  const least = size / hundredths;
  const other = bars[bar === 'bar1' ? 'bar2' : 'bar1'];
  return {
    min: Math.min(bars[bar], Math.max(mins[bar], least)),
    max: Math.max(bars[bar], size - other - Math.max(mins.rest, least)),
  };
}

/** The nearest share that can be stored and lies within the limits. */
export function roundFraction(pixels: number, { min, max }: Limits, size: number): number {
  // Limits that come from shares miss their whole number by a hair.
  const count = (value: number) => Number(((value * hundredths) / size).toFixed(6));
  return (
    clamp(Math.round(count(pixels)), Math.ceil(count(min)), Math.floor(count(max))) / hundredths
  );
}
