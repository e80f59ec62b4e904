import type { TransitionType } from 'services/highlighter/rendering/transitions';
import { SvgContainer } from 'views/shared/SvgContainer';

const fill = (path: string, opacity = 1) =>
  `<path d="${path}" fill="currentColor" fill-rule="evenodd" opacity="${opacity}"/>`;

const stroke = (path: string, opacity = 1, width = 3) =>
  `<path d="${path}" fill="none" stroke="currentColor" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" opacity="${opacity}"/>`;

const box = (x: number, y: number, width: number, height = width) =>
  `M${x} ${y}h${width}v${height}h${-width}z`;

/** One piece for each cell of a table. */
const cells = (columns: number, rows: number, draw: (column: number, row: number) => string) =>
  Array.from({ length: columns * rows }, (_, at) =>
    draw(at % columns, Math.floor(at / columns)),
  ).join('');

const fadingSquare = (strongest: number) =>
  cells(8, 1, column => fill(box(6 + column * 5, 6, 5, 40), (strongest * (column + 1)) / 8));

/** On a canvas of 52 by 52. */
const drawings: Record<TransitionType, string> = {
  None: '',
  Random:
    stroke(`${box(4, 22, 26)}M22 16V4h26v26H36`) +
    stroke('M11 29h0M17 35h0M23 41h0M30 11h0M41 22h0', 1, 5),
  fade: fill(box(4, 4, 32), 0.5) + fill(box(16, 16, 32), 0.5),
  Directional:
    stroke(box(4, 8, 44, 36), 0.4) + fill(box(24, 7, 25, 38)) + stroke('M17 19l-7 7 7 7'),
  cube: fill('M4 13L24 4v44L4 39z') + fill('M28 4l20 9v26l-20 9z', 0.5),
  crosswarp: fadingSquare(1),
  wind: stroke('M20 10h28M5 18h32M43 18h5M14 26h34M4 34h6M17 34h22M26 42h22'),
  DoomScreenTransition:
    fill(box(4, 34, 44, 14)) +
    fill(
      cells(6, 1, column => box(4 + column * 7.5, [22, 6, 16, 26, 4, 18][column], 6.5, 8)),
      0.6,
    ),
  GridFlip: fill(cells(3, 4, (column, row) => box(4 + column * 15.5, 4 + row * 11.5, 13, 9))),
  Dreamy:
    fadingSquare(0.45) +
    stroke(cells(1, 3, (_, row) => `M4 ${15 + row * 11}q5.5-7 11 0t11 0t11 0t11 0`)),
  SimpleZoom:
    fill(box(19, 19, 14)) +
    stroke('M5 14V5h9M5 5l9 9M38 5h9v9M47 5l-9 9M47 38v9h-9M47 47l-9-9M14 47H5v-9M5 47l9-9'),
  pixelize:
    fill(
      cells(4, 4, (column, row) =>
        (column + row) % 2 ? '' : box(12 + column * 7, 12 + row * 7, 7),
      ),
    ) + stroke('M4 14V4h10M38 4h10v10M48 38v10H38M14 48H4V38'),
};

export function TransitionIcon({ type }: { type: TransitionType }) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 52 52" width="36" aria-hidden="true">${drawings[type]}</svg>`;
  return <SvgContainer src={svg} />;
}
