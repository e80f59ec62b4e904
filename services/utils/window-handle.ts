import { getServiceInstance } from 'services/core';
import type { WindowsService } from 'services/windows';

const getWindows = () => getServiceInstance<WindowsService>('WindowsService');

/** One of the two fixed windows, from any window or the worker. A message box takes its `windowId`. */
export const getWindowHandle = (windowId: 'main' | 'child') => ({
  windowId,
  /** On the screen; nothing until the window is open. */
  getBounds: () => getWindows().getWindowBounds(windowId),
  bringForward: () => getWindows().actions.setWindowOnTop(windowId),
});
