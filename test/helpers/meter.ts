import { decode } from 'fast-png';
import type { Locator } from 'playwright-core';
import type { RunningStudio } from './studio';

/** How far the screen shows the meter of a row of the mixer lit up, in dB. */
export async function readMeter(studio: RunningStudio, row: Locator): Promise<number> {
  const { x, y, width } = (await row.boundingBox())!;
  const clip = { x: x + 16, y: y + 40, width: width - 32, height: 1, scale: 1 };
  const bar = decode(await studio.screenshot('main', clip));
  const isLit = (index: number) =>
    Math.max(...bar.data.slice(index * bar.channels).slice(0, 3)) > 150;
  let length = 0;
  while (length < bar.width && isLit(length)) length++;
  return (length / bar.width - 1) * 60;
}
