import { fitPicture } from 'util/fit-picture';
import { invertMatrix, type Matrix, transformPoint } from 'util/item-geometry';
import type { Bitmap, Picture, Place } from './bitmap';

export const Blending = {
  normal: 0,
  additive: 1,
  subtract: 2,
  screen: 3,
  multiply: 4,
  lighten: 5,
  darken: 6,
  /** The layer isn't seen: its alpha says how much of what is below stays. */
  mask: 7,
} as const;

/** Draws a picture where it is, at its own size. */
export const unmoved: Matrix = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };

/** A picture as it is drawn into another one. */
export interface Layer {
  picture: Picture;
  /** From the picture's pixels to the target's. */
  matrix: Matrix;
  /** What is left out at each side, in pixels of the picture. */
  crop?: { left: number; top: number; right: number; bottom: number };
  /** 0 to 1. */
  opacity?: number;
  blending?: number;
  /** Takes the nearest pixel in place of a mixture. */
  nearest?: boolean;
}

/** As large as it fits, in the middle. */
export function fitted(picture: Picture, into: { width: number; height: number }): Layer {
  const { x, y, width, height } = fitPicture(into, 0, picture);
  const scale = { a: width / picture.width, d: height / picture.height };
  return { picture, matrix: { ...unmoved, ...scale, e: x, f: y } };
}

export const clampIndex = (index: number, length: number) =>
  Math.max(0, Math.min(index, length - 1));

export interface PreparedLayer {
  picture: Bitmap;
  toPicture: Matrix;
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** 1 to 256. */
  opacity: number;
  blending: number;
  nearest: boolean;
  startRow: number;
  endRow: number;
  startColumn: number;
  endColumn: number;
  /** Nothing below can be seen. */
  covers: boolean;
}

const isUpright = ({ b, c }: Matrix) => b === 0 && c === 0;

/** What is drawn of one of its copies. */
function contentAt({ left, top }: Place, { picture, matrix, crop }: Layer) {
  const { content, places } = picture;
  const { a, b, c, d } = matrix;
  const corner = transformPoint(matrix, { x: left, y: top });
  // Where the soft edges of turned copies meet they overlap, or a line would show there.
  const overlap = places.length > 1 && !isUpright(matrix) ? 0.5 : 0;
  const across = overlap / Math.hypot(a, b);
  const down = overlap / Math.hypot(c, d);
  return {
    content,
    matrix: { ...matrix, e: corner.x, f: corner.y },
    left: Math.max(-across, Math.max(0, crop?.left ?? 0) - left),
    top: Math.max(-down, Math.max(0, crop?.top ?? 0) - top),
    right: Math.min(content.width + across, picture.width - Math.max(0, crop?.right ?? 0) - left),
    bottom: Math.min(content.height + down, picture.height - Math.max(0, crop?.bottom ?? 0) - top),
  };
}

/** One for each copy of which something can be seen. */
export const prepareLayer = (layer: Layer, target: Bitmap): PreparedLayer[] =>
  layer.picture.places.flatMap(place => prepareCopy(place, layer, target) ?? []);

function prepareCopy(place: Place, layer: Layer, target: Bitmap): PreparedLayer | null {
  const { blending = Blending.normal, nearest = false } = layer;
  const { content: picture, matrix, left, top, right, bottom } = contentAt(place, layer);
  const opacity = Math.round(Math.min(1, layer.opacity ?? 1) * 256);
  const toPicture = invertMatrix(matrix);
  if (!toPicture || !(opacity > 0) || right <= left || bottom <= top) return null;

  const { a, b, c, d, e, f } = matrix;
  const leftEdge = e + Math.min(a * left, a * right) + Math.min(c * top, c * bottom);
  const rightEdge = e + Math.max(a * left, a * right) + Math.max(c * top, c * bottom);
  const topEdge = f + Math.min(b * left, b * right) + Math.min(d * top, d * bottom);
  const bottomEdge = f + Math.max(b * left, b * right) + Math.max(d * top, d * bottom);
  if (leftEdge >= target.width || topEdge >= target.height || rightEdge <= 0 || bottomEdge <= 0) {
    return null;
  }
  const covers =
    picture.opaque &&
    opacity === 256 &&
    blending === Blending.normal &&
    isUpright(matrix) &&
    leftEdge <= 0 &&
    topEdge <= 0 &&
    rightEdge >= target.width &&
    bottomEdge >= target.height;
  const span = isUpright(matrix) ? filledPixels : touchedPixels;
  const [startRow, endRow] = span(topEdge, bottomEdge, target.height);
  const [startColumn, endColumn] = span(leftEdge, rightEdge, target.width);
  const edges = { left, top, right, bottom, startRow, endRow, startColumn, endColumn };
  return { picture, toPicture, ...edges, opacity, blending, nearest, covers };
}

/** Those whose centre lies between the edges. Of two layers that meet, one has it, however they are rounded. */
function filledPixels(from: number, to: number, length: number) {
  const next = (edge: number) => Math.max(0, Math.min(length, Math.ceil(edge - 0.5 - 1e-6)));
  return [next(from), next(to)];
}

/** Soft edges reach half a pixel further. */
const touchedPixels = (from: number, to: number, length: number) => [
  Math.max(0, Math.floor(from) - 1),
  Math.min(length, Math.ceil(to) + 1),
];
