import type { ItemState } from 'engine/protocol';
import { handleRadius, itemCorners } from 'util/item-geometry';

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface Size {
  width: number;
  height: number;
}

/** The upright area that an item covers on its canvas. */
export function coveredArea(item: ItemState, source: Size): Rectangle {
  const corners = itemCorners(item, source);
  const x = Math.min(...corners.map(corner => corner.x));
  const y = Math.min(...corners.map(corner => corner.y));
  return {
    x,
    y,
    width: Math.max(...corners.map(corner => corner.x)) - x,
    height: Math.max(...corners.map(corner => corner.y)) - y,
  };
}

/** Eight squares at corners and edge middles. All is in canvas units, also the size of a pixel of the page. */
export function handlesOf(area: Rectangle, pagePixel: number): Rectangle[] {
  const radius = handleRadius * pagePixel;
  const places = [0, 0.5, 1].flatMap(down => [0, 0.5, 1].map(across => [across, down]));
  return places
    .filter(([across, down]) => across !== 0.5 || down !== 0.5)
    .map(([across, down]) => ({
      x: area.x + area.width * across - radius,
      y: area.y + area.height * down - radius,
      width: radius * 2,
      height: radius * 2,
    }));
}

/** The four sides of a rectangle as rectangles of their own, lying on its edge. */
export function outlineOf({ x, y, width, height }: Rectangle, thickness: number): Rectangle[] {
  const half = thickness / 2;
  const across = { x: x - half, width: width + thickness, height: thickness };
  const down = { y: y - half, width: thickness, height: height + thickness };
  return [
    { ...across, y: y - half },
    { ...across, y: y + height - half },
    { ...down, x: x - half },
    { ...down, x: x + width - half },
  ];
}

/** From the middle of each edge to the edge of the canvas, where there is room between them. */
export function guideLinesOf(area: Rectangle, canvas: Size, thickness: number): Rectangle[] {
  const half = thickness / 2;
  const middleX = area.x + area.width / 2 - half;
  const middleY = area.y + area.height / 2 - half;
  const right = area.x + area.width;
  const bottom = area.y + area.height;
  return [
    { x: 0, y: middleY, width: area.x, height: thickness },
    { x: right, y: middleY, width: canvas.width - right, height: thickness },
    { x: middleX, y: 0, width: thickness, height: area.y },
    { x: middleX, y: bottom, width: thickness, height: canvas.height - bottom },
  ].filter(({ width, height }) => width > 0 && height > 0);
}
