import type { Point } from 'util/item-geometry';
import type { Area } from 'util/rect';

/** The picture of a canvas in its preview. */
export class PreviewPicture {
  constructor(
    /** Where it lies, in device pixels of the preview's element. */
    private readonly region: Area,
    private readonly canvas: { baseWidth: number; baseHeight: number },
    /** Device pixels for each pixel of the page. */
    private readonly scaleFactor: number,
  ) {}

  /** The point of the canvas at a pixel of the element. */
  toCanvas({ x, y }: Point): Point {
    const { region, canvas, scaleFactor } = this;
    return {
      x: ((x * scaleFactor - region.x) * canvas.baseWidth) / region.width,
      y: ((y * scaleFactor - region.y) * canvas.baseHeight) / region.height,
    };
  }

  /** How much of the canvas so many pixels of the page show. */
  toCanvasLength(pixels: number): number {
    return (pixels * this.scaleFactor * this.canvas.baseWidth) / this.region.width;
  }

  get canvasArea(): Area {
    return { x: 0, y: 0, width: this.canvas.baseWidth, height: this.canvas.baseHeight };
  }

  /** Whether any of the area lies in the element, be it on the border around the canvas. */
  hasInView({ x, y, width, height }: Area): boolean {
    const { x: left, y: top } = this.toCanvas({ x: 0, y: 0 });
    const { baseWidth, baseHeight } = this.canvas;
    return x + width > left && y + height > top && x < baseWidth - left && y < baseHeight - top;
  }
}
