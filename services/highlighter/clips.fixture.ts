import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { pathWith } from 'test/helpers/path-with';

export async function ffmpeg(...args: (string | number)[]) {
  const { stdout } = await promisify(execFile)('ffmpeg', ['-v', 'error', ...args.map(String)], {
    encoding: 'buffer',
    maxBuffer: 500e6,
  });
  return stdout;
}

interface ClipRecipe {
  seconds: number;
  /** Graphs of ffmpeg's own sources. */
  picture?: string;
  sound?: string;
  /** For the output. */
  more?: string[];
}

export async function makeClip(path: string, recipe: ClipRecipe) {
  const { seconds, picture = 'color=gray:s=64x36:r=30', sound, more = [] } = recipe;
  await ffmpeg(
    ...[picture, sound].flatMap(graph => (graph ? ['-f', 'lavfi', '-i', graph] : [])),
    ...['-t', seconds, '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', ...more],
    ...['-y', `file:${path}`],
  );
  return path;
}

/** Each picture as a function that gives red, green and blue at a place, from 0 to 1 in both directions. */
export async function readFrames(path: string, width: number, height: number) {
  const filters = `scale=${width}:${height}:flags=area+accurate_rnd+full_chroma_int,format=rgb24`;
  const bytes = await ffmpeg('-i', `file:${path}`, '-vf', filters, '-f', 'rawvideo', '-');
  const size = width * height * 3;
  return Array.from({ length: bytes.length / size }, (_, frame) => (x: number, y: number) => {
    const at = frame * size + (Math.floor(y * height) * width + Math.floor(x * width)) * 3;
    return [...bytes.subarray(at, at + 3)];
  });
}

/** The largest difference in one channel. */
export const distance = (a: number[], b: number[]) =>
  Math.max(...a.map((value, channel) => Math.abs(value - b[channel])));

/** Beside other tests an idle process may get no processor for minutes. */
export const pathWithoutIdling = (folder: string) => pathWith(folder, 'chrt', 'shift 2; exec "$@"');
