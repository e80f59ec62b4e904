import { isDeepEqual } from 'util/deep-equal';
import type { Area } from 'util/rect';

/** No observer tells when an element moves. */
const followMilliseconds = 100;

/** Tells where an element is in its window, at once and after each change. Returns what ends it. */
export function followBounds(element: HTMLElement, onChange: (bounds: Area) => void) {
  let last: Area | undefined;
  const follow = () => {
    const { x, y, width, height } = element.getBoundingClientRect();
    const bounds = { x, y, width, height };
    if (isDeepEqual(last, bounds)) return;
    last = bounds;
    onChange(bounds);
  };
  follow();
  const timer = setInterval(follow, followMilliseconds);
  return () => clearInterval(timer);
}
