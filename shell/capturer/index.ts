import { listScreens } from 'util/desktop/screens';
import { isWaylandSession } from 'util/desktop/wayland';
import { type ListedWindow, listWindows, ownWindowClass, windowId } from 'util/desktop/windows';
import { reply, XServer } from 'util/desktop/x-server';
import { sleep } from 'util/time';
import type { Geometry } from 'x11';
import { type CaptureRequest, type CaptureSource, chosenAtDesktop } from '../client/capturer';
import { findMissingPackages } from './missing-packages';
import { takeThumbnail, toIcon } from './pictures';

/** What was covered holds the pixels of other windows until its program has drawn it. */
const redrawMs = 150;
const viewable = 2;

/** The windows of other programs and the screens, each with a small picture. */
export async function listCaptureSources(
  display: string | undefined,
  { types, fetchWindowIcons = false }: CaptureRequest,
): Promise<CaptureSource[]> {
  if (!display) throw new Error('There is no display');
  // All that is taken of the server ends with this connection. Its errors are about closed windows.
  const server = await XServer.connect(display, () => {});
  try {
    return [
      ...(types.includes('window') ? await describeWindows(server, fetchWindowIcons) : []),
      ...(types.includes('screen') ? await findScreens(server) : []),
    ];
  } finally {
    server.client.terminate();
  }
}

const findScreens = async (server: XServer): Promise<CaptureSource[]> =>
  isWaylandSession()
    ? [{ id: chosenAtDesktop, name: 'Screen or window', missing: await findMissingPackages() }]
    : describeScreens(server);

async function describeScreens(server: XServer): Promise<CaptureSource[]> {
  const screens = await listScreens(server);
  const { depth } = await getGeometry(server, server.root);
  return Promise.all(
    screens.map(async (area, index) => ({
      id: area.names[0],
      names: area.names,
      name: `Screen ${index + 1}`,
      display_id: String(index + 1),
      thumbnail: await takeThumbnail(server, server.root, depth, area),
    })),
  );
}

async function describeWindows(server: XServer, withIcons: boolean): Promise<CaptureSource[]> {
  const all = await listWindows(server);
  const windows = all.filter(({ windowClass }) => windowClass !== ownWindowClass);
  // A redirected window is whole while it is covered or hangs over the screen's edge.
  const composite = await server.extension('composite');
  for (const { number } of windows) composite.RedirectWindow(number, composite.Redirect.Automatic);
  await sleep(redrawMs);

  const sources: CaptureSource[] = [];
  // One by one: the messages of all windows pass through this process in between.
  for (const window of windows) {
    const source = await describeWindow(server, window, withIcons).catch(() => null);
    if (source) sources.push(source);
  }
  return sources;
}

/** Rejects when the window has closed meanwhile. */
async function describeWindow(server: XServer, window: ListedWindow, withIcon: boolean) {
  const { number, title, windowClass } = window;
  const { width, height, depth } = await getGeometry(server, number);
  const thumbnail = await takeThumbnail(server, number, depth, { x: 0, y: 0, width, height });
  // Afterwards, because the picture of a window that is gone comes without an error.
  const { mapState } = await reply<{ mapState: number }>(done =>
    server.client.GetWindowAttributes(number, done),
  );
  return {
    id: windowId(window),
    name: title || windowClass,
    thumbnail: mapState === viewable ? thumbnail : undefined,
    appIcon: withIcon ? toIcon(await server.readProperty(number, '_NET_WM_ICON')) : undefined,
  };
}

const getGeometry = ({ client }: XServer, window: number) =>
  reply<Geometry>(done => client.GetGeometry(window, done));
