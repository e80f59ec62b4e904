import { type ListedWindow, readWindow } from 'util/desktop/windows';
import { type AtomName, XServer } from 'util/desktop/x-server';
import x11, { type XEvent } from 'x11';

const concerned: AtomName[] = [
  '_NET_ACTIVE_WINDOW',
  '_NET_CLIENT_LIST',
  '_NET_WM_NAME',
  '_NET_WM_STATE',
  'STEAM_GAME',
  'WM_CLASS',
  'WM_NAME',
];
/** Some programs write their frame rate into their title. */
const gatherMs = 50;

interface WindowListener {
  onChange(): void;
  /** From now on the number may be another program's. */
  onClosed(number: number): void;
}

/** The windows of the desktop, kept current for as long as someone listens. */
export class DesktopWindows {
  all: ListedWindow[] = [];
  active: ListedWindow | undefined;
  private readonly listeners = new Set<WindowListener>();
  private server: XServer | null = null;
  private isConnecting = false;
  private timer: NodeJS.Timeout | null = null;
  /** While the windows were being read. */
  private readonly closedMeanwhile = new Set<number>();

  listen(listener: WindowListener): () => void {
    this.listeners.add(listener);
    if (!this.server && !this.isConnecting) void this.connect();
    return () => {
      this.listeners.delete(listener);
      if (this.listeners.size === 0) this.disconnect();
    };
  }

  /** Without a display there are no windows. */
  private async connect() {
    const display = process.env.DISPLAY;
    if (!display) return;
    this.isConnecting = true;
    const server = await XServer.connect(display, () => {}).catch(() => null);
    this.isConnecting = false;
    if (!server) return;
    this.server = server;
    if (this.listeners.size === 0) return this.disconnect();
    server.onEvent(event => this.receive(server, event));
    server.watch(server.root, x11.eventMask.PropertyChange);
    await this.read(server);
  }

  private disconnect() {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
    this.server?.client.terminate();
    this.server = null;
    this.all = [];
    this.active = undefined;
  }

  private receive(server: XServer, { name, wid, atom }: XEvent) {
    if (server !== this.server) return;
    if (name === 'DestroyNotify') {
      this.closedMeanwhile.add(wid);
      this.all = this.all.filter(window => window.number !== wid);
      if (this.active?.number === wid) this.active = undefined;
      for (const listener of this.listeners) listener.onClosed(wid);
    } else if (name === 'PropertyNotify' && concerned.some(each => server.atom(each) === atom)) {
      this.timer ??= setTimeout(() => {
        this.timer = null;
        void this.read(server);
      }, gatherMs);
    }
  }

  private async read(server: XServer) {
    const [numbers, [active]] = await Promise.all([
      server.readNumbers(server.root, '_NET_CLIENT_LIST'),
      server.readNumbers(server.root, '_NET_ACTIVE_WINDOW'),
    ]);
    this.closedMeanwhile.clear();
    // Watched before they are read, so that none can close unnoticed.
    const { PropertyChange, StructureNotify } = x11.eventMask;
    for (const number of numbers) server.watch(number, PropertyChange | StructureNotify);
    const windows = await Promise.all(numbers.map(number => readWindow(server, number)));
    if (server !== this.server) return;
    this.all = windows
      .filter(window => window !== null)
      .filter(window => !this.closedMeanwhile.has(window.number));
    this.active = this.all.find(window => window.number === active);
    for (const listener of this.listeners) listener.onChange();
  }
}
