import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react';

/**
 * What follows from an element's size: `undefined` at the first rendering, and there before the first
 * paint. The view renders again only when the answer is another one.
 */
export function useMeasure<T extends boolean | number>(
  element: RefObject<HTMLElement | null>,
  derive: (width: number, height: number) => T,
): T | undefined {
  const [value, setValue] = useState<T>();
  const measure = useEffectEvent((target: HTMLElement) =>
    setValue(derive(target.offsetWidth, target.offsetHeight)),
  );
  useLayoutEffect(() => {
    const target = element.current;
    if (!target) return;
    measure(target);
    const observer = new ResizeObserver(() => measure(target));
    observer.observe(target);
    return () => observer.disconnect();
  }, [element]);
  return value;
}
