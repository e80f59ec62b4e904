import type { Point } from './item-geometry';

export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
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
