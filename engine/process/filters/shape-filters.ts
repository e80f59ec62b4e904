/*
 * Makes the filters that crop or pad, resize and scroll a picture. Crop and scroll choose places
 * for copies of it, and `arrange` draws these into a surface little larger than the area they
 * reach, set in a frame of the full size. A crop inside a plain bitmap is not drawn but taken as a
 * part of it. What must last from one picture to the next, such as that part or the starting time,
 * is kept by the filter itself.
 */
import { type Bitmap, inFrame, mostPixelsASide, type Picture } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import { unmoved } from '../compositor/layers';
import { toNumber, toText, toWhole } from '../setting-values';
import type { CreateFilter, FilterMoment, Size } from './filter';

/** A tiny picture would have to be repeated without end. */
const mostRepeats = 400;

/** So that copies of half the size, and halves of those, have the same pixels as a whole picture's. */
const grid = 16;

const limit = (value: number) => Math.max(1, Math.min(mostPixelsASide, Math.round(value)));

/** Copies of the picture at these places, in one of that size. What they don't reach takes no memory. */
function arrange(
  compositor: Compositor,
  { surface }: FilterMoment,
  picture: Picture,
  { width, height }: Size,
  places: readonly [x: number, y: number][],
): Picture {
  const { content } = picture;
  // `places` must not be empty, since the smallest of no numbers is Infinity. The content may
  // begin further in than its frame, so its offset is added to find the area reached.
  const xs = places.map(([x]) => x + picture.left);
  const ys = places.map(([, y]) => y + picture.top);
  const [left, right] = reach(Math.min(...xs), Math.max(...xs) + content.width, width);
  const [top, bottom] = reach(Math.min(...ys), Math.max(...ys) + content.height, height);
  const target = surface(right - left, bottom - top);
  const layers = places.map(([x, y]) => ({
    picture,
    matrix: { ...unmoved, e: x - left, f: y - top },
  }));
  compositor.compose(target, layers, { background: 0 });
  return inFrame(target.bitmap, { left, top, width, height });
}

/** With empty pixels at both ends, into which the edges fade. */
function reach(from: number, to: number, length: number): [start: number, end: number] {
  // With content from 101 to 301 in a length of 351, the start is 85 rounded down to 80 and the
  // end is 320, so 240 pixels are stored instead of 351.
  const start = Math.floor(Math.max(0, Math.min(length - 1, from - grid)) / grid) * grid;
  const end = Math.min(length, Math.ceil(to / grid + 1) * grid);
  // Content that ends before the frame, say at -100, gives an end of -80; one pixel is kept even
  // then.
  return [start, Math.max(start + 1, end)];
}

/**
 * Relative: so much is taken off each side. Otherwise: a part of that size from that place. What lies
 * outside the picture is transparent.
 */
export const crop: CreateFilter = (settings, { compositor }) => {
  const value = (name: string) => toWhole(settings[name], -8192, 8192, 0);
  const span = (length: number, from: number, fromEnd: number, chosen: number) => {
    // A negative `from` adds empty pixels: -101 and -50 on a length of 200 give a rest of 301 and
    // a span of 351. Cuts that leave nothing, such as 150 and 100, still give one pixel.
    const start = Math.min(length - 1, from);
    const rest = length - start;
    const isRelative = settings.relative !== false;
    return [start, limit(isRelative ? rest - fromEnd : chosen > 0 ? chosen : rest)];
  };
  const edges = (size: Size) => {
    const [left, width] = span(size.width, value('left'), value('right'), value('width'));
    const [top, height] = span(size.height, value('top'), value('bottom'), value('height'));
    return { left, top, width, height };
  };
  let whole: Bitmap | null = null;
  let part: Bitmap | null = null;
  let version = 0;
  return {
    apply(picture, moment) {
      const { left, top, width, height } = edges(picture);
      const { content } = picture;
      const isInside =
        left >= 0 && top >= 0 && left + width <= picture.width && top + height <= picture.height;
      // A framed picture has empty parts that its content lacks, so a part is taken only from a
      // bare bitmap and within its bounds.
      if (picture !== content || !isInside) {
        return arrange(compositor, moment, picture, { width, height }, [[-left, -top]]);
      }
      // Another bitmap needs a new part, and the old one is released first. For the same bitmap
      // the part stays and is only told of new pixels.
      if (content !== whole || !part) {
        part?.release();
        part = content.part(left, top, width, height);
        whole = content;
      } else if (content.version !== version) part.changed();
      version = content.version;
      part.opaque = content.opaque;
      return part;
    },
    size(size) {
      const { width, height } = edges(size);
      return { width, height };
    },
    close: () => part?.release(),
  };
};

export const scale: CreateFilter = (settings, { compositor }) => {
  // Text in another form lets the picture through as it is. 0x0 does match, and is raised to 1 by
  // 1.
  const [, wide, high] = /^(\d+)x(\d+)$/.exec(toText(settings.resolution)) ?? [];
  if (!wide) return { apply: picture => picture };
  const size = { width: limit(+wide), height: limit(+high) };
  const nearest = settings.sampling === 'point';
  return {
    apply(picture, { surface }) {
      const target = surface(size.width, size.height);
      const a = size.width / picture.width;
      const d = size.height / picture.height;
      const layer = { picture, matrix: { ...unmoved, a, d }, nearest };
      compositor.compose(target, [layer], { background: 0 });
      return target.bitmap;
    },
    size: () => size,
  };
};

/** Moves the picture on and on; what leaves at one side comes back at the other. */
export const scroll: CreateFilter = (settings, { compositor }) => {
  const speedX = toNumber(settings.speed_x, -500, 500, 0);
  const speedY = toNumber(settings.speed_y, -500, 500, 0);
  const loops = settings.loop !== false;
  const limited = ({ width, height }: Size) => ({
    width: settings.limit_cx === true ? toWhole(settings.cx, 1, 8192, width) : width,
    height: settings.limit_cy === true ? toWhole(settings.cy, 1, 8192, height) : height,
  });
  let start: number | null = null;
  return {
    apply(picture, moment) {
      const { time } = moment;
      start ??= time;
      const seconds = (time - start) / 1000;
      // The remainder of a negative number is negative, so the length is added: -30 on 200 becomes
      // 170. Without a loop, the movement ends after one length.
      const moved = (speed: number, length: number) =>
        loops
          ? (((speed * seconds) % length) + length) % length
          : Math.max(-length, Math.min(length, speed * seconds));
      const x = moved(speedX, picture.width);
      const y = moved(speedY, picture.height);
      const size = limited(picture);
      const places: [x: number, y: number][] = [];
      const at = (left: number, top: number) => places.push([Math.round(left), Math.round(top)]);
      // The first copy starts at or before the corner, so there is at least one place. After 400
      // copies the rest of the frame stays empty.
      if (loops) {
        for (let f = -y; f < size.height; f += picture.height) {
          for (let e = -x; e < size.width && places.length < mostRepeats; e += picture.width) {
            at(e, f);
          }
        }
      } else at(-x, -y);
      return arrange(compositor, moment, picture, size, places);
    },
    size: limited,
  };
};
