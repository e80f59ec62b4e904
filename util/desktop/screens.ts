import type { Geometry } from 'x11';
import type { Area } from '../rect';
import { reply, type XServer } from './x-server';

/** The screens of the desktop, in pixels. "monitor:N" is the Nth of them, for shell and engine. */
export async function listScreens(server: XServer): Promise<Area[]> {
  const xinerama = await server.extension('xinerama').catch(() => null);
  const screens = xinerama ? await reply<Area[]>(done => xinerama.QueryScreens(done)) : [];
  // Monitors that mirror each other are one screen.
  const distinct = new Map(screens.map(screen => [JSON.stringify(screen), screen]));
  if (distinct.size > 0) return [...distinct.values()];
  // Some servers for remote desktops tell nothing of their screens.
  const { width, height } = await reply<Geometry>(done =>
    server.client.GetGeometry(server.root, done),
  );
  return [{ x: 0, y: 0, width, height }];
}
