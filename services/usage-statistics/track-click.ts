import { getServiceInstance } from 'services/core';
import type { UsageStatisticsService } from '.';

interface TrackedClick {
  /** The view's name. */
  component: string;
  /** The element's. */
  target: string;
}

/** For an element whose clicks count: `<button {...trackClick({ component: 'Footer', target: 'help' })}>` */
export const trackClick = ({ component, target }: TrackedClick) => ({
  'data-click-component': component,
  'data-click-target': target,
});

/** Started once by each page. */
export function recordTrackedClicks() {
  const onClick = ({ target: clicked }: MouseEvent) => {
    const element = (clicked as Element).closest<HTMLElement>('[data-click-component]');
    if (!element) return;
    const { clickComponent, clickTarget } = element.dataset;
    getServiceInstance<UsageStatisticsService>('UsageStatisticsService').actions.recordClick(
      clickComponent!,
      clickTarget!,
    );
  };
  // On its way down: a view may keep the click from going further up.
  document.addEventListener('click', onClick, { capture: true });
}
