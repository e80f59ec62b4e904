import { type RefObject, useEffect, useState } from 'react';

/**
 * Whether an element is in sight, or a little beyond what its lists show. Nobody knows before the first
 * paint: until then `begins` counts.
 */
export function useNearSight(element: RefObject<HTMLElement | null>, begins: boolean): boolean {
  const [isNear, setNear] = useState(begins);
  useEffect(() => {
    const observer = new IntersectionObserver(entries => setNear(entries.at(-1)!.isIntersecting), {
      scrollMargin: '200px 0px',
    });
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element]);
  return isNear;
}
