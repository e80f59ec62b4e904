import { expect, test } from 'vitest';
import { createClip } from '../clips/clip.fixture';
import { buildPlaylist, findNextEnabledClipIndex } from './playlist';

const none = { path: '', duration: null };

test('clips play within their trims, after an intro; an outro without a length is left out', () => {
  const playlist = buildPlaylist(
    [
      createClip('/a #1?.mp4', { duration: 30, startTrim: 1e-7, endTrim: 5 }),
      createClip('/b.mp4', { duration: 10, startTrim: 4, endTrim: 6 }),
    ],
    { intro: { path: '/in.mp4', duration: 3 }, outro: { path: '/out.mp4', duration: null } },
  );
  expect(playlist.map(({ src, end, duration }) => [src, end, Math.round(duration)])).toEqual([
    ['/local/%2Fin.mp4', 3, 3],
    ['/local/%2Fa%20%231%3F.mp4#t=0.000,25.000', 25, 25],
    // An empty range would play the whole file.
    ['/local/%2Fb.mp4#t=4.000,4.002', 4, 0],
  ]);
});

test.each([
  { enabled: [true, false, true], current: 0, next: 2 },
  { enabled: [false, true, true], current: 2, next: 1 },
  { enabled: [false, true], current: 1, next: 1 },
  { enabled: [false, false], current: 1, next: 1 },
])('of $enabled, $next follows $current', ({ enabled, current, next }) => {
  const clips = enabled.map((enabled, place) => createClip(`${place}`, { enabled }));
  const playlist = buildPlaylist(clips, { intro: none, outro: none });
  expect(findNextEnabledClipIndex(playlist, current)).toBe(next);
});
