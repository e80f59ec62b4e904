import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Cameras } from './cameras';

let root: string;

/** Stands in the place of ffmpeg, and lists for each device the file of its name. */
beforeEach(() => {
  root = makeFolder();
  const program = `#!/bin/sh\nfor last; do :; done\ncat "${root}$last" >&2\nexit 1\n`;
  writeFileSync(join(root, 'ffmpeg'), program, { mode: 0o755 });
  vi.stubEnv('PATH', `${root}:${process.env.PATH}`);
  for (const folder of ['dev/v4l/by-id', 'dev/v4l/by-path', 'sys/class/video4linux']) {
    mkdirSync(join(root, folder), { recursive: true });
  }
});
afterEach(() => vi.unstubAllEnvs());

type Rates = Record<string, number>;

/** As the system gives them for a USB device whose first interface is the camera's control. */
function describeUsb(formats: { raw: Rates; mjpeg: Rates }) {
  const interfaceOf = (number: number, subclass: number) => [
    9,
    4,
    number,
    0,
    1,
    14,
    subclass,
    0,
    0,
  ];
  const frame = (kind: number, size: string, rate: number) => {
    const bytes = Buffer.alloc(30);
    bytes.set([30, 0x24, kind, 1]);
    const [width, height] = size.split('x').map(Number);
    bytes.writeUInt16LE(width, 5);
    bytes.writeUInt16LE(height, 7);
    bytes.writeUInt32LE(Math.round(1e7 / rate), 21);
    return [...bytes];
  };
  const frames = (kind: number, rates: Rates) =>
    Object.entries(rates).flatMap(([size, rate]) => frame(kind, size, rate));
  return Buffer.from([
    ...[18, 1, ...Array(16).fill(0)],
    ...interfaceOf(0, 1),
    ...[13, 0x24, 1, ...Array(10).fill(0)],
    ...interfaceOf(1, 2),
    ...frames(5, formats.raw),
    ...frames(7, formats.mjpeg),
    // A second camera, for infrared.
    ...interfaceOf(2, 1),
    ...interfaceOf(3, 2),
    ...frames(5, { '1280x720': 60 }),
  ]);
}

function plugIn(name: string, raw: Rates, mjpeg: Rates, isUsb = true) {
  const device = join(root, 'sys/devices/usb1/1-2');
  const control = join(device, '1-2:1.0');
  const entry = join(root, 'sys/class/video4linux', name);
  for (const folder of [control, entry]) mkdirSync(folder, { recursive: true });
  if (isUsb) writeFileSync(join(device, 'descriptors'), describeUsb({ raw, mjpeg }));
  symlinkSync(control, join(entry, 'device'));
  writeFileSync(join(entry, 'name'), 'Camera\n');
  const list = (kind: string, rates: Rates) => `[v4l2] ${kind} : ${Object.keys(rates).join(' ')}\n`;
  const formats = [
    list('Raw       :     yuyv422 :           YUYV 4:2:2', raw),
    list('Compressed:       mjpeg :          Motion-JPEG', mjpeg),
  ];
  writeFileSync(join(root, 'dev', name), formats.join(''));
}

const fast = { '640x480': 30, '1280x720': 30, '1920x1080': 30 };

test.each<{ name: string; raw: Rates; mjpeg: string[]; isUsb?: boolean }>([
  {
    name: 'a webcam on USB 2',
    raw: { '640x480': 30, '1280x720': 10 },
    mjpeg: ['1280x720', '1920x1080', ''],
  },
  { name: 'a capture card on USB 3', raw: fast, mjpeg: [] },
  {
    name: 'one that does not tell its rates',
    raw: fast,
    isUsb: false,
    mjpeg: [...Object.keys(fast), ''],
  },
])('$name gives MJPEG where raw pictures would be slower', async ({ raw, mjpeg, isUsb }) => {
  plugIn('video0', raw, fast, isUsb);
  const cameras = new Cameras({}, '', root);
  expect((await cameras.list())[0].resolutions).toEqual(Object.keys(fast).reverse());
  for (const size of ['', ...Object.keys(fast)]) {
    const command = await cameras.find('/dev/video0', size);
    expect(command?.includes('mjpeg'), size).toBe(mjpeg.includes(size));
  }
  const again = await cameras.find('/dev/video0', '', { width: 640, height: 480 });
  expect(again?.includes('mjpeg'), 'with the size of its last picture').toBe(mjpeg.includes(''));
});

