import { firstValueFrom } from 'rxjs';
import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import type { StreamingService } from 'services/streaming';
import { getOS, type OS } from 'services/utils/operating-system';
import type { VideoSettingsService } from 'services/video-settings';
import { type CanvasSize, setCanvasSize } from '../canvas-size';
import { GuestCamNode } from './guest-cam';
import { HotkeysNode } from './hotkeys';
import { Node, saved } from './node';
import { NodeMapNode } from './node-map';
import { ScenesNode } from './scenes';
import { SourcesNode } from './sources';
import { TransitionsNode } from './transitions';

type BaseResolutions = VideoSettingsService['baseResolutions'];

/** What can't always be applied when the collection is loaded. */
export interface CollectionSettings {
  dualOutputMode: boolean;
}

interface RootData {
  sources: SourcesNode;
  scenes: ScenesNode;
  transitions: TransitionsNode;
  hotkeys?: HotkeysNode;
  guestCam?: GuestCamNode;
  nodeMap?: NodeMapNode;
  /** For older versions of the studio. */
  baseResolution?: CanvasSize;
  baseResolutions?: BaseResolutions;
  selectiveRecording?: boolean;
  dualOutputMode?: boolean;
  operatingSystem?: OS;
}

/** A whole scene collection. */
export class RootNode extends Node<RootData> {
  readonly schemaVersion = 4;

  @Inject() private videoSettingsService!: VideoSettingsService;
  @Inject() private streamingService!: StreamingService;
  @Inject() private dualOutputService!: DualOutputService;

  get settings(): CollectionSettings {
    return { dualOutputMode: Boolean(this.data.dualOutputMode) };
  }

  set settings({ dualOutputMode }: CollectionSettings) {
    this.data.dualOutputMode = dualOutputMode;
  }

  async save() {
    const { baseResolutions } = this.videoSettingsService;
    this.data = {
      sources: await saved(new SourcesNode(), undefined),
      scenes: await saved(new ScenesNode(), undefined),
      transitions: await saved(new TransitionsNode(), undefined),
      hotkeys: await saved(new HotkeysNode(), {}),
      guestCam: await saved(new GuestCamNode(), undefined),
      nodeMap: await saved(new NodeMapNode(), undefined),
      baseResolution: baseResolutions.horizontal,
      baseResolutions,
      selectiveRecording: this.streamingService.state.selectiveRecording,
      dualOutputMode: this.dualOutputService.views.dualOutputMode,
      operatingSystem: getOS(),
    };
  }

  async load() {
    const { data } = this;
    await firstValueFrom(this.videoSettingsService.establishedContext);
    setCanvasSize({
      ...this.videoSettingsService.baseResolution,
      ...data.baseResolutions?.horizontal,
    });
    // It goes on before any item is shown, and off only when nothing of the last collection is.
    const isSelective = Boolean(data.selectiveRecording);
    if (isSelective) this.streamingService.applySelectiveRecording(true);
    this.streamingService.setDualOutputMode(this.settings.dualOutputMode);
    await data.nodeMap?.load();
    await data.transitions.load();
    await data.sources.load();
    await data.scenes.load();
    this.streamingService.applySelectiveRecording(isSelective);
    await data.hotkeys?.load({});
    await data.guestCam?.load();
  }

  override migrate(version: number) {
    const { baseResolutions } = this.videoSettingsService;
    if (version < 2) this.data.transitions = Reflect.get(this.data, 'transition');
    if (version < 3) this.data.baseResolution = baseResolutions.horizontal;
    if (version < 4) this.data.baseResolutions = baseResolutions;
  }
}
