/** The least width and height of an element, in pixels. */
export interface Minimum {
  x: number;
  y: number;
}

type Orientation = keyof Minimum;
export type Minimums = (Minimum | Minimums | undefined)[];

/** What a place without an element keeps. */
const leastExtent = 10;

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);

/** Of entries that follow one another along `orientation`. */
export function aggregateMinimum(orientation: Orientation, list: Minimums): number {
  if (list.length === 0) return leastExtent;
  return sum(
    list.map(entry =>
      Array.isArray(entry)
        ? calculateMinimum(orientation, entry)
        : (entry?.[orientation] ?? leastExtent),
    ),
  );
}

/** Of entries that each run the whole extent. Those of a nested list share it. */
export function calculateMinimum(orientation: Orientation, list: Minimums): number {
  const extents = list.map(entry =>
    aggregateMinimum(orientation, Array.isArray(entry) ? entry : [entry]),
  );
  return Math.max(...extents, list.every(Array.isArray) ? leastExtent : 0);
}

/** The least width of columns side by side. */
export const calculateColumnTotal = (columns: Minimums): number =>
  sum(
    columns.map(entry => (Array.isArray(entry) ? calculateMinimum('x', entry) : (entry?.x ?? 0))),
  );
