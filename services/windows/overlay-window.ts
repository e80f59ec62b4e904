import type { Bounds, Desktop } from 'shell/client/desktop';

/** A window of ours that its owner shows, places and ends. It takes orders at once. */
export interface OverlayWindow {
  windowId: string;
  show(): void;
  hide(): void;
  setBounds(bounds: Bounds): void;
  /** Nothing until it is open. */
  getBounds(): Bounds | undefined;
  destroy(): void;
}

export const overlayWindowOf = (desktop: Desktop, windowId: string): OverlayWindow => ({
  windowId,
  show: () => desktop.order(windowId, 'show'),
  hide: () => desktop.order(windowId, 'hide'),
  setBounds: bounds => desktop.order(windowId, 'placeByHand', bounds),
  getBounds: () => desktop.find(windowId)?.bounds,
  destroy: () => desktop.order(windowId, 'destroy'),
});
