import { isDeepEqual } from 'util/deep-equal';
import { commonPart } from 'util/rect';
import type { NativeWindow } from '../native-window';
import type { Bounds } from '../types';
import type { BrowserWindow } from '../window';

/** The look of a window that is a part of another. */
export const partLook = {
  frame: false,
  resizable: false,
  maximizable: false,
  skipTaskbar: true,
  isPart: true,
};

/** Windows of ours that lie over an embedded page, and are seen only with it. */
export class Overlays {
  private readonly entries = new Map<BrowserWindow, { wanted: Bounds; placed?: Bounds }>();

  constructor(private readonly below: NativeWindow) {}

  /** In pixels of the page. It holds until the window closes. */
  set(window: BrowserWindow, wanted: Bounds) {
    if (window.destroyed) return;
    if (!this.entries.has(window)) window.onClosed(() => this.entries.delete(window));
    this.entries.set(window, { ...this.entries.get(window), wanted });
  }

  /** @param page Where it is on the screen. */
  show(page: Bounds) {
    for (const [{ frame }, entry] of this.entries) {
      const { native } = frame;
      const { wanted } = entry;
      const area = commonPart({ ...wanted, x: page.x + wanted.x, y: page.y + wanted.y }, page);
      if (area.width === 0 || area.height === 0) {
        native.hide();
        continue;
      }
      if (!isDeepEqual(area, entry.placed)) native.setBounds(area);
      entry.placed = area;
      if (native.state.visible) continue;
      native.setLook({ ...partLook, owner: this.below.id });
      native.show();
    }
  }

  hide() {
    for (const { frame } of this.entries.keys()) frame.native.hide();
  }
}
