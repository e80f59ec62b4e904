import type { MixedBlock } from 'engine/process/parts';
import { expect, test } from 'vitest';
import { input } from '../pictures/records.fixture';
import { DeviceClock } from './device-clock';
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

test('after a device has left sound out, its clock finds the time again', () => {
  const clock = new DeviceClock();
  const arrivals = Array.from({ length: 100 }, (_, index) => index * 20 + (index < 50 ? 0 : 3000));
  const times = arrivals.map(arrival => clock.timeOf(20 * samplesPerMs, arrival));
  expect(arrivals.at(-1)! - times.at(-1)!).toBeCloseTo(20, 0);
});

test.each([true, false])('with the timestamps of the device (%s) its samples stay', isOwn => {
  const mixer = new Mixer(0);
  const state = input('wasapi_input_capture', { use_device_timing: isOwn });
  mixer.apply({ op: 'put-source', handle: 1, state });
  mixer.setHeard(new Set([1]));
  const heard = new Set<number>();
  mixer.listen(({ time, tracks }) => {
    if (time > 200) for (const sample of tracks.get(1) ?? []) heard.add(sample);
  });
  const sink = mixer.open(1);
  const samples = Float32Array.from({ length: 960 * channels }, (_, index) =>
    index & 2 ? 0.5 : -0.5,
  );
  for (let time = 0; time < 20_000; time += 20.02) {
    sink.write(samples, time);
    mixer.advance(time);
  }
  expect(heard.size === 2).toBe(isOwn);
});
