import { getServiceInstance } from 'services/core';
import type { StreamingService } from 'services/streaming';
import type { VideoSettingsService } from 'services/video-settings';
import type { VirtualWebcamService } from 'services/virtual-webcam';

export type CanvasSize = VideoSettingsService['baseResolution'];

/** For the sizes in files of other programs: nothing for what is no size. */
export function toCanvasSize(width: unknown, height: unknown): CanvasSize | undefined {
  const [baseWidth, baseHeight] = [Number(width), Number(height)];
  const isSize = [baseWidth, baseHeight].every(side => Number.isInteger(side) && side > 0);
  return isSize ? { baseWidth, baseHeight } : undefined;
}

/** Of the horizontal canvas. A running output keeps the size that it began with. */
export function setCanvasSize({ baseWidth, baseHeight }: CanvasSize) {
  const { isIdle, isReplayBufferActive } = getServiceInstance<StreamingService>('StreamingService');
  if (!isIdle || isReplayBufferActive) return;
  if (getServiceInstance<VirtualWebcamService>('VirtualWebcamService').state.running) return;
  const videoSettings = getServiceInstance<VideoSettingsService>('VideoSettingsService');
  const now = videoSettings.baseResolution;
  if (baseWidth === now.baseWidth && baseHeight === now.baseHeight) return;
  videoSettings.setSettings({ baseWidth, baseHeight });
}
