import { readdir, readFile } from 'node:fs/promises';

const lookEveryMs = 2000;
const askEveryMs = 60_000;

/** What the system itself has: a look at it costs nothing. */
async function readHardware(): Promise<string> {
  const [cards, cameras] = await Promise.all([
    readFile('/proc/asound/cards', 'utf8').catch(() => ''),
    readdir('/sys/class/video4linux').catch(() => []),
  ]);
  return [cards, ...cameras].join('\n');
}

/**
 * Says when devices may have come or gone: soon for what is plugged in, later for those that only
 * the sound system knows. Listing them starts commands, and each of those costs a frame.
 */
export async function watchDevices(onChange: () => void) {
  let last = await readHardware();
  let next = performance.now() + askEveryMs;
  setInterval(async () => {
    const hardware = await readHardware();
    const now = performance.now();
    if (hardware === last && now < next) return;
    // The sound system takes a moment to offer what was plugged in: it is asked once more.
    next = now + (hardware === last ? askEveryMs : lookEveryMs);
    last = hardware;
    onChange();
  }, lookEveryMs).unref();
}
