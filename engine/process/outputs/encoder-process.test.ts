import { expect, test } from 'vitest';
import { EncoderProcess } from './encoder-process';
import type { LentPicture } from './lent-picture';
import { encoder } from './requests.fixture';

const hour = 3_600_000;

test.each([
  [60_000, 1001],
  [30_000, 1001],
  [60, 1],
])('at %i/%i pictures a second, each keeps its place for days', async (numerator, denominator) => {
  const size = { width: 32, height: 32 };
  const picture = {
    ...size,
    settings: { ...encoder(), ...size, fillsToRate: false },
    frameRate: { numerator, denominator },
  };
  const times: number[] = [];
  const pictureMs = (denominator * 1000) / numerator;
  const toPlace = (time: number) => Math.round(time / pictureMs);
  const places = [0, 21, 42, 43, 44].flatMap(hours =>
    Array.from({ length: 12 }, (_, index) => toPlace(hours * hour) + index),
  );
  await new Promise<void>((resolve, reject) => {
    const process = new EncoderProcess(0, picture, [], {
      onConfigurations: () => {},
      onPacket: ({ time }) => times.push(time),
      onEnd: error => (error ? reject(new Error(error)) : resolve()),
    });
    const i420 = new Uint8Array(32 * 32 * 1.5).fill(128);
    const hold = () => () => {};
    for (const place of places) {
      process.writePicture({ time: place * pictureMs, i420, hold } as unknown as LentPicture);
    }
    process.finish(45 * hour);
  });
  expect(times.map(toPlace).sort((a, b) => a - b)).toEqual(places);
});
