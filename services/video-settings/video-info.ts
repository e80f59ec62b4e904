import type { VideoInfo } from 'obs-api';

export type { VideoInfo };

/** The vertical canvas until the user changes it. */
export const verticalDisplayData: VideoInfo = {
  fpsNum: 30,
  fpsDen: 1,
  baseWidth: 720,
  baseHeight: 1280,
  outputWidth: 720,
  outputHeight: 1280,
  outputFormat: 1,
  colorspace: 2,
  range: 2,
  scaleType: 3,
  fpsType: 1,
};

/** The rows of the engine's category "Video" that hold the values of a form. */
export enum ESettingsVideoProperties {
  baseRes = 'Base',
  outputRes = 'Output',
  scaleType = 'ScaleType',
  fpsType = 'FPSType',
  fpsCom = 'FPSCommon',
  fpsNum = 'FPSNum',
  fpsDen = 'FPSDen',
  fpsInt = 'FPSInt',
}

const scaleTypes = ['Disable', 'Point', 'Bicubic', 'Bilinear', 'Lanczos', 'Area'];
const fpsTypes = ['Common', 'Integer', 'Fractional'];

/** Fewer than one frame a second, or more than a thousand. */
export const invalidFps = (num: number, den: number) => !(num / den >= 1 && num / den <= 1000);

/** As forms show them; with names in place of the codes where a person reads them. */
export function formatVideoInfo(video: VideoInfo, withNames = false) {
  const { fpsNum, fpsDen, scaleType, fpsType } = video;
  return {
    baseRes: `${video.baseWidth}x${video.baseHeight}`,
    outputRes: `${video.outputWidth}x${video.outputHeight}`,
    scaleType: withNames ? scaleTypes[scaleType] : scaleType,
    fpsType: withNames ? fpsTypes[fpsType] : fpsType,
    fpsCom: `${fpsNum}-${fpsDen}`,
    fpsNum,
    fpsDen,
    fpsInt: fpsNum,
  };
}

/** In pixels. */
export const canvasSides = { min: 16, max: 8192 };
