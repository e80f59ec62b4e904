/*
 * Knows which canvas and output sizes are on offer, which typed sizes are acceptable, and how a
 * size text becomes a patch of widths and heights. Sizes travel as texts such as "1280x720" and
 * become numbers only for the range check and the patch. Check a typed text with
 * `findResolutionError` before giving it to `toSizePatch`, which doesn't look at the format.
 */
import { $t } from 'services/i18n';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { VideoInfo } from 'services/video-settings/video-info';
import { canvasSides } from 'services/video-settings/video-info';

export type ResolutionKey = 'baseRes' | 'outputRes';

/** As texts such as "1920x1080". */
type Resolutions = Record<ResolutionKey, string>;

const CANVAS_RES_OPTIONS = ['1920x1080', '1280x720'];
const VERTICAL_CANVAS_OPTIONS = ['720x1280', '1080x1920'];
const VERTICAL_OUTPUT_RES_OPTIONS = VERTICAL_CANVAS_OPTIONS;
const OUTPUT_RES_OPTIONS = [
  '1920x1080',
  '1536x864',
  '1440x810',
  '1280x720',
  '1152x648',
  '1096x616',
  '960x540',
  '852x480',
  '768x432',
  '698x392',
  '640x360',
];

/** What the two lists of a canvas offer. `monitors` are the sizes of the connected screens. */
export function listResolutions(
  display: CanvasDisplay,
  baseRes: string,
  monitors: string[],
): Record<ResolutionKey, string[]> {
  if (display === 'vertical') {
    return { baseRes: VERTICAL_CANVAS_OPTIONS, outputRes: VERTICAL_OUTPUT_RES_OPTIONS };
  }
  // A canvas size that the output list lacks goes first, so that the output can stay unscaled:
  // 2560x1440 is then offered above 1920x1080. The sets below drop what occurs twice, such as a
  // monitor of 1920x1080.
  const unscaled = OUTPUT_RES_OPTIONS.includes(baseRes) ? [] : [baseRes];
  return {
    baseRes: [...new Set([...CANVAS_RES_OPTIONS, ...monitors, ...VERTICAL_CANVAS_OPTIONS])],
    outputRes: [...new Set([...unscaled, ...OUTPUT_RES_OPTIONS, ...VERTICAL_OUTPUT_RES_OPTIONS])],
  };
}

const getSides = (resolution: string) => resolution.split('x').map(Number);

export function findResolutionError(text: string): string | undefined {
  if (!/^\d+x\d+$/.test(text)) {
    return $t('The resolution must be in the format [width]x[height] (i.e. 1920x1080)');
  }
  if (getSides(text).some(side => side < canvasSides.min || side > canvasSides.max)) {
    return $t('Width and height must be between %{min} and %{max}', canvasSides);
  }
}

/** Whether a choice turns the canvas on its side, or back: base and output then change together. */
export function turnsCanvas(chosen: string, { baseRes, outputRes }: Resolutions): boolean {
  const sameShape = VERTICAL_CANVAS_OPTIONS.includes(chosen)
    ? VERTICAL_CANVAS_OPTIONS
    : OUTPUT_RES_OPTIONS;
  // With 1920x1080 and 1280x720 stored, choosing 1080x1920 gives true, as neither is among the
  // vertical sizes. Once one of the two is, the answer is false and the other size is left alone.
  return !sameShape.includes(baseRes) && !sameShape.includes(outputRes);
}

export function toSizePatch(resolution: string, keys: ResolutionKey[]): Partial<VideoInfo> {
  const [width, height] = getSides(resolution);
  return {
    ...(keys.includes('baseRes') && { baseWidth: width, baseHeight: height }),
    ...(keys.includes('outputRes') && { outputWidth: width, outputHeight: height }),
  };
}
