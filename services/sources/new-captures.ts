import { Inject } from 'services/core';
import type { SceneItem, ScenesService } from 'services/scenes';
import { originalTransform } from 'services/scenes/records';
import type { VideoSettingsService } from 'services/video-settings';
import { isDeepEqual } from 'util/deep-equal';
import { ScalableRectangle } from 'util/scalable-rectangle';
import type { Source } from './source';

const types = ['game_capture', 'screen_capture'];

type Size = Pick<Source, 'width' | 'height'>;

/**
 * How large a capture is turns out once there is a picture. A new one that is larger than the canvas then
 * begins fitted to it, where nobody has moved it yet. When it changes its size later, each item keeps its scale.
 */
export class NewCaptures {
  @Inject() private scenesService!: ScenesService;
  @Inject() private videoSettingsService!: VideoSettingsService;

  /** By source, what each was aimed at when its size turned out. */
  private readonly aims = new Map<string, unknown>();

  add({ sourceId, type }: Source) {
    if (types.includes(type)) this.aims.set(sourceId, null);
  }

  delete(sourceId: string) {
    this.aims.delete(sourceId);
  }

  /** To be called before the source has the size. */
  resize(source: Source, size: Size) {
    const { sourceId, width, height } = source;
    if (!this.aims.has(sourceId)) return;
    const { capture_source_list: aim = 'game' } = source.getObsInput().settings;
    if (this.aims.get(sourceId) === aim) return;
    const { baseWidth, baseHeight } = this.videoSettingsService.baseResolution;
    // What stands in for a missing picture is as large as the canvas.
    const isPlaceholder = size.width === baseWidth && size.height === baseHeight;
    if (!isPlaceholder) this.aims.set(sourceId, aim);
    for (const item of this.scenesService.views.getSceneItemsBySourceId(sourceId)) {
      if (isDeepEqual(item.transform, this.firstTransform(item, { width, height })))
        item.setTransform(this.firstTransform(item, size));
    }
  }

  private firstTransform({ display }: SceneItem, size: Size) {
    const { baseWidth, baseHeight } = this.videoSettingsService.baseResolutions[display];
    const canvas = { x: 0, y: 0, width: baseWidth, height: baseHeight };
    const rectangle = new ScalableRectangle({ x: 0, y: 0, ...size });
    if (size.width > baseWidth || size.height > baseHeight) rectangle.fitTo(canvas);
    const { x, y, scaleX, scaleY } = rectangle;
    return { ...originalTransform, position: { x, y }, scale: { x: scaleX, y: scaleY } };
  }
}
