import { Inject } from 'services/core';
import type { SceneItem } from 'services/scenes';
import type { VideoSettingsService } from 'services/video-settings';
import { Node } from '../nodes/node';
import type { AssetsContext } from './assets';

export interface ContentContext extends AssetsContext {
  sceneItem: SceneItem;
  /** An earlier slot has made the item's source. */
  existing?: boolean;
}

/** What is particular to the kind of source in a slot. */
export abstract class ContentNode<Data extends object = object> extends Node<Data, ContentContext> {
  readonly schemaVersion: number = 1;

  @Inject() protected videoSettingsService!: VideoSettingsService;

  /** Of the source that a load fills. */
  abstract readonly sourceType: string;

  /** The files and folders that a load takes from the archive. */
  get assetNames(): (string | undefined)[] {
    return [];
  }
}

export interface CanvasData {
  width: number;
  height: number;
}

/** One that notes how large its item's canvas was. */
export abstract class CanvasContentNode<Data extends CanvasData> extends ContentNode<Data> {
  override readonly schemaVersion = 2;

  override migrate(version: number) {
    if (version < 2) Object.assign(this.data, { width: 1920, height: 1080 });
  }

  protected measureCanvas({ display }: SceneItem): CanvasData {
    const { baseWidth, baseHeight } = this.videoSettingsService.baseResolutions[display];
    return { width: baseWidth, height: baseHeight };
  }
}
