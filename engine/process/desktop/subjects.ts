import type { Size } from 'util/cover-box';
import { findScreen, followScreens, listScreens } from 'util/desktop/screens';
import { reply, XServer } from 'util/desktop/x-server';
import { Mutex } from 'util/mutex';
import type { Area } from 'util/rect';
import x11, { type Geometry } from 'x11';
import type { FetchedPixels, PixelFetcher } from './pixel-fetcher';

/** What was covered or minimized holds the pixels of other windows until its program has drawn it. */
const redrawMs = 100;
/** The class of windows that clicks go to and nobody sees. */
const inputOnly = 2;

/** What a capture looks at. All that it took of the server ends with the connection. */
export interface Subject {
  /** Whose changes are those of the subject. */
  readonly window: number;
  /** Null while it isn't there. */
  area: Area | null;
  /** Null when it can't be seen just now. */
  fetch(fetcher: PixelFetcher, area: Area): Promise<FetchedPixels | null>;
  /** Where its corner is on the desktop. Null while the pointer is over something else there. */
  pointedCorner(area: Area): Promise<{ x: number; y: number } | null>;
}

export type OpenSubject = (server: XServer) => Promise<Subject>;

export const screenSubject =
  (name: string): OpenSubject =>
  async server => {
    const subject: Subject = {
      window: server.root,
      area: null,
      // Fails while the screens are being changed.
      fetch: (fetcher, area) => fetcher.fetch(server.root, area).catch(() => null),
      pointedCorner: async area => area,
    };
    await followScreens(server, screens => {
      subject.area = findScreen(screens, name) ?? null;
    });
    return subject;
  };

/** The window is redirected, so that it is whole while it is covered or hangs over the screen's edge. */
export const windowSubject =
  (window: number): OpenSubject =>
  async server => {
    const { client } = server;
    const composite = await server.extension('composite');
    const pixmap = client.AllocID();
    let drawnAt = performance.now() + redrawMs;
    /** Mostly the frame that the window manager has given it. */
    let parent = 0;
    /** Some games keep the pointer on themselves by a window over them that can't be seen. */
    const keepsPointer = async () => {
      const [{ child }, [active]] = await Promise.all([
        reply<{ child: number }>(done => client.QueryPointer(server.root, done)),
        server.readNumbers(server.root, '_NET_ACTIVE_WINDOW'),
      ]);
      if (!child || active !== window) return false;
      const { klass } = await reply<{ klass: number }>(done =>
        client.GetWindowAttributes(child, done),
      );
      return klass === inputOnly;
    };
    const subject: Subject = {
      window,
      area: null,
      async fetch(fetcher, area) {
        // The window gets new pixels with each size, and has none while it is minimized.
        composite.NameWindowPixmap(window, pixmap);
        const fetching = fetcher.fetch(pixmap, area).catch(() => null);
        client.FreePixmap(pixmap);
        const pixels = await fetching;
        return performance.now() < drawnAt ? null : pixels;
      },
      async pointedCorner() {
        const [{ child }, { destX, destY }] = await Promise.all([
          reply<{ child: number }>(done => client.QueryPointer(parent, done)),
          reply<{ destX: number; destY: number }>(done =>
            client.TranslateCoordinates(window, server.root, 0, 0, done),
          ),
        ]);
        const isPointedAt = child === window || (await keepsPointer());
        return isPointedAt ? { x: destX, y: destY } : null;
      },
    };
    const measure = ({ width, height, borderWidth }: Omit<Geometry, 'depth'>) => {
      subject.area = { x: borderWidth, y: borderWidth, width, height };
    };
    server.watch(window, x11.eventMask.StructureNotify);
    server.onEvent(event => {
      if (event.name === 'ConfigureNotify') measure(event);
      if (event.name === 'ReparentNotify') ({ parent } = event);
      if (event.name === 'MapNotify') drawnAt = performance.now() + redrawMs;
      // The next window of that number is another program's.
      if (event.name === 'DestroyNotify') drawnAt = Number.POSITIVE_INFINITY;
    });
    composite.RedirectWindow(window, composite.Redirect.Automatic);
    measure(await reply<Geometry>(done => client.GetGeometry(window, done)));
    ({ parent } = await reply<{ parent: number }>(done => client.QueryTree(window, done)));
    return subject;
  };

/** A collection can hold a hundred captures, and the X server has few connections for all programs together. */
const measuring = new Mutex();

/** Without a look at its pictures. Null for what isn't there. */
const measure = (ask: (server: XServer) => Promise<Size | undefined>): Promise<Size | null> =>
  measuring.do(async () => {
    const display = process.env.DISPLAY;
    const server = display && (await XServer.connect(display, () => {}).catch(() => null));
    if (!server) return null;
    const size = await ask(server).catch(() => null);
    server.client.terminate();
    return size ?? null;
  });

export const screenSize = (name: string) =>
  measure(async server => findScreen(await listScreens(server), name));

export const windowSize = (window: number) =>
  measure(server => reply<Geometry>(done => server.client.GetGeometry(window, done)));
