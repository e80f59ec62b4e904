import { clamp } from 'util/clamp';
import { getVideoResolution } from '../video-info';
import type { ExportOptions } from './export-options';

interface Size {
  width: number;
  height: number;
}

/** In pixels of the clip. */
interface WebcamCoordinates {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

interface LibraryClip {
  path: string;
  source: string;
  aiInfo?: { metadata?: { webcam_coordinates?: WebcamCoordinates } };
}

/** Planar 4:2:0 knows no odd sizes. */
const even = (length: number) => 2 * Math.round(length / 2);

/** Where the webcam lies in a frame that the clip was fitted into. Null when nothing of it is left. */
function findWebcam({ x1, y1, x2, y2 }: WebcamCoordinates, clip: Size, frame: Size) {
  const scale = Math.min(frame.width / clip.width, frame.height / clip.height);
  const place = (position: number, side: keyof Size) =>
    even(clamp((position - clip[side] / 2) * scale + frame[side] / 2, 0, frame[side]));
  const [x, y] = [place(x1, 'width'), place(y1, 'height')];
  const [width, height] = [place(x2, 'width') - x, place(y2, 'height') - y];
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

const middle = (proportions: Size, size = proportions) =>
  `crop=ih*${proportions.width}/${proportions.height}:ih,scale=${size.width}:${size.height},setsar=1`;

/**
 * Makes the reel upright: the middle of each frame, or, where the detector has found a webcam in one
 * of the clips, that webcam in the top third over a blur and the middle below it.
 */
export async function addVerticalFilterToExportOptions(
  clips: LibraryClip[],
  renderingClips: { sourcePath: string }[],
  options: ExportOptions,
) {
  if (clips.length === 0) throw new Error('No clips provided');
  const clip = clips.find(
    ({ path, source, aiInfo }) =>
      source === 'AiClip' &&
      aiInfo?.metadata?.webcam_coordinates &&
      renderingClips.some(({ sourcePath }) => sourcePath === path),
  );
  const coordinates = clip?.aiInfo?.metadata?.webcam_coordinates;
  const webcam = coordinates && findWebcam(coordinates, await measure(clip.path), options);

  const { width: height, height: width } = options;
  if (!webcam) {
    options.complexFilter = `[0:v]${middle({ width, height })}[final]`;
    return;
  }
  const top = { width, height: even(height / 3) };
  const bottom = { width, height: height - top.height };
  console.log('Vertical export:', JSON.stringify({ webcam, top, bottom }));
  const cut = `crop=${webcam.width}:${webcam.height}:${webcam.x}:${webcam.y}`;
  options.complexFilter = [
    '[0:v]split=3[webcam][game][behind]',
    `[webcam]${cut},scale=-2:${top.height},setsar=1[face]`,
    `[behind]${middle(bottom, top)},gblur=sigma=50[blur]`,
    '[blur][face]overlay=(W-w)/2:0[top]',
    `[game]${middle(bottom)}[bottom]`,
    '[top][bottom]vstack[final]',
  ].join(';');
}

async function measure(path: string) {
  const size = await getVideoResolution(path);
  if (!(size.width > 0 && size.height > 0)) throw new Error('Could not get video resolution');
  return size;
}
