import type { MixedBlock } from 'engine/process/parts';
import { expect, test } from 'vitest';
import { DeviceClock } from './device-capture';
import { Mixer } from './mixer';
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

test('a device that is held up for a moment loses nothing', () => {
  const clock = new DeviceClock();
  const mixer = new Mixer(0);
  const blocks: MixedBlock[] = [];
  mixer.listen(block => blocks.push(block));
  const sink = mixer.open(1);
  const chunkMs = 50;
  let written = 0;
  for (let now = 0; now < 10_000; now += 5) {
    // nothing arrives for 300 ms, then everything at once
    const isHeldUp = now % 5000 > 4000 && now % 5000 < 4300;
    for (; !isHeldUp && (written + 1) * chunkMs <= now; written++) {
      const samples = recorded(written * chunkMs, chunkMs * samplesPerMs, 1);
      sink.write(samples, clock.timeOf(samples.length / channels, now));
    }
    mixer.advance(now);
  }
  const silent = blocks.filter(({ time, tracks }) => time > 200 && !tracks.get(1)?.at(-1));
  // only the first time takes the mixer by surprise
  expect(silent.every(({ time }) => time < 4300)).toBe(true);
  expect(silent.length).toBeLessThan(12);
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
