import x11, { type Geometry } from 'x11';
import type { Area } from '../rect';
import { listMonitors, type Monitor } from './monitors';
import { reply, type XServer } from './x-server';

/** A screen of the desktop, in pixels. */
export interface Screen extends Area {
  /**
   * What settings may call it. First its own name, which outlasts every change of the desktop; last its
   * place, as "monitor:N". In between are the names of monitors that mirror it.
   */
  names: string[];
}

/** In the same order for shell and engine. */
export async function listScreens(server: XServer): Promise<Screen[]> {
  const areas = await listAreas(server);
  const monitors = await listMonitors(server).catch(() => []);
  const named = await Promise.all(
    monitors.map(async monitor => ({ monitor, name: await nameOf(server, monitor) })),
  );
  return areas.map((area, index) => ({
    ...area,
    names: [
      ...named.filter(({ monitor }) => isSame(monitor, area)).map(({ name }) => name),
      `monitor:${index}`,
    ],
  }));
}

export const findScreen = (screens: Screen[], wanted: string) =>
  screens.find(({ names }) => names.includes(wanted));

/** Tells of the screens before it settles, and after each change until the connection ends. */
export async function followScreens(server: XServer, onScreens: (screens: Screen[]) => void) {
  let latest = 0;
  const read = async () => {
    const turn = ++latest;
    const screens = await listScreens(server);
    // An answer that took longer than the next one is out of date.
    if (turn === latest) onScreens(screens);
  };
  server.watch(server.root, x11.eventMask.StructureNotify);
  server.onEvent(({ name }) => {
    // Screens can go while they are being described; then another event is on its way.
    if (name === 'ConfigureNotify' || name === 'RRScreenChangeNotify') read().catch(() => {});
  });
  const randr = await server.extension('randr').catch(() => null);
  randr?.SelectInput(server.root, randr.NotifyMask.ScreenChange);
  await read();
}

async function listAreas(server: XServer): Promise<Area[]> {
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

const isSame = (one: Area, other: Area) =>
  one.x === other.x &&
  one.y === other.y &&
  one.width === other.width &&
  one.height === other.height;

/** Of the output, and of what is plugged into it: another monitor there is another screen. */
async function nameOf(server: XServer, { name, outputs: [output] }: Monitor): Promise<string> {
  const [text, plugged] = await Promise.all([
    reply<string>(done => server.client.GetAtomName(name, done)),
    output === undefined ? '' : readIdentity(server, output),
  ]);
  return `monitor:${encodeURIComponent(text)}:${plugged}`;
}

/** The maker, the model, the serial number and the date of a monitor; empty when it tells nothing. */
async function readIdentity(server: XServer, output: number): Promise<string> {
  const randr = await server.extension('randr');
  const edid = server.atom('EDID');
  const { data } = await reply<{ data: Buffer }>(done =>
    randr.GetOutputProperty(output, edid, 0, 0, 32, false, false, done),
  );
  return data.subarray(8, 18).toString('hex');
}
