import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';

export const frameRate = 30;
/** The green mark of a picture has so many places between its red and its blue one. */
export const places = 36;

const [width, height] = [1280, 720];
const samplesAPiece = 480;
const flashMs = 200;
/** The marks lie in the middle row of a canvas of 1080. */
const band = { top: 500, bottom: 580 };
const markWidth = 32;

/** Planar 4:2:0: a moving pattern, white at the top during a flash, and the three marks. */
function drawPicture(place: number, isFlash: boolean) {
  const picture = Buffer.alloc(width * height * 1.5, 128);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const wave = Math.sin(x / 23 + (place * 2 * Math.PI) / places) * Math.cos(y / 17);
      picture[y * width + x] = isFlash && y < 480 ? 235 : 60 + 30 * wave;
    }
  }
  const mark = (at: number, [brightness, blue, red]: number[]) => {
    for (let y = band.top; y < band.bottom; y++) {
      const start = y * width + (at + 2) * markWidth;
      picture.fill(brightness, start, start + markWidth);
      const colours = width * height + (y >> 1) * (width / 2) + ((at + 2) * markWidth) / 2;
      picture.fill(blue, colours, colours + markWidth / 2);
      const reds = colours + (width * height) / 4;
      picture.fill(red, reds, reds + markWidth / 2);
    }
  };
  mark(-1, [81, 90, 240]);
  mark(place, [145, 54, 34]);
  mark(places, [41, 240, 110]);
  return picture;
}

/** The head of a file of one channel of floats. Without one, ffmpeg reads pieces far longer than a microphone's. */
function endlessWave() {
  const head = Buffer.from(`RIFF....WAVEfmt ${'.'.repeat(20)}data....`);
  const words = {
    4: 2 ** 31,
    16: 16,
    20: 3 | (1 << 16),
    24: 48_000,
    28: 192_000,
    32: 4 | (32 << 16),
    40: 2 ** 31,
  };
  for (const [at, word] of Object.entries(words)) head.writeUInt32LE(word, Number(at));
  return head;
}

/** Sends each piece in its time, counted from `start`, to whoever connects. */
async function feed(
  start: number,
  everyMs: number,
  piece: (count: number) => Uint8Array,
  head?: Buffer,
) {
  const server = createServer((socket: Socket) => {
    let count = Math.ceil((performance.now() - start) / everyMs);
    const timer = setInterval(() => {
      while (start + count * everyMs <= performance.now()) socket.write(piece(count++));
    }, 1);
    socket.setNoDelay();
    if (head) socket.write(head);
    socket.on('error', () => {}).on('close', () => clearInterval(timer));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = `tcp://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // As fast as they come: they are live already.
  const input = (format: string[]) => [
    '-readrate',
    '1000',
    '-probesize',
    '32',
    ...format,
    '-i',
    address,
  ];
  return { input, close: () => server.close() };
}

/** A webcam and a microphone whose frames are sent from here, with a flash and a beep in each second. */
export async function startFedDevices() {
  const pictures = [false, true].map(isFlash =>
    Array.from({ length: places }, (_, place) => drawPicture(place, isFlash)),
  );
  const start = performance.now();
  const sent: { place: number; time: number }[] = [];
  const webcam = await feed(start, 1000 / frameRate, count => {
    const place = count % places;
    sent.push({ place, time: performance.timeOrigin + performance.now() });
    return pictures[Number((count % frameRate) * (1000 / frameRate) < flashMs)][place];
  });
  // A piece is complete when its time is over.
  const microphone = await feed(
    start,
    samplesAPiece / 48,
    count => {
      const samples = Float32Array.from({ length: samplesAPiece }, (_, index) => {
        const ms = ((count - 1) * samplesAPiece + index) / 48;
        return ms % 1000 < flashMs ? 0.5 * Math.sin(2 * Math.PI * ms) : 0;
      });
      return new Uint8Array(samples.buffer);
    },
    endlessWave(),
  );
  return {
    /** When each picture went in, by the time of day. */
    sent,
    devices: {
      webcam: webcam.input(['-f', 'rawvideo', '-s', `${width}x${height}`, '-r', `${frameRate}`]),
      microphone: microphone.input([
        '-f',
        'wav',
        '-ignore_length',
        '1',
        '-max_size',
        `${samplesAPiece * 4}`,
      ]),
    },
    close() {
      webcam.close();
      microphone.close();
    },
  };
}
