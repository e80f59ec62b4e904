import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import type { Settings } from 'engine/protocol';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { ProgramWindow, type WindowLook } from 'test/helpers/program-window';
import { windowId } from 'util/desktop/windows';
import { sleep } from 'util/time';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { ItemPart } from '../pictures/records.fixture';
import { pixelAt, type SentPicture, TestStudio } from '../pictures/studio.fixture';
import { switchOn } from './network-camera.fixture';
import type { CanvasSize } from './placeholders';

type Colour = 'red' | 'blue';

interface Row {
  name: string;
  type: string;
  settings: (colour: Colour) => Settings;
  /** Makes what the source shows, in that colour, or takes it away. Else the settings are all there is. */
  make?: (colour: Colour | null) => unknown;
  /** Only what was lost is asked for its size anew. */
  keepsSize?: boolean;
}

/** The engine looks once a second whether a file has changed. */
const noticedAfterMs = 1500;
const folder = makeFolder();
const place = (name: string) => join(folder, name);
const packed = { red: 0xff0000ff, blue: 0xffff0000 };
/** What comes back is seldom as large as it was. */
const sizes = { red: { width: 320, height: 180 }, blue: { width: 240, height: 120 } };
const sizeText = ({ width, height }: CanvasSize) => `${width}x${height}`;
let display: PrivateDisplay;
let studio: TestStudio;
let handle = 0;
let picture: SentPicture;
let shown = '';
/** What the program has been in between. */
const seen = new Set<string>();

/** As most programs save: the file is never there in part. */
const saved =
  (file: string, write: (path: string, colour: Colour) => void) => (colour: Colour | null) => {
    rmSync(place(file), { force: true });
    if (!colour) return;
    write(place(`new-${file}`), colour);
    renameSync(place(`new-${file}`), place(file));
  };

function drawPicture(path: string, colour: Colour) {
  const { width, height } = sizes[colour];
  const canvas = createCanvas(width, height);
  const context = canvas.getContext('2d');
  context.fillStyle = colour;
  context.fillRect(0, 0, width, height);
  writeFileSync(path, canvas.toBuffer('image/png'));
}

function film(path: string, colour: Colour) {
  const source = `color=${colour}:s=${sizeText(sizes[colour])}:r=30:d=2`;
  const command = ['-v', 'error', '-f', 'lavfi', '-i', source, '-pix_fmt', 'yuv420p', path];
  execFileSync('ffmpeg', command);
}

function opened(look: Omit<WindowLook, 'colour'>) {
  let window: ProgramWindow | undefined;
  return async (colour: Colour | null) => {
    window?.close();
    if (!colour) return;
    window = await ProgramWindow.open(display.name, {
      ...look,
      ...sizes[colour],
      colour: colour === 'red' ? 0xff0000 : 0x0000ff,
    });
  };
}

interface Sender {
  port: number;
  switchOff(): unknown;
}

/** Something on the network, which keeps its port. */
function served(open: (colour: Colour, port: number) => Promise<Sender>) {
  let sender: Sender | null = null;
  const kept = {
    port: 0,
    async make(colour: Colour | null) {
      await sender?.switchOff();
      sender = colour && (await open(colour, kept.port));
      kept.port = sender?.port ?? kept.port;
    },
  };
  return kept;
}

const filming = (colour: Colour, port: number) => switchOn(colour, sizeText(sizes[colour]), port);
const [webcam, networkCamera] = [served(filming), served(filming)];
const website = served(async (colour, port) => {
  const server: Server = createServer((_, response) => {
    response.setHeader('content-type', 'text/html').end(`<body style="background: ${colour}">`);
  });
  await new Promise<void>(resolve => server.listen(port, '127.0.0.1', resolve));
  const switchOff = () => {
    server.closeAllConnections();
    server.close();
  };
  return { port: (server.address() as AddressInfo).port, switchOff };
});
const mail = { windowClass: 'Mail', title: 'Inbox' };

const rows: Row[] = [
  {
    name: 'a colour',
    type: 'color_source',
    settings: colour => ({ color: packed[colour], ...sizes[colour] }),
  },
  {
    name: 'a text',
    type: 'text_gdiplus',
    settings: colour => ({
      ...{ read_from_file: true, file: place('text.txt'), color: packed[colour] },
      font: { size: 200 },
      ...{ extents: true, extents_cx: sizes[colour].width, extents_cy: sizes[colour].height },
    }),
    make: saved('text.txt', path => writeFileSync(path, '████')),
  },
  {
    name: 'a picture',
    type: 'image_source',
    settings: () => ({ file: place('picture.png') }),
    make: saved('picture.png', drawPicture),
  },
  {
    name: 'a slideshow',
    type: 'slideshow',
    settings: () => ({ files: [{ value: place('slides') }] }),
    make: colour => {
      rmSync(place('slides'), { recursive: true, force: true });
      if (!colour) return;
      mkdirSync(place('slides'));
      drawPicture(place('slides/1.png'), colour);
    },
  },
  {
    name: 'a film',
    type: 'ffmpeg_source',
    settings: () => ({ local_file: place('film.mp4'), looping: true }),
    make: saved('film.mp4', film),
  },
  {
    name: 'a camera on the network',
    type: 'ffmpeg_source',
    settings: () => ({
      is_local_file: false,
      input: `http://127.0.0.1:${networkCamera.port}/live.ts`,
    }),
    make: networkCamera.make,
    keepsSize: true,
  },
  {
    name: 'a camera',
    type: 'dshow_input',
    settings: () => ({ video_device_id: 'webcam' }),
    make: webcam.make,
  },
  {
    name: 'a page',
    type: 'browser_source',
    settings: colour => ({
      ...{ url: `http://127.0.0.1:${website.port}/`, ...sizes[colour], shutdown: true },
      reroute_audio: false,
    }),
    make: website.make,
  },
  {
    name: 'a window',
    type: 'screen_capture',
    settings: () => ({ capture_source_list: windowId({ number: 0, process: 0, ...mail }) }),
    make: opened(mail),
  },
  {
    name: 'a game',
    type: 'game_capture',
    settings: () => ({}),
    make: opened({ windowClass: 'Chess', isSteamGame: true }),
  },
];

