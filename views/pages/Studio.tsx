import { type ReactNode, useEffect } from 'react';
import type { LayoutSlot } from 'services/layout/layout-data';
import { calculateColumnTotal, calculateMinimum } from 'services/layout/minimums';
import { elements } from 'views/editor/elements';
import { layouts } from 'views/editor/layouts';
import { Layout } from 'views/editor/layouts/Layout';
import { getMinimums, type SlotMinimums } from 'views/editor/layouts/use-layout';
import { useStoreState } from 'views/hooks/use-store-state';
import { ViewBoundary } from 'views/registry/ViewBoundary';
import { Services } from 'views/services';

interface StudioProps {
  /** Told the least width at which the layout can be shown. */
  onTotalWidth?(width: number): void;
}

/** The editor page: the current tab's layout, with each of its elements in its slot. */
export default function Studio({ onTotalWidth }: StudioProps) {
  const { tabId, component, placed } = useStoreState(() => {
    const { state, views } = Services.LayoutService;
    return {
      tabId: state.currentTab,
      component: views.component,
      placed: views.elementsToRender.map(element => ({
        name: views.elementComponent(element),
        slot: views.currentTab.slottedElements[element]?.slot,
      })),
    };
  });

  const slots: Partial<Record<LayoutSlot, ReactNode>> = {};
  const childrenMins: SlotMinimums = {};
  for (const { name, slot } of placed) {
    const View = elements[name];
    if (!View || !slot || slots[slot]) continue;
    childrenMins[slot] = View.mins;
    slots[slot] = (
      <ViewBoundary key={name}>
        <View />
      </ViewBoundary>
    );
  }

  const shape = layouts[component];
  const minimums = shape.parts.map(part => getMinimums(part, childrenMins));
  const width = shape.isColumns ? calculateColumnTotal(minimums) : calculateMinimum('x', minimums);
  useEffect(() => onTotalWidth?.(width), [onTotalWidth, width]);

  return <Layout key={`${tabId} ${component}`} {...{ shape, childrenMins, slots }} />;
}
