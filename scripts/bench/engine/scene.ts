/*
 * Builds the test scene and has an engine record it. The pictures and the film are generated into
 * the given folder, then put into the engine as sources under consecutive handles, with a scene
 * that places them. The makeClip function also serves benchmarks with a scene of their own.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import {
  context,
  type ItemPart,
  input,
  program,
  scene,
} from 'engine/process/pictures/records.fixture';
import type { Change } from 'engine/protocol';
import { sleep } from 'util/time';
import type { Engine } from './engine';

/** A film of 720p. */
export function makeClip(folder: string): string {
  const clip = join(folder, 'clip.mp4');
  // Ten seconds at 30 frames a second; the colours are both converted to BT.709 and labelled so,
  // which keeps the label true.
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=1280x720:r=30:d=10'],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p'],
    ...['-vf', 'scale=out_color_matrix=bt709', '-colorspace', 'bt709', clip],
  ]);
  return clip;
}

/** Eight items, as a stream may have them; written into the folder first. */
export function busyScene(handle: number, folder: string, width: number): Change[] {
  // Positions are written for a canvas 1280 wide: at 1920 the scale is 1.5, and x = 500 becomes
  // 750.
  const scale = width / 1280;
  const clip = makeClip(folder);
  const background = drawPicture(join(folder, 'background.png'), width, (width * 9) / 16, '#246');
  const badges = ['#f80a', '#0f8a', '#80fa'].map((colour, index) =>
    drawPicture(join(folder, `badge-${index}.png`), 512, 512, colour),
  );
  const font = { face: 'DejaVu Sans', size: 48 * scale, flags: 0 };
  // The order fixes the handles that the items below use: background +1, film +2, badges +3 to +5,
  // texts +6 and +7.
  const sources = [
    input('image_source', { file: background }),
    input('ffmpeg_source', { local_file: clip, looping: true }),
    ...badges.map(file => input('image_source', { file })),
    input('text_gdiplus', { text: 'Live: hello', font }),
    input('text_gdiplus', { text: 'Second line', font }),
  ].map((state, index) => ({ op: 'put-source', handle: handle + 1 + index, state }) as const);

  // Scales the position but not the size, so callers multiply the size themselves. The texts pass
  // 1 because their font is already scaled.
  const at = (x: number, y: number, size: number, more: Partial<ItemPart> = {}) => ({
    ...{ x: x * scale, y: y * scale, scaleX: size, scaleY: size },
    ...more,
  });
  // The last item shows the first badge again, cropped from 512 by 512 to 300 by 150: seven
  // sources give eight items.
  const items: ItemPart[] = [
    { source: handle + 1 },
    { source: handle + 2, ...at(40, 60, scale / 2) },
    ...[0, 1, 2].map(index => ({
      source: handle + 3 + index,
      ...at(500 + 200 * index, 80 + 60 * index, (0.5 + 0.1 * index) * scale, {
        rotation: 15 + 25 * index,
      }),
    })),
    { source: handle + 6, ...at(60, 600, 1) },
    { source: handle + 7, ...at(500, 640, 1) },
    {
      source: handle + 3,
      ...at(800, 400, scale, { crop: { left: 100, top: 100, right: 112, bottom: 262 } }),
    },
  ];
  // The scene follows the sources that its items name.
  return [...sources, { op: 'put-source', handle, state: scene(items) }];
}

/** At 1080p and 60 frames a second. Settled after the recording's third second. */
export async function recordBusyScene(engine: Engine, folder: string) {
  // Takes the handles 10 to 17, with 10 as the scene on air.
  engine.apply(context(1, 1920, 1080, 60), ...busyScene(10, folder, 1920), program(10));
  await sleep(1000);
  // The function that would end the recording is dropped: it runs until the engine closes.
  await engine.record(folder, 8000);
  await sleep(3000);
}

function drawPicture(file: string, width: number, height: number, colour: string): string {
  const canvas = createCanvas(width, height);
  const context = canvas.getContext('2d');
  context.fillStyle = colour;
  context.fillRect(0, 0, width, height);
  context.fillStyle = '#fff6';
  // The squares go down a diagonal and start again at the top: at height 1080, x = 1088 gives y =
  // 8.
  for (let x = 0; x < width; x += 64) context.fillRect(x, x % height, 40, 40);
  writeFileSync(file, canvas.toBuffer('image/png'));
  return file;
}