beforeAll(async () => {
  display = await startDisplay('640x360');
  vi.stubEnv('DISPLAY', display.name);
  await webcam.make('red');
  const address = `http://127.0.0.1:${webcam.port}/live.ts`;
  studio = await TestStudio.open({ webcam: ['-i', address] });
  const next = await studio.watch();
  void (async () => {
    while (true) {
      picture = await next();
      shown = colourAt(60, 60);
      seen.add(shown);
    }
  })();
});
afterAll(async () => {
  await studio.close();
  for (const { make } of rows) await make?.(null);
  await display.stop();
  vi.unstubAllEnvs();
});

function colourAt(x: number, y: number) {
  const [red, green, blue] = pixelAt(picture, x, y);
  return Math.max(red, blue) < 150 || green > 100 ? 'nothing' : red > blue ? 'red' : 'blue';
}

const shows = (wanted: Colour | 'nothing') => eventually(() => expect(shown).toBe(wanted));

test.each(rows)('$name is shown as it is by then, and comes back when it was away', async row => {
  const put = async (colour: Colour) => {
    await row.make?.(colour);
    studio.input(handle, row.type, { ...row.settings(colour), capture_cursor: false });
  };
  const hasSize = (size: CanvasSize) =>
    eventually(() => expect(studio.sizeOf(handle)).toMatchObject(size));
  handle++;
  await put('red');
  studio.program(handle);
  await shows('red');
  studio.program(null);
  await shows('nothing');
  await put('blue');
  await sleep(noticedAfterMs);
  seen.clear();
  studio.program(handle);
  await shows('blue');
  expect([...seen]).not.toContain('red');
  if (!row.keepsSize) await hasSize(sizes.blue);

  if (row.make) {
    await row.make(null);
    await sleep(noticedAfterMs);
    studio.program(null);
    await shows('nothing');
    studio.program(handle);
    await sleep(noticedAfterMs);
    expect(shown).toBe('nothing');
    await put('red');
    await shows('red');
    await hasSize(sizes.red);
    await row.make(null);
  }
  studio.apply({ op: 'drop-source', handle });
});

/** Side by side. Gives the names of those of which nothing is to be seen. */
async function showTogether(chosen: Row[]) {
  studio.program(null);
  await shows('nothing');
  const [columns, scale] = [4, 0.25];
  const scene = ++handle;
  const items: ItemPart[] = [];
  for (const [index, { type, settings, make }] of chosen.entries()) {
    await make?.('red');
    studio.input(++handle, type, { ...settings('red'), capture_cursor: false });
    const [x, y] = [(index % columns) * 80, Math.floor(index / columns) * 45];
    items.push({ source: handle, scaleX: scale, scaleY: scale, x, y });
  }
  studio.scene(scene, items);
  studio.program(scene);
  const findMissing = () =>
    chosen.flatMap(({ name }, index) => {
      const { x = 0, y = 0 } = items[index];
      return colourAt(x + 20, y + 20) === 'nothing' ? name : [];
    });
  await eventually(() => expect(findMissing()).toEqual([]));
  return {
    findMissing,
    async stayFor(ms: number) {
      for (const end = Date.now() + ms; Date.now() < end; await sleep(20))
        expect(findMissing()).toEqual([]);
    },
    showAnew() {
      studio.program(null);
      studio.program(scene);
    },
  };
}

test('what is on air outlasts its file, also while that is written anew', async () => {
  const files: Record<string, string> = {
    'a text': 'text.txt',
    'a picture': 'picture.png',
    'a slideshow': 'slides/1.png',
  };
  const chosen = rows.filter(({ name }) => name in files);
  const { findMissing, stayFor, showAnew } = await showTogether(chosen);
  const paths = Object.values(files).map(place);
  const contents = paths.map(path => readFileSync(path));
  for (const part of [0, 0.5, 1]) {
    for (const [index, path] of paths.entries())
      writeFileSync(path, contents[index].subarray(0, contents[index].length * part));
    await stayFor(600);
  }
  await stayFor(noticedAfterMs);
  for (const { make } of chosen) await make?.(null);
  await stayFor(noticedAfterMs);
  showAnew();
  await eventually(() => expect(findMissing()).toEqual(Object.keys(files)));
  studio.program(null);
});

/** Whoever hears nothing from a sender for so long takes it for gone. */
const longestSilenceMs = 11_000;
const still = new Int32Array(new SharedArrayBuffer(4));

test.each([
  { what: 'stood still', pass: (ms: number) => void Atomics.wait(still, 0, 0, ms) },
  {
    what: 'was put forward',
    pass(ms: number) {
      const now = performance.now.bind(performance);
      vi.spyOn(performance, 'now').mockImplementation(() => now() + ms);
    },
  },
])('all stay on air when the engine $what for seconds', async ({ pass }) => {
  onTestFinished(() => void vi.restoreAllMocks());
  const { stayFor } = await showTogether(rows);
  pass(longestSilenceMs);
  await stayFor(5000);
  studio.program(null);
});
