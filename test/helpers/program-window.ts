import { listWindows, windowId } from 'util/desktop/windows';
import { XServer } from 'util/desktop/x-server';
import { sleep } from 'util/time';

export interface WindowLook {
  windowClass: string;
  title?: string;
  /** 0xRRGGBB. */
  colour: number;
  width?: number;
  height?: number;
  isSteamGame?: boolean;
}

/** The one window of another program, all in one colour. */
export class ProgramWindow {
  private constructor(
    readonly server: XServer,
    readonly number: number,
  ) {}

  /** Settled once the window manager has made it the active one. */
  static async open(display: string, look: WindowLook): Promise<ProgramWindow> {
    const { windowClass, title = '', colour, width = 160, height = 90 } = look;
    const server = await XServer.connect(display, () => {});
    const { client, root } = server;
    const window = new ProgramWindow(server, client.AllocID());
    const { number } = window;
    client.CreateWindow(number, root, 0, 0, width, height, 0, 0, 0, 0, { backgroundPixel: colour });
    window.write('WM_CLASS', `${windowClass.toLowerCase()}\0${windowClass}\0`);
    window.setTitle(title);
    if (look.isSteamGame) server.writeNumbers(number, 'STEAM_GAME', 'ATOM', [1]);
    client.MapWindow(number);
    await window.activate();
    return window;
  }

  /** As the list of windows to capture would have it now. */
  async id(): Promise<string> {
    const windows = await listWindows(this.server);
    return windowId(windows.find(({ number }) => number === this.number)!);
  }

  setTitle(title: string) {
    this.write('_NET_WM_NAME', title);
  }

  place(bounds: { x?: number; y?: number; width?: number; height?: number }) {
    this.server.client.ConfigureWindow(this.number, bounds);
  }

  /** Paints it anew. */
  setColour(backgroundPixel: number) {
    this.server.client.ChangeWindowAttributes(this.number, { backgroundPixel });
    this.server.client.ClearArea(this.number, 0, 0, 0, 0, 0);
  }

  fillScreen() {
    const { server, number } = this;
    server.ask(number, '_NET_WM_STATE', [1, server.atom('_NET_WM_STATE_FULLSCREEN'), 0, 2]);
  }

  async minimize() {
    const iconic = 3;
    this.server.ask(this.number, 'WM_CHANGE_STATE', [iconic]);
    await until('minimized', async () => {
      const [state] = await this.server.readNumbers(this.number, 'WM_STATE');
      return state === iconic;
    });
  }

  async activate() {
    const { server, number } = this;
    await until('active', async () => {
      const [active] = await server.readNumbers(server.root, '_NET_ACTIVE_WINDOW');
      if (active !== number) server.ask(number, '_NET_ACTIVE_WINDOW', [2, 0, 0]);
      return active === number;
    });
  }

  /** The program ends. */
  close() {
    this.server.client.terminate();
  }

  private write(name: 'WM_CLASS' | '_NET_WM_NAME', text: string) {
    const { server, number } = this;
    const string = 31;
    const type = name === 'WM_CLASS' ? string : server.atom('UTF8_STRING');
    server.client.ChangeProperty(0, number, server.atom(name), type, 8, [...Buffer.from(text)]);
  }
}

/** Without the test runner, which benchmarks don't have. */
async function until(state: string, isReached: () => Promise<boolean>) {
  for (let attempt = 0; !(await isReached()); attempt++) {
    if (attempt === 500) throw new Error(`The window did not become ${state}`);
    await sleep(20);
  }
}
