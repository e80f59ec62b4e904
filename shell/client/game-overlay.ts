import type { GameOverlay } from '../game-overlay';
import { getIpc } from './ipc';

/** A window of ours, or an embedded page without a host. It may still be on its way. */
export type OverlayHandle = { windowId: string } | { pageId: string };

export type OverlayOrders = Omit<GameOverlay, 'addHWND'> & {
  addHWND(handle: OverlayHandle): number;
};

const order =
  <Name extends keyof OverlayOrders>(name: Name) =>
  (...args: Parameters<OverlayOrders[Name]>) =>
    getIpc().invoke<Awaited<ReturnType<OverlayOrders[Name]>> | undefined>(
      'game-overlay',
      name,
      args,
    );

/** The shell's overlay as the worker reaches it. Without a display nothing happens or is answered. */
export const gameOverlay = {
  start: order('start'),
  getStatus: order('getStatus'),
  addHWND: order('addHWND'),
  setPosition: order('setPosition'),
  setTransparency: order('setTransparency'),
  setVisibility: order('setVisibility'),
  show: order('show'),
  hide: order('hide'),
  stop: order('stop'),
};
