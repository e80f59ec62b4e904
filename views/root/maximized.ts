import { useSyncExternalStore } from 'react';

/** A page isn't told, but no other window fills the whole screen. */
export const isMaximized = () =>
  window.outerWidth >= screen.availWidth && window.outerHeight >= screen.availHeight;

function onResize(listener: () => void) {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

export const useMaximized = () => useSyncExternalStore(onResize, isMaximized);
