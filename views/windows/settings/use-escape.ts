import { useEffect, useEffectEvent } from 'react';

/** Lists and boxes that close with the key themselves. */
const openLayers = '[role=combobox][aria-expanded=true], [role=dialog]';

/** Runs on Escape, unless something in the window takes the key. */
export function useEscape(run: () => void) {
  const onEscape = useEffectEvent(run);
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    let isTaken = false;
    const look = () => {
      isTaken = [...document.querySelectorAll(openLayers)].some(layer => layer.checkVisibility());
    };
    // By the time that the key has passed them, they are closed.
    addEventListener('keydown', look, { capture: true, signal });
    const onKeyDown = ({ key, isComposing, defaultPrevented }: KeyboardEvent) => {
      if (key === 'Escape' && !isComposing && !defaultPrevented && !isTaken) onEscape();
    };
    addEventListener('keydown', onKeyDown, { signal });
    return () => listening.abort();
  }, []);
}
