import { getServiceInstance } from 'services/core';
import type { VideoSettingsService } from 'services/video-settings';
import { canvasSides } from 'services/video-settings/video-info';
import { isOutputRunning } from './is-output-running';

export type CanvasSize = VideoSettingsService['baseResolution'];

/** For the sizes in files of other programs: nothing for what no canvas can have. */
export function toCanvasSize(width: unknown, height: unknown): CanvasSize | undefined {
  const [baseWidth, baseHeight] = [Number(width), Number(height)];
  const isSize = [baseWidth, baseHeight].every(
    side => Number.isInteger(side) && side >= canvasSides.min && side <= canvasSides.max,
  );
  return isSize ? { baseWidth, baseHeight } : undefined;
}

/** Of the horizontal canvas. A running output keeps the size that it began with. */
export function setCanvasSize({ baseWidth, baseHeight }: CanvasSize) {
  if (isOutputRunning()) return;
  const videoSettings = getServiceInstance<VideoSettingsService>('VideoSettingsService');
  const now = videoSettings.baseResolution;
  if (baseWidth === now.baseWidth && baseHeight === now.baseHeight) return;
  videoSettings.setSettings({ baseWidth, baseHeight });
}
