import type { RefCallback } from 'react';

function mark(clipId: string | undefined, isHovered: boolean) {
  if (clipId === undefined) return;
  for (const element of document.querySelectorAll(`[data-clip-id="${CSS.escape(clipId)}"]`)) {
    element.classList.toggle('highlighted', isHovered);
  }
}

function followPointer(container: HTMLElement | null) {
  if (!container) return;
  let hovered: string | undefined;
  function onPointer({ target }: Event) {
    const clipId = (target as Element).closest<HTMLElement>('[data-clip-id]')?.dataset.clipId;
    if (clipId === hovered) return;
    mark(hovered, false);
    mark(clipId, true);
    hovered = clipId;
  }
  const listening = new AbortController();
  for (const type of ['mousemove', 'mouseleave']) {
    container.addEventListener(type, onPointer, { passive: true, signal: listening.signal });
  }
  return () => listening.abort();
}

/** For the container of clips: all that shows the clip under the pointer gets the class "highlighted", without a rendering. */
export const useOptimizedHover = (): RefCallback<HTMLElement> => followPointer;
