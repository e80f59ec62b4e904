import { existsSync } from 'node:fs';
import { getFailureText } from 'services/api/failure-text';
import { RunInLoadingMode } from 'services/app/run-in-loading-mode';
import { Inject, mutation, StatefulService, ViewHandler } from 'services/core';
import { chooseCamera } from 'services/hardware/choose-camera';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import type { SceneCollectionsService } from 'services/scene-collections';
import { setCanvasSize, toCanvasSize } from 'services/scene-collections/canvas-size';
import type { Scene, SceneItem, ScenesService } from 'services/scenes';
import type { Source, SourcesService } from 'services/sources';
import { restoreSources } from 'services/sources/source-records';
import { waitForSize } from 'services/sources/wait-for-size';
import type { VideoSettingsService } from 'services/video-settings';
import { getStartRecord } from 'shell/client/ipc';
import { coverBox, type Size } from 'util/cover-box';
import { getDefined } from 'util/defined';
import { describeSource } from './layer-sources';
import { type GraphNode, type Layer, type LayoutsFile, readLayoutsFile } from './layouts-file';

interface TwitchStudioImporterState {
  isTwitchStudioInstalled: boolean;
}

class TwitchStudioImporterViews extends ViewHandler<TwitchStudioImporterState> {
  get dataDir() {
    return `${getStartRecord().paths.appData}/Twitch Studio`;
  }

  get layoutsFile() {
    return `${this.dataDir}/layouts.json`;
  }

  isTwitchStudioInstalled(): boolean {
    return this.state.isTwitchStudioInstalled;
  }
}

/** Makes one collection of the layouts of Twitch Studio, whose file it only reads. */
export class TwitchStudioImporterService extends StatefulService<TwitchStudioImporterState> {
  static override initialState: TwitchStudioImporterState = { isTwitchStudioInstalled: false };

  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private sourcesService!: SourcesService;
  @Inject() private videoSettingsService!: VideoSettingsService;

  override get views() {
    return new TwitchStudioImporterViews(this.state);
  }

  override init() {
    this.SET_IS_TWITCH_STUDIO_INSTALLED(existsSync(this.views.dataDir));
  }

  /** For the button of the collections' window, where the user learns why nothing came of it. */
  @RunInLoadingMode()
  async import() {
    const tell = (message: string) =>
      void this.messageBoxesService.show({ message, windowId: 'child' });
    if (!this.views.isTwitchStudioInstalled()) {
      tell($t('Twitch Studio was not found on this computer.'));
    }
    await this.load().catch(error => {
      const failed = $t('Unable to import %{filename}.', { filename: this.views.layoutsFile });
      tell(`${failed} ${getFailureText(error)}`);
      throw error;
    });
  }

  async load() {
    if (!this.views.isTwitchStudioInstalled()) {
      console.log('Twitch Studio is not installed!');
      return;
    }
    const file = await readLayoutsFile(this.views.layoutsFile);
    await this.sceneCollectionsService.create({
      name: 'Twitch Studio Imported',
      canvasSize: this.getCanvasSize(file),
      setupFunction: async soundDevices => {
        // The layouts say nothing of sound.
        restoreSources(soundDevices);
        this.setupVideo(file);
        await this.importScenes(file);
        return this.scenesService.getSceneIds().length > 0;
      },
    });
  }

  setupVideo(file: LayoutsFile) {
    setCanvasSize(this.getCanvasSize(file));
  }

  async importScenes(file: LayoutsFile) {
    const findNode = (id: string) => file.graph.nodes.find(node => node.id === id);
    for (const { displayName, collections, videoOutput } of file.layoutSettings.layouts) {
      if (collections?.[0]?.name === 'unlisted') continue;
      this.scenesService.createScene(displayName, { makeActive: true });
      const output = findNode(videoOutput);
      if (!output) continue;
      if (output.pluginId !== 'compositor') {
        console.error(
          `Expected layout videoOutput to be a compositor but instead is ${output.pluginId}`,
        );
        continue;
      }
      for (const id of output.inputs ?? []) {
        try {
          const layer = getDefined(output.pluginSettings?.layers?.[id]);
          await this.importSource(layer, getDefined(findNode(id)), this.getCanvasSize(file));
        } catch (error) {
          console.error('Got error importing source!', id, error);
        }
      }
    }
  }

  /** Into the active scene. The item covers the layer's box, and keeps its shape. */
  async importSource(
    { name, position, plugin }: Layer,
    node: GraphNode,
    { baseWidth: width, baseHeight: height } = this.videoSettingsService.baseResolution,
  ) {
    const described = describeSource(node, { width, height });
    if (!described) {
      console.warn(`Twitch Studio Importer: Unknown plugin type ${plugin?.id}`);
      return;
    }
    const box: Size = {
      width: (1 - position.right - position.left) * width,
      height: (1 - position.bottom - position.top) * height,
    };
    const { type, settings, options: sourceAddOptions } = described;
    const scene = getDefined(this.scenesService.views.activeScene);
    const item =
      type === 'dshow_input'
        ? await this.addCamera(scene, name)
        : scene.createAndAddSource(name, type, settings, { sourceAddOptions, select: false });
    if (!item) return;
    const corner = { x: width * position.left, y: height * position.top };
    if (type === 'screen_capture') {
      // How large the screen is turns out later.
      const area = { size: { x: box.width, y: box.height }, filling: 'cut' } as const;
      return item.fillBox({ position: corner, area }, { width, height }, true);
    }
    if (!described.size && type !== 'dshow_input') await this.waitForNonzeroSize(item.source);

    item.setTransform({ position: corner });
    const size = described.size ?? item;
    if (!(size.width > 0 && size.height > 0)) return;
    const { scale, crop } = coverBox(size, box);
    item.setTransform({
      scale: { x: scale, y: scale },
      crop: type === 'text_gdiplus' ? undefined : crop,
    });
  }

  waitForNonzeroSize(source: Source): Promise<void> {
    return waitForSize(source);
  }

  private getCanvasSize({ graphics }: LayoutsFile) {
    const size = toCanvasSize(graphics?.canvasWidth, graphics?.canvasHeight);
    return size ?? this.videoSettingsService.baseResolution;
  }

  /** All layouts share one. Nothing on a computer without a camera. */
  private async addCamera(scene: Scene, name: string): Promise<SceneItem | undefined> {
    const existing = this.sourcesService.views.getSourcesByType('dshow_input').at(0);
    if (existing) return scene.addSource(existing.sourceId, { select: false });

    const source = getDefined(this.sourcesService.createSource(name, 'dshow_input'));
    const device = chooseCamera(source.getObsInput());
    if (!device) {
      // The next layout would take it for a camera that works.
      source.remove();
      console.warn(`Twitch Studio Importer: "${name}" is skipped, since there is no camera`);
      return undefined;
    }
    source.updateSettings({ video_device_id: device });
    // Only a camera that is shown is opened, and so gets a size.
    const item = scene.addSource(source.sourceId, { select: false });
    await this.waitForNonzeroSize(source);
    return item;
  }

  @mutation()
  private SET_IS_TWITCH_STUDIO_INSTALLED(isInstalled: boolean) {
    this.state.isTwitchStudioInstalled = isInstalled;
  }
}
