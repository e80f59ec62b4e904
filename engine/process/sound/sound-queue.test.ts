import { expect, test } from 'vitest';
import { channels, samplesPerMs } from './samples';
import { SoundQueue } from './sound-queue';

/** Samples that tell when they were recorded, in seconds. */
function recorded(fromMs: number, count: number, speed: number) {
  const samples = new Float32Array(count * channels);
  for (let index = 0; index < count; index++) {
    const seconds = (fromMs + index / (samplesPerMs * speed)) / 1000;
    samples[index * channels] = seconds;
    samples[index * channels + 1] = seconds;
  }
  return samples;
}

test.each([
  { name: 'a fast device', speed: 1.0005 },
  { name: 'a slow device', speed: 0.9995 },
])('$name stays with the clock for ten minutes, without a gap', ({ speed }) => {
  const queue = new SoundQueue();
  const count = 2400;
  const chunkMs = count / (samplesPerMs * speed);
  const block = new Float32Array(1024 * channels);
  let position = 200 * samplesPerMs;
  let worst = 0;
  let gaps = 0;
  for (let written = 0; written * chunkMs < 600_000; written++) {
    const start = written * chunkMs;
    // chunks arrive up to 15 ms late
    queue.write(recorded(start, count, speed), start + ((written * 7) % 16));
    while (position + 1024 < (start - 50) * samplesPerMs) {
      block.fill(0);
      queue.read(position, block);
      queue.forget(position);
      for (let index = 0; index < block.length; index += channels * 64) {
        if (block[index] === 0) gaps++;
        const heardAt = (position + index / channels) / samplesPerMs;
        worst = Math.max(worst, Math.abs(heardAt - block[index] * 1000));
      }
      position += 1024;
    }
  }
  expect(gaps).toBe(0);
  expect(worst).toBeLessThan(25);
});

test('a seek begins anew at its own time', () => {
  const queue = new SoundQueue();
  const heard = (position: number) => {
    const block = new Float32Array(channels);
    queue.read(position, block);
    return block[0];
  };
  const loud = new Float32Array(48 * channels).fill(0.5);
  queue.write(loud, 100);
  queue.write(loud, 300);
  expect([heard(100 * 48), heard(200 * 48), heard(300 * 48)]).toEqual([0.5, 0, 0.5]);
  queue.flush();
  expect(heard(300 * 48)).toBe(0);
});
