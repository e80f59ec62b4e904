import type { CanvasDisplay } from 'services/video/canvas-display';
import type { VideoSettingsService } from 'services/video-settings';

const lowestHeight = 720;
const highestHeights: Record<CanvasDisplay, number> = { horizontal: 1080, vertical: 1280 };

const isOffAspect = (aspect: number) => aspect < 16 / 9.1 || aspect > 16 / 8.9;

export function describeCanvas(video: VideoSettingsService, display: CanvasDisplay) {
  const { baseRes, outputRes, scaleType, fpsType, fpsCom, fpsInt, fpsNum, fpsDen } =
    video.formatVideoSettings(display, true);
  const rates: Record<string, object> = {
    Common: { Value: fpsCom },
    Integer: { Value: fpsInt },
    Fractional: { Numerator: fpsNum, Denominator: fpsDen },
  };
  return {
    'Base Resolution': baseRes,
    'Output Resolution': outputRes,
    'Downscale Filter': scaleType,
    'Frame Rate': { Type: fpsType, ...rates[fpsType] },
  };
}

export function findCanvasProblems(video: VideoSettingsService, display: CanvasDisplay): string[] {
  const { baseRes, outputRes } = video.formatVideoSettings(display);
  const { baseWidth, baseHeight } = video.baseResolutions[display];
  // No comparison holds for a size that is missing.
  const { outputWidth = Number.NaN, outputHeight = Number.NaN } = video.outputResolutions[display];
  const baseAspect = baseWidth / baseHeight;
  const outputAspect = outputWidth / outputHeight;
  const rules: [applies: boolean, problem: string][] = [
    [isOffAspect(outputAspect), `Output resolution is not 16:9 aspect ratio: ${outputRes}`],
    [isOffAspect(baseAspect), `Base resolution is not 16:9 aspect ratio: ${baseRes}`],
    [
      Math.abs(baseAspect - outputAspect) > 0,
      'Base resolution and Output resolution have different aspect ratio',
    ],
    [outputHeight > baseHeight, 'Output resolution is higher than Base resolution (upscaling)'],
    [outputHeight < lowestHeight, `Low Output resolution: ${outputRes}`],
    [outputHeight > highestHeights[display], `High Output resolution: ${outputRes}`],
    [baseHeight < lowestHeight, `Low Base resolution: ${baseRes}`],
  ];
  return rules.filter(([applies]) => applies).map(([, problem]) => problem);
}
