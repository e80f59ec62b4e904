import { isDeepEqual } from 'util/deep-equal';
import { commonPart } from 'util/rect';
import type { NativeWindow } from '../native-window';
import type { Bounds } from '../types';
import type { BrowserWindow } from '../window';
import { Overlays, partLook } from './overlays';

/** Keeps the window of an embedded page over its place, and out of sight while it has none. */
export class Placement {
  /** In the order of their coming, each with what ends the stay. */
  private readonly hosts = new Map<BrowserWindow, () => void>();
  private shownIn: BrowserWindow | undefined;
  private wanted: Bounds = { x: 0, y: 0, width: 0, height: 0 };
  private placed: Bounds | null = null;
  private update: NodeJS.Immediate | undefined;

  private readonly overlays: Overlays;

  constructor(private readonly native: NativeWindow) {
    this.overlays = new Overlays(native);
  }

  attach(window: BrowserWindow) {
    if (window.destroyed) return;
    const follow = () => this.follow();
    const releases = [
      window.host.admit(follow),
      window.onStateChanged(follow),
      window.onClosed(() => this.detach(window)),
    ];
    // After the new stay has begun, so that the window has a guest throughout.
    this.detach(window);
    this.hosts.set(window, () => {
      for (const release of releases) release();
    });
  }

  detach(window: BrowserWindow) {
    this.hosts.get(window)?.();
    this.hosts.delete(window);
    this.follow();
  }

  setBounds(bounds: Bounds) {
    this.wanted = bounds;
    this.follow();
  }

  placeOverlay(window: BrowserWindow, bounds: Bounds) {
    this.overlays.set(window, bounds);
    this.follow();
  }

  focusHost() {
    this.shownIn?.focus();
  }

  release() {
    for (const window of [...this.hosts.keys()]) this.detach(window);
    clearImmediate(this.update);
    this.hide();
  }

  /** A host that is being shown must be on the screen first. */
  private follow() {
    clearImmediate(this.update);
    this.update = setImmediate(() => this.place());
  }

  private place() {
    const window = [...this.hosts.keys()].at(-1);
    if (window !== this.shownIn) this.hide();
    if (!window) return;

    const { bounds, visible, minimized } = window.state;
    // Nothing cuts off what would stand out of the host.
    const area = commonPart(this.wanted, { ...bounds, x: 0, y: 0 });
    if (area.width === 0 || area.height === 0) return this.hide();
    const place = { ...area, x: bounds.x + area.x, y: bounds.y + area.y };
    if (!isDeepEqual(place, this.placed)) this.native.setBounds(place);
    this.placed = place;

    if (!visible || minimized || !window.host.isFree(area)) return this.hide();
    if (!this.shownIn) {
      this.shownIn = window;
      this.native.setLook({ ...partLook, owner: window.frame.native.id });
      this.native.show();
    }
    this.overlays.show(place);
  }

  private hide() {
    const { shownIn, native } = this;
    // What it steps aside for wants the keys.
    if (native.state.focused && shownIn?.state.visible && !shownIn.state.minimized) shownIn.focus();
    this.overlays.hide();
    native.hide();
    this.shownIn = undefined;
    this.placed = null;
  }
}
