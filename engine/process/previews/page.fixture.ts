/*
 * Plays the part of a page for the preview server. `connectPage` opens the socket; `watchDisplay`
 * takes the path from its first message, requests the pictures there over HTTP and names the
 * display on the socket. `fillFrom` cuts the endless answer into headers and pixels.
 */
import { get, type IncomingMessage } from 'node:http';
import { WebSocket } from 'ws';

export interface SentPicture {
  width: number;
  height: number;
  time: number;
  pixels: Buffer;
}

const headerBytes = 16;
const origin = 'http://studio.localhost';

export const connectPage = (port: number, secret: string, from = origin) =>
  new WebSocket(`ws://127.0.0.1:${port}`, secret, { origin: from });

/** Shows a display as a page does. Each picture is acknowledged by the function that comes with it. */
export async function watchDisplay(
  socket: WebSocket,
  display: string,
  onPicture: (picture: SentPicture, acknowledge: () => void) => void,
) {
  // Call this before the first message arrives, as an event that nobody listens to is lost.
  const path = await new Promise((resolve, reject) => {
    socket.once('message', data => resolve(String(data)));
    socket.once('error', reject);
  });
  const address = new URL(`${path}`, socket.url.replace('ws:', 'http:'));
  get(address, { headers: { origin } }, async pictures => {
    const header = Buffer.alloc(headerBytes);
    const read = fillFrom(pictures);
    while (await read(header)) {
      const [width, height] = [header.readUInt32LE(0), header.readUInt32LE(4)];
      // New memory for each picture, so `onPicture` may keep it; the header is reused.
      const pixels = Buffer.allocUnsafe(width * height * 4);
      if (!(await read(pixels))) return;
      const picture = { width, height, time: header.readDoubleLE(8), pixels };
      // The server stops at two unacknowledged pictures, so a test can stall it by not calling
      // this.
      onPicture(picture, () => socket.send('{}'));
    }
  });
  socket.send(JSON.stringify({ display, scaleFactor: 1 }));
}

/** False once the engine has ended the pictures, as it does when the socket closes. */
function fillFrom(pictures: IncomingMessage): (target: Buffer) => Promise<boolean> {
  const parts = pictures[Symbol.asyncIterator]();
  let rest: Buffer = Buffer.alloc(0);
  return async target => {
    let filled = 0;
    while (filled < target.length) {
      // Chunks don't match pictures: of 100 bytes, a header takes 16 and the other 84 wait for the
      // next call.
      if (rest.length === 0) {
        const next = await parts.next().catch(() => null);
        if (!next || next.done) return false;
        rest = next.value;
      }
      const copied = rest.copy(target, filled);
      rest = rest.subarray(copied);
      filled += copied;
    }
    return true;
  };
}
