import type { VideoInfo } from '../../protocol';
import { isOutputRunning } from '../running-outputs';
import { horizontalContext } from '../video-context';
import { Form, type FormValues, listRow, numberRow, plainChoices, resolutionRow } from './form';
import type { SettingValue } from './value-store';

const scaleTypes = ['Disable', 'Point', 'Bicubic', 'Bilinear', 'Lanczos', 'Area'];
const rateTypes = ['Common FPS Values', 'Integer FPS Value', 'Fractional FPS Value'];

const commonRates = new Map<SettingValue, [number, number]>([
  ['10', [10, 1]],
  ['20', [20, 1]],
  ['24 NTSC', [24_000, 1001]],
  ['25 PAL', [25, 1]],
  ['29.97', [30_000, 1001]],
  ['30', [30, 1]],
  ['48', [48, 1]],
  ['50 PAL', [50, 1]],
  ['59.94', [60_000, 1001]],
  ['60', [60, 1]],
]);

const rateRows = ['FPSType', 'FPSCommon', 'FPSInt', 'FPSNum', 'FPSDen'];

function toRows({ fpsNum, fpsDen, ...video }: VideoInfo): Record<string, SettingValue> {
  const common = [...commonRates].find(([, [num, den]]) => num === fpsNum && den === fpsDen);
  return {
    Base: `${video.baseWidth}x${video.baseHeight}`,
    Output: `${video.outputWidth}x${video.outputHeight}`,
    ScaleType: scaleTypes[video.scaleType] ?? 'Bilinear',
    FPSType: rateTypes[video.fpsType] ?? rateTypes[0],
    FPSCommon: common?.[0] ?? '30',
    FPSInt: Math.max(1, Math.round(fpsNum / fpsDen)),
    FPSNum: fpsNum,
    FPSDen: fpsDen,
  };
}

function rateOf(rows: Record<string, SettingValue>): [number, number] {
  switch (rateTypes.indexOf(String(rows.FPSType))) {
    case 1:
      return [Number(rows.FPSInt), 1];
    case 2:
      return [Number(rows.FPSNum), Number(rows.FPSDen)];
    default:
      return commonRates.get(rows.FPSCommon)!;
  }
}

const toSize = (resolution: SettingValue) => String(resolution).split('x').map(Number);

/**
 * The stored settings of the horizontal canvas in the shape of a category. A save only stores them: the
 * studio keeps the canvas's own size and would compute mouse positions for another one. The output size
 * takes effect, for the studio sets it here before an optimised stream.
 */
const videoValues: FormValues = {
  read: name => toRows(horizontalContext().legacySettings)[name],

  write(changes) {
    const context = horizontalContext();
    const changed = Object.fromEntries(changes);
    const rows = { ...toRows(context.legacySettings), ...changed };
    const video: Partial<VideoInfo> = {
      scaleType: scaleTypes.indexOf(String(rows.ScaleType)),
      fpsType: rateTypes.indexOf(String(rows.FPSType)),
    };
    [video.baseWidth, video.baseHeight] = toSize(rows.Base);
    [video.outputWidth, video.outputHeight] = toSize(rows.Output);
    if (rateRows.some(name => name in changed)) [video.fpsNum, video.fpsDen] = rateOf(rows);
    context.legacySettings = video;

    const { outputWidth, outputHeight } = video;
    if ('Output' in changed && !isOutputRunning('any'))
      context.video = { outputWidth, outputHeight };
  },
};

const wholeNumber = (name: string, description: string) =>
  ({
    ...numberRow(name, description, 1, [1, 1_000_000]),
    type: 'OBS_PROPERTY_UINT',
  }) as const;

export const videoForm = new Form(videoValues, [
  {
    name: 'Untitled',
    rows: [
      resolutionRow('Base', 'Base (Canvas) Resolution', () => '1920x1080'),
      resolutionRow('Output', 'Output (Scaled) Resolution', () => '1920x1080'),
      listRow('ScaleType', 'Downscale Filter', 'Bilinear', plainChoices(scaleTypes)),
      listRow('FPSType', 'FPS Type', rateTypes[0], plainChoices(rateTypes)),
      listRow(
        'FPSCommon',
        'Common FPS Values',
        '30',
        plainChoices([...commonRates.keys()] as string[]),
      ),
      wholeNumber('FPSInt', 'Integer FPS Value'),
      wholeNumber('FPSNum', 'FPSNum'),
      wholeNumber('FPSDen', 'FPSDen'),
    ],
  },
]);
