import { execFileSync } from 'node:child_process';
import { randomNumbers } from 'util/random-numbers.fixture';
import { expect, test } from 'vitest';
import { decodeFrame } from './decode-frame';

const random = randomNumbers(1);
const pixels = Uint8Array.from({ length: 67 * 31 * 4 }, () => random() * 256);

test.each(['none', 'sub', 'up', 'avg', 'paeth'])('rows filtered by %s come back', async filter => {
  const png = execFileSync(
    'ffmpeg',
    [
      ...['-v', 'error', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', '67x31', '-i', '-'],
      ...['-c:v', 'png', '-pred', filter, '-f', 'image2pipe', '-'],
    ],
    { input: pixels },
  );
  const expected = { width: 67, height: 31, pixels, opaque: false };
  expect(await decodeFrame(png.toString('base64'))).toEqual(expected);
});
