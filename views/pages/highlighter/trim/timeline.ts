import { SCRUB_FRAMES, SCRUB_HEIGHT, SCRUB_WIDTH } from 'services/highlighter/constants';
import { clamp } from 'util/clamp';

export const timelineHeight = 100;
/** Also the margin at each end, where a handle rests. */
export const handleWidth = 20;

export type Handle = 'start' | 'end';

/** Seconds that are cut off at each end. */
export type Trims = Record<Handle, number>;

/** The second of the clip at which a handle stands. */
export const getHandleTime = (trims: Trims, handle: Handle, duration: number) =>
  handle === 'start' ? trims.start : duration - trims.end;

/** A handle stops at its end of the clip, and at the other handle. */
export function moveHandle(trims: Trims, handle: Handle, time: number, duration: number): Trims {
  return handle === 'start'
    ? { ...trims, start: clamp(time, 0, duration - trims.end) }
    : { ...trims, end: clamp(duration - time, 0, duration - trims.start) };
}

/** How many pictures fill a timeline of that width. */
export const countThumbnails = (width: number) =>
  Math.floor((width - 2 * handleWidth) / ((timelineHeight * SCRUB_WIDTH) / SCRUB_HEIGHT)) + 1;

/** Frames of the clip's strip at even steps, from its first to its last. */
export const pickFrames = (count: number) =>
  Array.from({ length: count }, (_, place) =>
    Math.floor((place / Math.max(count - 1, 1)) * (SCRUB_FRAMES - 1)),
  );
