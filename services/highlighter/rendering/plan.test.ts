/*
 * Checks how planReel shares out frames between neighbouring clips, and that random transitions
 * come from the whole list.
 */
import { expect, test } from 'vitest';
import { type PlannedClip, planReel } from './plan';
import { shaderTypes } from './transitions';

/**
 * The plan reads nothing but `frames` from a clip.
 */
const clipsOf = (lengths: number[]) => lengths.map(frames => ({ frames }) as PlannedClip);

// In the second case half of 45 is rounded down to 22 on both sides, so the total is 68 + 23 + 90
// = 181.
test.each([
  { name: 'long clips', lengths: [90, 90, 90], overlaps: [30, 30, 0], total: 210 },
  { name: 'a short one between', lengths: [90, 45, 90], overlaps: [22, 22, 0], total: 181 },
  { name: 'a single frame', lengths: [90, 1], overlaps: [0, 0], total: 91 },
  { name: 'no frames', lengths: [0, 90, -4, Number.NaN, 90], overlaps: [30, 0], total: 150 },
  { name: 'no transition', type: 'None', lengths: [90, 90], overlaps: [0, 0], total: 180 },
])('$name', ({ type = 'cube', lengths, overlaps, total }) => {
  // The length 29.999 must round to 30, not down to 29.
  const { clips, totalFrames } = planReel(clipsOf(lengths), { type, frames: 29.999 });
  expect([clips.map(clip => clip.overlap), totalFrames]).toEqual([overlaps, total]);
});

test('"Random" draws one of the ten for each join', () => {
  const { clips } = planReel(clipsOf(Array(1000).fill(90)), { type: 'Random', frames: 30 });
  expect(new Set(clips.map(clip => clip.transition))).toEqual(new Set(shaderTypes));
  expect(shaderTypes).toHaveLength(10);
});
