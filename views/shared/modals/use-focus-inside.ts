import { useEffect, useRef, useState } from 'react';

/**
 * For a dialog that is there only while it is open: who had the focus before gets it back at the end.
 * Whoever has gone on elsewhere in the meantime, as during an upload, stays there.
 */
export function useFocusBack() {
  const [before] = useState(document.activeElement);
  useEffect(
    () => () => {
      const isLost = document.activeElement === document.body;
      if (isLost && before instanceof HTMLElement) before.focus({ preventScroll: true });
    },
    [before],
  );
}

/** The same, and the element with this reference gets the focus. */
export function useFocusInside<T extends HTMLElement>() {
  useFocusBack();
  const first = useRef<T>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    // The kit makes and shows a dialog in several steps, and nothing hidden takes the focus.
    const focusWhenShown = () => {
      if (first.current?.checkVisibility()) first.current.focus();
      else timer = setTimeout(focusWhenShown);
    };
    focusWhenShown();
    return () => clearTimeout(timer);
  }, []);
  return first;
}
