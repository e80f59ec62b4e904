import { createCanvas } from '@napi-rs/canvas';
import { ProgramWindow } from 'test/helpers/program-window';
import { randomNumbers } from 'util/random-numbers.fixture';
import { timeUntil } from 'util/time';

const width = 1920;
const height = 1080;
/** The landscape repeats itself after so many pixels. */
const period = 960;
const pixelsAFrame = 8;
const frameMs = 1000 / 60;

/** A landscape that fills the screen and scrolls at 60 frames a second. Returns what ends it. */
export async function playGame(display: string): Promise<() => void> {
  const window = await ProgramWindow.open(display, { windowClass: 'Game', colour: 0 });
  window.fillScreen();
  const { client } = window.server;
  const [landscape, pen] = [client.AllocID(), client.AllocID()];
  // One period wider than the window: even at the largest offset, 952, a full 1920 pixels remain
  // to copy.
  client.CreatePixmap(landscape, window.number, 24, width + period, height);
  client.CreateGC(pen, landscape, { graphicsExposures: 0 });
  const pixels = drawLandscape();
  // Three equal tiles, at 0, 960 and 1920, make the jump back to offset 0 invisible.
  for (let x = 0; x < width + period; x += period) {
    client.PutImage(2, landscape, pen, period, height, x, 0, 0, 24, pixels);
  }

  const start = performance.now();
  let timer: NodeJS.Timeout;
  const draw = (frame: number) => {
    const x = (frame * pixelsAFrame) % period;
    client.CopyArea(landscape, window.number, pen, x, 0, 0, 0, width, height);
    // Missed frames are dropped: if 55 ms have passed after frame 0, frame 3 comes next.
    const next = Math.max(frame + 1, Math.floor((performance.now() - start) / frameMs));
    timer = setTimeout(() => draw(next), timeUntil(start + next * frameMs));
  };
  draw(0);
  return () => {
    // A draw still pending would copy into the closed window.
    clearTimeout(timer);
    window.close();
  };
}

function drawLandscape(): Buffer {
  const random = randomNumbers(1);
  const canvas = createCanvas(period, height);
  const context = canvas.getContext('2d');
  for (let y = 0; y < height; y += 40) {
    for (let x = 0; x < period; x += 24) {
      context.fillStyle = `hsl(${random() * 360}, 60%, ${15 + random() * 70}%)`;
      context.fillRect(x, y, 24, 40);
    }
  }
  return canvas.data();
}
