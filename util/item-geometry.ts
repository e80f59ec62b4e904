/**
 * Where an item of a scene lies on its canvas: the one rule for the engine that draws it and for
 * the editor that moves it. First the crop is taken off the source, then the rest is scaled (a
 * negative factor mirrors it about `x`, `y`), then it is turned clockwise about `x`, `y`.
 */
export interface ItemPlacement {
  x: number;
  y: number;
  scaleX: number;
  scaleY: number;
  /** Degrees, clockwise. */
  rotation: number;
  crop: { top: number; right: number; bottom: number; left: number };
}

export interface Point {
  x: number;
  y: number;
}

/** Maps (x, y) to (a·x + c·y + e, b·x + d·y + f). */
export interface Matrix {
  a: number;
  b: number;
  c: number;
  d: number;
  e: number;
  f: number;
}

export const transformPoint = (m: Matrix, { x, y }: Point): Point => ({
  x: m.a * x + m.c * y + m.e,
  y: m.b * x + m.d * y + m.f,
});

/** Null for a matrix that flattens everything onto a line or a point. */
export function invertMatrix({ a, b, c, d, e, f }: Matrix): Matrix | null {
  const determinant = a * d - b * c;
  if (!Number.isFinite(determinant) || Math.abs(determinant) < 1e-12) return null;
  return {
    a: d / determinant,
    b: -b / determinant,
    c: -c / determinant,
    d: a / determinant,
    e: (c * f - d * e) / determinant,
    f: (b * e - a * f) / determinant,
  };
}

/** Quarter turns must be exact, or straight edges become soft ones. */
function sineAndCosine(degrees: number): [number, number] {
  const turn = ((degrees % 360) + 360) % 360;
  if (turn % 90 === 0) {
    const quarter = turn / 90;
    return [[0, 1, 0, -1][quarter], [1, 0, -1, 0][quarter]];
  }
  const angle = (turn * Math.PI) / 180;
  return [Math.sin(angle), Math.cos(angle)];
}

/** From pixels of the source, crop included, to the canvas. */
export function itemMatrix(placement: ItemPlacement): Matrix {
  const [sine, cosine] = sineAndCosine(placement.rotation);
  const { x, y, scaleX, scaleY, crop } = placement;
  const a = cosine * scaleX;
  const b = sine * scaleX;
  const c = -sine * scaleY;
  const d = cosine * scaleY;
  return {
    a,
    b,
    c,
    d,
    e: x - a * crop.left - c * crop.top,
    f: y - b * crop.left - d * crop.top,
  };
}

/** The corners on the canvas of what is left after the crop, in the source's own order. */
export function itemCorners(
  placement: ItemPlacement,
  source: { width: number; height: number },
): [Point, Point, Point, Point] {
  const matrix = itemMatrix(placement);
  const { crop } = placement;
  const left = crop.left;
  const top = crop.top;
  const right = Math.max(left, source.width - crop.right);
  const bottom = Math.max(top, source.height - crop.bottom);
  return [
    transformPoint(matrix, { x: left, y: top }),
    transformPoint(matrix, { x: right, y: top }),
    transformPoint(matrix, { x: right, y: bottom }),
    transformPoint(matrix, { x: left, y: bottom }),
  ];
}

/** From the middle of an item's handle to its sides, in pixels of the page. */
export const handleRadius = 5;
