import type { ELayout, LayoutSlot } from 'services/layout/layout-data';
import type { Area } from 'util/rect';

interface ZoneGrid {
  /** In per cent. */
  columns: number[];
  rows: number[];
  /** Row by row, the slot in each column. */
  cells: string[];
}

const thirds = [33, 34, 33];
const quarters = [25, 25, 25, 25];
const halves = [50, 50];

const grids: Record<ELayout, ZoneGrid> = {
  Default: { columns: thirds, rows: [40, 20, 40], cells: ['111', '222', '345'] },
  TwoPane: { columns: quarters, rows: halves, cells: ['2115', '2345'] },
  Classic: { columns: thirds, rows: [60, 40], cells: ['111', '234'] },
  FourByFour: { columns: halves, rows: [40, 30, 30], cells: ['11', '23', '45'] },
  Triplets: { columns: thirds, rows: halves, cells: ['123', '456'] },
  OnePane: { columns: quarters, rows: [60, 40], cells: ['2111', '2345'] },
  OnePaneR: { columns: quarters, rows: [60, 40], cells: ['1112', '3452'] },
  Pyramid: { columns: halves, rows: [60, 40], cells: ['11', '23'] },
};

export interface Zone extends Area {
  slot: LayoutSlot;
}

/** Where the tracks that hold the slot begin, and how far they reach. */
function span(tracks: number[], holdsSlot: boolean[]): [start: number, length: number] {
  const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);
  return [
    sum(tracks.slice(0, holdsSlot.indexOf(true))),
    sum(tracks.filter((_, index) => holdsSlot[index])),
  ];
}

/** A sketch of the layout: the place of each of its slots, in per cent of the whole. */
export function getZones(layout: ELayout): Zone[] {
  const { columns, rows, cells } = grids[layout];
  const slots = [...new Set(cells.join(''))].sort() as LayoutSlot[];
  return slots.map(slot => {
    const inRow = cells.map(row => row.includes(slot));
    const inColumn = [...cells[inRow.indexOf(true)]].map(cell => cell === slot);
    const [[x, width], [y, height]] = [span(columns, inColumn), span(rows, inRow)];
    return { slot, x, y, width, height };
  });
}

/** Places a zone in a positioned box, half a gap away from each of its neighbours. */
export const placeZone = ({ x, y, width, height }: Area, gap: number) => ({
  position: 'absolute' as const,
  inset: `${y}% ${100 - x - width}% ${100 - y - height}% ${x}%`,
  margin: gap / 2,
});
