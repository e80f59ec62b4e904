import { useSyncExternalStore } from 'react';
import { watchWindow } from 'shell/client/window';

let fillsScreen = false;

/** Known once a view uses `useMaximized`. A full screen counts too. */
export const isMaximized = () => fillsScreen;

const follow = (listener: () => void) =>
  watchWindow(({ maximized, fullScreen }) => {
    fillsScreen = maximized || fullScreen;
    listener();
  });

export const useMaximized = () => useSyncExternalStore(follow, isMaximized);
