import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { scaleFilters } from './scale-filters';

const sizeOf = (text: string) => {
  const [width, height] = text.split('x').map(Number);
  return { width, height };
};

test.each([
  { picture: '1366x768', output: '1280x720', covers: '1280x720 at 0, 0' },
  { picture: '641x361', output: '1000x562', covers: '1000x562 at 0, 0' },
  { picture: '2560x1440', output: '640x360', covers: '640x360 at 0, 0' },
  { picture: '1920x1080', output: '720x1280', covers: '720x406 at 0, 436' },
  { picture: '1080x1920', output: '1920x1080', covers: '608x1080 at 656, 0' },
  { picture: '1440x1080', output: '1280x720', covers: '960x720 at 160, 0' },
])('a canvas of $picture covers $covers of an output of $output', ({ picture, output, covers }) => {
  const { width, height } = sizeOf(output);
  const filters = scaleFilters(sizeOf(picture), { width, height }, 'flags=bilinear');
  const command = [
    ...['-v', 'error', '-f', 'lavfi', '-i', `color=white:s=${picture},format=yuv420p`],
    ...['-frames:v', '1', '-vf', filters.join(), '-f', 'yuv4mpegpipe', 'pipe:1'],
  ];
  const film = execFileSync('ffmpeg', command, { maxBuffer: 1e7 });
  expect(film.subarray(0, 100).toString('latin1')).toContain(' A1:1 ');
  const pixels = film.subarray(film.length - (width * height * 3) / 2);
  const lit = [...pixels.subarray(0, width * height).entries()].filter(([, value]) => value > 125);
  const [columns, rows] = [
    lit.map(([at]) => at % width),
    lit.map(([at]) => Math.floor(at / width)),
  ];
  const span = (places: number[]) => {
    const first = places.reduce((least, place) => Math.min(least, place));
    return [first, places.reduce((most, place) => Math.max(most, place)) - first + 1];
  };
  const [[x, across], [y, down]] = [span(columns), span(rows)];
  expect(`${across}x${down} at ${x}, ${y}`).toBe(covers);
});
