import { useEffect, useRef, useState } from 'react';
import type { Bar, LayoutSlot } from 'services/layout/layout-data';
import { calculateMinimum, type Minimum, type Minimums } from 'services/layout/minimums';
import { useMeasure } from 'views/hooks/use-measure';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { tolerance } from '../elements/use-base-element';
import { fitParts, getLimits, roundFraction, toFractions } from './bars';
import type { LayoutShape, Part } from './index';

export type SlotMinimums = Partial<Record<LayoutSlot, Minimum>>;

/** The part with each of its slots replaced by the minimum of what stands in it. */
export const getMinimums = (part: Part, childrenMins: SlotMinimums): Minimums =>
  part.map(entry =>
    Array.isArray(entry)
      ? getMinimums(entry, childrenMins)
      : (childrenMins[entry] ?? { x: 0, y: 0 }),
  );

/** What a cell needs beyond its element's minimum: its padding, less what the element forgives. */
const extra = { x: 16 - tolerance, y: 32 - tolerance };

/**
 * The least sizes, for CSS, of entries that follow one another along `orientation`. Each gets what it
 * needs, and the rest is shared. Without room for all there is no least size: equal shares suit some.
 */
export function getLeastSizes(orientation: keyof Minimum, entries: Minimums): string[] {
  const needs = entries.map(entry => {
    const least = calculateMinimum(orientation, [entry].flat());
    return Math.max(0, least + extra[orientation]);
  });
  const total = needs.reduce((sum, need) => sum + need, 0);
  return needs.map(need => `clamp(0px, (100% - ${total - 1}px) * 9999, ${need}px)`);
}

/** Shares the layout's container among its parts, as the current tab's bars say. */
export function useLayout({ parts, isColumns }: LayoutShape, childrenMins: SlotMinimums) {
  const { LayoutService } = Services;
  const componentRef = useRef<HTMLDivElement>(null);
  const size = useMeasure(componentRef, (width, height) => (isColumns ? width : height)) ?? 0;
  const stored = useStoreState(() => ({ ...LayoutService.views.currentTab.resizes }));
  const [dragged, setDragged] = useState<{ bar: Bar; fraction: number } | null>(null);

  const [rest, bar1, bar2 = 0] = parts.map(part =>
    calculateMinimum(isColumns ? 'x' : 'y', getMinimums(part, childrenMins)),
  );
  const settled = toFractions(stored, size || 1, parts.length > 2);
  const mins = { rest, bar1, bar2 };
  const bars = fitParts({ bar1: settled.bar1 * size, bar2: settled.bar2 * size }, mins, size);
  const fitted = { bar1: bars.bar1 / (size || 1), bar2: bars.bar2 / (size || 1) };
  const resizes = { ...fitted, ...(dragged && { [dragged.bar]: dragged.fraction }) };

  // Sizes in pixels become shares as soon as there is something to measure them by.
  useEffect(() => {
    if (size === 0) return;
    if (stored.bar1 >= 1) LayoutService.actions.setBarResize('bar1', settled.bar1);
    if (stored.bar2 >= 1) LayoutService.actions.setBarResize('bar2', settled.bar2);
  }, [size, stored, settled.bar1, settled.bar2]);

  /** What the bar's `ResizeBar` needs. */
  function bindBar(bar: Bar) {
    const limits = getLimits(bar, bars, mins, size);
    async function store(pixels: number) {
      const released = { bar, fraction: roundFraction(pixels, limits, size) };
      setDragged(released);
      // The bar stays where it was let go until the tab has its new size.
      await LayoutService.actions.return.setBarResize(bar, released.fraction);
      setDragged(latest => (latest === released ? null : latest));
    }
    return {
      ...limits,
      value: resizes[bar] * size,
      step: size / 50,
      onInput: (pixels: number) => setDragged({ bar, fraction: pixels / size }),
      onResizestop: store,
    };
  }

  return { componentRef, resizes, bindBar };
}
