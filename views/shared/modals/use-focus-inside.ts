import { useEffect, useRef, useState } from 'react';

/**
 * For a dialog that is there only while it is open. The element with this reference gets the focus;
 * who had it before gets it back at the end.
 */
export function useFocusInside<T extends HTMLElement>() {
  const [before] = useState(document.activeElement);
  const first = useRef<T>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    // The kit makes and shows a dialog in several steps, and nothing hidden takes the focus.
    const focusWhenShown = () => {
      if (first.current?.checkVisibility()) first.current.focus();
      else timer = setTimeout(focusWhenShown);
    };
    focusWhenShown();
    return () => {
      clearTimeout(timer);
      if (before instanceof HTMLElement) before.focus();
    };
  }, [before]);
  return first;
}
