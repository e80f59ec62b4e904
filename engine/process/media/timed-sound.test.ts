import { expect, test } from 'vitest';
import { samplesPerMs } from '../sound/samples';
import { TimedSound } from './timed-sound';

test('a mark only tells the time and is never heard, wherever its command puts out a piece', () => {
  const mark = 2 ** 100;
  const samples = [mark, 0, 0.25, -0.25, 0.5, -0.5, mark, 0.25, mark, 2, 0.75, -0.75, 1, -1];
  const bytes = new Uint8Array(new Float32Array(samples).buffer);
  const second = 1000 * samplesPerMs;
  for (let length = 1; length <= bytes.length; length++) {
    const sound = new TimedSound();
    const heard: [number, number, number][] = [];
    for (let from = 0; from < bytes.length; from += length) {
      for (const piece of sound.read(bytes.subarray(from, from + length))) {
        const start = Math.round(piece.startMs * samplesPerMs);
        for (let index = 0; index < piece.samples.length; index += 2) {
          heard.push([start + index / 2, piece.samples[index], piece.samples[index + 1]]);
        }
      }
    }
    expect(heard, `in pieces of ${length} bytes`).toEqual([
      [1, 0.25, -0.25],
      [2, 0.5, -0.5],
      [2 * second + 1, 0.75, -0.75],
      [2 * second + 2, 1, -1],
    ]);
  }
});
