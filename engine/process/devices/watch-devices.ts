import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { virtualCameraLabel } from 'engine/protocol';

const lookEveryMs = 2000;

const cameraFolder = '/sys/class/video4linux';

/** What a program sends that stands in for a camera, as for a phone: empty until it begins. Null for a real one. */
export async function readFeed(device: string) {
  const read = (name: string) => readFile(join(device, name), 'utf8').catch(() => null);
  const name = await read('name');
  // The studio's own virtual webcam is none for its scenes.
  return name?.includes(virtualCameraLabel) ? null : read('format');
}

/** What the system itself has: a look at it costs nothing. */
async function readHardware(): Promise<string> {
  const [cards, cameras] = await Promise.all([
    readFile('/proc/asound/cards', 'utf8').catch(() => ''),
    readdir(cameraFolder).catch(() => []),
  ]);
  const feeds = await Promise.all(cameras.map(name => readFeed(join(cameraFolder, name))));
  return [cards, ...cameras, ...feeds].join('\n');
}

/** Says when something was plugged in or out. Listing it starts commands, and each of those costs a frame. */
export async function watchDevices(onChange: () => void) {
  let last = await readHardware();
  let hadChanged = false;
  setInterval(async () => {
    const hardware = await readHardware();
    const hasChanged = hardware !== last;
    // A device takes a moment before it can be opened: it is asked for once more.
    if (hasChanged || hadChanged) onChange();
    [last, hadChanged] = [hardware, hasChanged];
  }, lookEveryMs).unref();
}