test('a camera is known by what it is, and the same after a restart while a twin is there', async () => {
  const link = (name: string, target: string) => {
    rmSync(join(root, 'dev/v4l', name), { force: true });
    symlinkSync(`../../${target}`, join(root, 'dev/v4l', name));
  };
  const start = () => new Cameras({}, join(root, 'cameras.json'), root);
  let cameras = start();
  const ids = async () => (await cameras.list()).map(({ id, place }) => `${place} ${id}`);
  const placeOf = async (id: string) => (await cameras.find(id, ''))?.at(-1);
  plugIn('video2', fast, fast);
  expect(await ids(), 'a system without lasting names').toEqual(['/dev/video2 /dev/video2']);
  link('by-id/usb-cheap', 'video2');
  link('by-path/socket-1', 'video2');
  expect(await ids()).toEqual(['/dev/video2 /dev/v4l/by-id/usb-cheap']);
  await vi.waitFor(() => expect(existsSync(join(root, 'cameras.json'))).toBe(true));

  cameras = start();
  plugIn('video0', fast, fast);
  link('by-id/usb-cheap', 'video0');
  link('by-path/socket-2', 'video0');
  expect(await ids()).toEqual([
    '/dev/video0 /dev/v4l/by-path/socket-2 (Camera)',
    '/dev/video2 /dev/v4l/by-id/usb-cheap',
  ]);
  expect(await placeOf('/dev/v4l/by-id/usb-cheap')).toBe('/dev/video2');
  expect(await placeOf('/dev/v4l/by-path/socket-2 (Camera)')).toBe('/dev/video0');
  writeFileSync(join(root, 'sys/class/video4linux/video0/name'), 'Bedroom\n');
  expect(await placeOf('/dev/v4l/by-path/socket-2 (Camera)')).toBeUndefined();
});

test('a camera that can not be opened yet is asked again, and one that gives no pictures is not', async () => {
  plugIn('video0', fast, fast);
  plugIn('video1', fast, fast);
  const [camera, other] = ['video0', 'video1'].map(name => join(root, 'dev', name));
  const formats = readFileSync(camera);
  writeFileSync(camera, 'Cannot open video device /dev/video0: Device or resource busy');
  writeFileSync(other, '/dev/video1: Immediate exit requested');
  const cameras = new Cameras({}, '', root);
  const places = async () => (await cameras.list()).map(({ place }) => place);
  expect(await places()).toEqual([]);
  expect(cameras.hasUnread).toBe(true);
  for (const path of [camera, other]) writeFileSync(path, formats);
  expect(await places()).toEqual(['/dev/video0']);
  expect(cameras.hasUnread).toBe(false);
});

test.each([
  { what: 'a phone', label: 'Phone', isOffered: true },
  { what: "the studio's own virtual webcam", label: 'Quillmarch Rirevur', isOffered: false },
])('once it sends, $what is offered: $isOffered', async ({ label, isOffered }) => {
  plugIn('video0', fast, fast);
  writeFileSync(join(root, 'sys/class/video4linux/video0/name'), label);
  const device = join(root, 'dev/video0');
  const formats = readFileSync(device);
  const send = (feed: string) =>
    writeFileSync(join(root, 'sys/class/video4linux/video0/format'), feed);
  send('');
  writeFileSync(device, '/dev/video0: Immediate exit requested');
  const cameras = new Cameras({}, '', root);
  expect(await cameras.list()).toEqual([]);
  send('YUYV:1280x720@30');
  writeFileSync(device, formats);
  expect(await cameras.list()).toHaveLength(isOffered ? 1 : 0);
});

test('the virtual webcam is no camera while it runs, nor afterwards', async () => {
  plugIn('video0', fast, fast);
  writeFileSync(join(root, 'sys/class/video4linux/video0/name'), 'Quillmarch Rirevur');
  const device = join(root, 'dev/video0');
  const formats = readFileSync(device);
  const cameras = new Cameras({}, '', root);
  for (const isRunning of [false, true, false]) {
    cameras.virtualPlace = isRunning ? '/dev/video0' : undefined;
    writeFileSync(device, isRunning ? formats : 'Not a video capture device');
    expect(await cameras.list(), `while it runs: ${isRunning}`).toEqual([]);
  }
});

test('a phone is known by its label, whatever number it gets', async () => {
  const serve = (name: string, label: string) => {
    plugIn(name, fast, fast);
    const entry = join(root, 'sys/class/video4linux', name);
    writeFileSync(join(entry, 'name'), label);
    writeFileSync(join(entry, 'format'), 'YUYV:1280x720@30');
  };
  serve('video2', 'Phone');
  const [{ id }] = await new Cameras({}, '', root).list();
  rmSync(join(root, 'sys/class/video4linux/video2'), { recursive: true });
  serve('video2', 'Tablet');
  serve('video4', 'Phone');
  const command = await new Cameras({}, '', root).find(id, '');
  expect(command?.at(-1)).toBe('/dev/video4');
});

test('a camera whose driver is silent keeps no other one away, and is asked again once it answers', async () => {
  for (const name of ['video0', 'video1']) plugIn(name, fast, fast);
  const device = join(root, 'dev/video1');
  const answer = readFileSync(device);
  rmSync(device);
  // Whoever reads it waits, and goes on waiting when its shell is killed.
  execFileSync('mkfifo', [device]);
  const cameras = new Cameras({}, '', root);
  const places = async () => (await cameras.list()).map(({ place }) => place);
  expect(await places()).toEqual(['/dev/video0']);
  const start = performance.now();
  expect(await places()).toEqual(['/dev/video0']);
  expect(performance.now() - start).toBeLessThan(2000);

  writeFileSync(device, '');
  rmSync(device);
  writeFileSync(device, answer);
  await eventually(async () => expect(await places()).toEqual(['/dev/video0', '/dev/video1']));
});
