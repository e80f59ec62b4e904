import { useCallback, useEffect, useState } from 'react';

/**
 * For a dialog that is there only while it is open. The element with this reference gets the focus;
 * who had it before gets it back at the end.
 */
export function useFocusInside<T extends HTMLElement>() {
  const [before] = useState(document.activeElement);
  useEffect(
    () => () => {
      if (before instanceof HTMLElement) before.focus();
    },
    [before],
  );
  // The kit shows a dialog a moment after it has made it, and nothing hidden takes the focus.
  return useCallback((element: T | null) => {
    const timer = setTimeout(() => element?.focus());
    return () => clearTimeout(timer);
  }, []);
}
