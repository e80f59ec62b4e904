import type { ELayout, LayoutSlot } from 'services/layout/layout-data';

/** Slots side by side in a row, or stacked in a column; a list within a column is a row. */
export type Part = (LayoutSlot | LayoutSlot[])[];

export interface LayoutShape {
  isColumns: boolean;
  /** From the top or from the left: the part that takes the rest, then that of each bar. */
  parts: Part[];
}

const rows = (...parts: Part[]) => ({ isColumns: false, parts });
const columns = (...parts: Part[]) => ({ isColumns: true, parts });

export const layouts: Record<`${ELayout}`, LayoutShape> = {
  Default: rows(['1'], ['2'], ['3', '4', '5']),
  Classic: rows(['1'], ['2', '3', '4']),
  FourByFour: rows(['1'], ['2', '3'], ['4', '5']),
  Pyramid: rows(['1'], ['2', '3']),
  OnePane: columns(['2'], ['1', ['3', '4', '5']]),
  OnePaneR: columns(['1', ['3', '4', '5']], ['2']),
  Triplets: columns(['1', '4'], ['2', '5'], ['3', '6']),
  TwoPane: columns(['2'], ['1', ['3', '4']], ['5']),
};
