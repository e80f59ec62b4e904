/*
 * Builds a scene with known content in a running studio, so that tests can compare what it shows
 * or records. The picture and the movie are first made as files in a temporary folder, then one
 * editor command for each item puts them into the active scene. The caller gets a function that
 * deletes the folder, to be called when the studio no longer needs the files.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { createCanvas } from '@napi-rs/canvas';
import type { RunningStudio } from './studio';

/** Blue, as 0xAABBGGRR. */
const background = { color: 0xff70462a, width: 1920, height: 1080 };

interface ExampleItem {
  name: string;
  type: string;
  settings: object;
  position: { x: number; y: number };
}

/** A translucent card with a bright edge at its left. */
function drawCard(): Buffer {
  const canvas = createCanvas(1000, 220);
  const context = canvas.getContext('2d');
  // Over the background of 42, 70, 112 this gives 22, 41, 62: for red, 0.6 × 9 + 0.4 × 42 = 22.2.
  // expectExampleScene looks for that colour, so change them together.
  context.fillStyle = 'rgba(9, 22, 29, 0.6)';
  context.fillRect(0, 0, 1000, 220);
  context.fillStyle = '#80f5d2';
  context.fillRect(0, 0, 16, 220);
  return canvas.toBuffer('image/png');
}

/**
 * Four colours, to match n=4 in the filter of drawMovie.
 */
const colors = 'c0=0x3a1c71:c1=0x8f3fbf:c2=0xff7a59:c3=0xffd166';

/** Colours that turn around the middle. */
const drawMovie = (file: string) =>
  promisify(execFile)('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-t', '4'],
    ...['-i', `gradients=size=960x540:rate=30:speed=0.05:x0=0:y0=0:x1=959:y1=539:n=4:${colors}`],
    ...['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-preset', 'veryfast', file],
  ]);

/**
 * Fills the studio's scene through editor commands, one for each item: a colour, a playing video, a
 * picture with alpha and a text. Returns what removes the files.
 */
export async function showExampleScene(studio: RunningStudio): Promise<() => void> {
  const folder = mkdtempSync(join(tmpdir(), 'tarvo-scene-'));
  const movie = join(folder, 'movie.mp4');
  const card = join(folder, 'card.png');
  writeFileSync(card, drawCard());
  await drawMovie(movie);
  const items: ExampleItem[] = [
    {
      name: 'Background',
      type: 'color_source',
      settings: background,
      position: { x: 0, y: 0 },
    },
    {
      name: 'Movie',
      type: 'ffmpeg_source',
      settings: { local_file: movie, looping: true },
      position: { x: 860, y: 100 },
    },
    {
      name: 'Card',
      type: 'image_source',
      settings: { file: card },
      position: { x: 100, y: 740 },
    },
    {
      name: 'Title',
      type: 'text_gdiplus',
      settings: {
        text: 'Friday Night Live',
        font: { face: 'DejaVu Sans', flags: 1, size: 88 },
      },
      position: { x: 160, y: 796 },
    },
  ];
  // Each command is awaited before the next, so the items are created in the order of the list,
  // with the background first and the title after its card.
  for (const { name, type, settings, position } of items) {
    const options = { initialTransform: { position } };
    // JSON turns the array into literals that are spread as the command's last four arguments. The
    // closing then drops the command's result, so none of it has to come back from the window.
    await studio.evaluate(
      'main',
      `sm.getResource('EditorCommandsService').actions.return.executeCommand(
        'CreateNewItemCommand',
        sm.getResource('ScenesService').views.activeSceneId,
        ...${JSON.stringify([name, type, settings, options])},
      ).then(() => undefined)`,
    );
  }
  return () => rmSync(folder, { recursive: true });
}
