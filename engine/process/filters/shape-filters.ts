import { type Bitmap, mostPixelsASide } from '../compositor/bitmap';
import { type Layer, unmoved } from '../compositor/layers';
import { toNumber, toText, toWhole } from '../setting-values';
import type { CreateFilter, Size } from './filter';

/** A tiny picture would have to be repeated without end. */
const mostRepeats = 400;

const limit = (value: number) => Math.max(1, Math.min(mostPixelsASide, Math.round(value)));

/**
 * Relative: so much is taken off each side. Otherwise: a part of that size from that place. What lies
 * outside the picture is transparent.
 */
export const crop: CreateFilter = (settings, { compositor }) => {
  const value = (name: string) => toWhole(settings[name], -8192, 8192, 0);
  const span = (length: number, from: number, fromEnd: number, chosen: number) => {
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
  return {
    apply(picture, { surface }) {
      const { left, top, width, height } = edges(picture);
      if (left < 0 || top < 0 || left + width > picture.width || top + height > picture.height) {
        const target = surface(width, height);
        const layer = { picture, matrix: { ...unmoved, e: -left, f: -top } };
        compositor.compose(target, [layer], { background: 0 });
        return target.bitmap;
      }
      if (picture !== whole || !part) {
        part?.release();
        part = picture.part(left, top, width, height);
        whole = picture;
      }
      part.version = picture.version;
      part.opaque = picture.opaque;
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
    apply(picture, { surface, time }) {
      start ??= time;
      const seconds = (time - start) / 1000;
      const moved = (speed: number, length: number) =>
        loops
          ? (((speed * seconds) % length) + length) % length
          : Math.max(-length, Math.min(length, speed * seconds));
      const x = moved(speedX, picture.width);
      const y = moved(speedY, picture.height);
      const size = limited(picture);
      const layers: Layer[] = [];
      const at = (e: number, f: number) =>
        layers.push({ picture, matrix: { ...unmoved, e: Math.round(e), f: Math.round(f) } });
      if (loops) {
        for (let f = -y; f < size.height; f += picture.height) {
          for (let e = -x; e < size.width && layers.length < mostRepeats; e += picture.width) {
            at(e, f);
          }
        }
      } else at(-x, -y);
      const target = surface(size.width, size.height);
      compositor.compose(target, layers, { background: 0 });
      return target.bitmap;
    },
    size: limited,
  };
};
