import type { Point } from './item-geometry';

export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Out of sight. */
export const nowhere: Area = { x: 0, y: 0, width: 0, height: 0 };

/** Without width or height where the areas are apart. */
export function commonPart(a: Area, b: Area): Area {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  return {
    x,
    y,
    width: Math.max(0, Math.min(a.x + a.width, b.x + b.width) - x),
    height: Math.max(0, Math.min(a.y + a.height, b.y + b.height) - y),
  };
}

/** How much two areas share, in square pixels. */
export function overlap(a: Area, b: Area): number {
  const { width, height } = commonPart(a, b);
  return width * height;
}

/** A part of a canvas. A relative position goes from 0 at its left and top edge to 1 at the others. */
export class Rect implements Area {
  x: number;
  y: number;
  width: number;
  height: number;

  constructor({ x, y, width, height }: Area) {
    this.x = x;
    this.y = y;
    this.width = width;
    this.height = height;
  }

  /** The point of the canvas at a relative position. */
  getOffsetFromOrigin(origin: Point): Point {
    return { x: this.x + this.width * origin.x, y: this.y + this.height * origin.y };
  }

  /** The relative position of a point of the canvas; 0 along a side without length. */
  getOriginFromOffset(offset: Point): Point {
    return {
      x: this.width === 0 ? 0 : (offset.x - this.x) / this.width,
      y: this.height === 0 ? 0 : (offset.y - this.y) / this.height,
    };
  }
}
