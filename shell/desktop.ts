import { commonPart, overlap } from 'util/rect';
import x11, {
  type Callback,
  type Crtc,
  type Monitors,
  type Output,
  type Resources,
  type ScreenResources,
  type XEvent,
} from 'x11';
import { Clipboard } from './clipboard';
import { DesktopWindow } from './desktop-window';
import { plainDisplay } from './plain-display';
import type { Bounds, ScreenDisplay } from './types';
import { reply, XServer } from './x-server';

/** What the browser's protocol lacks: screens, and windows as the window manager sees them. */
export class Desktop {
  displays: ScreenDisplay[] = [];
  readonly clipboard: Clipboard;

  private readonly displayListeners = new Set<() => void>();
  private readonly windows = new Map<number, DesktopWindow>();
  /** Parent of windows that were never shown. It is never shown itself. */
  private readonly holder: number;
  private activeWindow = 0;
  /** What the numbers of all windows of the browser have in common. */
  private browserNumber: number | null = null;
  private claim: { process: number; resolve(window: DesktopWindow): void } | null = null;

  private constructor(
    private readonly server: XServer,
    private readonly monitors: Monitors,
    private readonly resources: Resources,
    /** Pixels of the screen for one of a page. */
    readonly scaleFactor: number,
  ) {
    const { client, root } = server;
    this.holder = client.AllocID();
    client.CreateWindow(this.holder, root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: true });
    this.clipboard = new Clipboard(server, this.holder);
    // What an event is about can be gone by the time that we ask for it.
    server.onEvent(event => this.receive(event).catch(() => {}));
    server.watch(root, x11.eventMask.SubstructureNotify | x11.eventMask.PropertyChange);
    monitors.SelectInput(root, monitors.NotifyMask.ScreenChange);
  }

  static async connect(display: string, log: (message: string) => void): Promise<Desktop> {
    const server = await XServer.connect(display, log);
    const extension = <T>(name: string) =>
      reply<T>(done => server.client.require(name, done as Callback<never>));
    const [monitors, resources, settings] = await Promise.all([
      extension<Monitors>('randr'),
      extension<Resources>('res'),
      server.readProperty(server.root, 'RESOURCE_MANAGER'),
    ]);
    const dotsPerInch = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(settings.toString())?.[1] ?? 96);
    const desktop = new Desktop(server, monitors, resources, dotsPerInch / 96);
    await desktop.readDisplays();
    return desktop;
  }

  close() {
    this.server.client.close();
  }

  onDisplaysChanged(listener: () => void) {
    this.displayListeners.add(listener);
    return () => this.displayListeners.delete(listener);
  }

  /**
   * The next window that the process opens. It is held back before anybody sees it, and appears in
   * its right place, frame and content when it is shown.
   */
  claimWindow(process: number): Promise<DesktopWindow> {
    return new Promise(resolve => {
      this.claim = { process, resolve };
    });
  }

  async cursorPosition() {
    const { client, root } = this.server;
    const pointer = await reply<{ rootX: number; rootY: number }>(done =>
      client.QueryPointer(root, done),
    );
    return { x: pointer.rootX / this.scaleFactor, y: pointer.rootY / this.scaleFactor };
  }

  private async receive(event: XEvent) {
    if (event.name === 'CreateNotify') await this.take(event);
    else if (event.name === 'DestroyNotify') this.windows.delete(event.wid1);
    else if (event.name === 'RRScreenChangeNotify') await this.readDisplays();
    else if (event.wid !== this.server.root) {
      this.windows.get(event.wid)?.refresh(this.activeWindow);
    } else if (event.name === 'PropertyNotify') {
      if (event.atom === this.server.atom('_NET_WORKAREA')) await this.readDisplays();
      if (event.atom === this.server.atom('_NET_ACTIVE_WINDOW')) await this.readActiveWindow();
    }
  }

  private async take({ wid, overrideRedirect, width, height }: XEvent) {
    const { claim } = this;
    // The browser also makes small windows for its own use, and menus.
    if (!claim || overrideRedirect || (width === 10 && height === 10)) return;
    const { client, resourceMask } = this.server;
    const number = (wid & ~resourceMask) >>> 0;
    if (this.browserNumber === null) {
      if ((await this.processOf(wid)) !== claim.process || this.claim !== claim) return;
      this.browserNumber = number;
    }
    if (this.browserNumber !== number) return;
    this.claim = null;
    client.ReparentWindow(wid, this.holder, 0, 0);
    this.server.watch(wid, x11.eventMask.StructureNotify | x11.eventMask.PropertyChange);
    const window = new DesktopWindow(this.server, wid, this.scaleFactor);
    this.windows.set(wid, window);
    claim.resolve(window);
  }

  private async processOf(window: number): Promise<number | undefined> {
    const client = { client: window, mask: this.resources.ClientIdMask.LocalClientPID };
    const [owner] = await reply<{ value: number[] }[]>(done =>
      this.resources.QueryClientIds([client], done),
    );
    return owner?.value[0];
  }

  private async readActiveWindow() {
    [this.activeWindow] = await this.server.readNumbers(this.server.root, '_NET_ACTIVE_WINDOW');
    for (const window of this.windows.values()) window.refresh(this.activeWindow);
  }

  private async readDisplays() {
    const { root } = this.server;
    const { monitors } = this;
    const [screen, [left, top, areaWidth, areaHeight]] = await Promise.all([
      reply<ScreenResources>(done => monitors.GetScreenResourcesCurrent(root, done)),
      this.server.readNumbers(root, '_NET_WORKAREA'),
    ]);
    const time = screen.config_timestamp;
    const displays = await Promise.all(
      screen.outputs.map(async (id): Promise<ScreenDisplay | null> => {
        const output = await reply<Output>(done => monitors.GetOutputInfo(id, time, done));
        if (!output.crtc) return null;
        const shown = await reply<Crtc>(done => monitors.GetCrtcInfo(output.crtc, time, done));
        const mode = screen.modeinfos.find(({ id }) => id === shown.mode);
        const bounds = { x: shown.x, y: shown.y, width: shown.width, height: shown.height };
        // The window manager tells one area for all screens together, if any, and some leave screens out.
        const area = { x: left, y: top, width: areaWidth, height: areaHeight };
        return {
          id,
          bounds: this.toPage(bounds),
          workArea: this.toPage(overlap(bounds, area) > 0 ? commonPart(bounds, area) : bounds),
          scaleFactor: this.scaleFactor,
          refreshRate: mode ? Math.round(mode.dot_clock / (mode.h_total * mode.v_total)) || 60 : 60,
          rotation: Math.log2(shown.rotation & 15) * 90,
          internal: /^(eDP|LVDS|DSI)/.test(output.name),
        };
      }),
    );
    const before = JSON.stringify(this.displays);
    this.displays = displays.filter(display => display !== null);
    // Some servers for remote desktops know no outputs.
    if (this.displays.length === 0) this.displays = [await this.wholeScreen()];
    if (before !== JSON.stringify(this.displays)) {
      for (const listener of [...this.displayListeners]) listener();
    }
  }

  private async wholeScreen(): Promise<ScreenDisplay> {
    const { client, root } = this.server;
    const size = await reply<{ width: number; height: number }>(done =>
      client.GetGeometry(root, done),
    );
    const bounds = this.toPage({ x: 0, y: 0, ...size });
    return { ...plainDisplay, bounds, workArea: bounds, scaleFactor: this.scaleFactor };
  }

  private toPage({ x, y, width, height }: Bounds): Bounds {
    const [left, top, wide, high] = [x, y, width, height].map(value =>
      Math.round(value / this.scaleFactor),
    );
    return { x: left, y: top, width: wide, height: high };
  }
}
