import type { Settings } from 'obs-api';
import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import { $t } from 'services/i18n';
import type { Scene, SceneItem, SceneItemAddOptions, ScenesService } from 'services/scenes';
import type { FilterState, SourceFiltersService } from 'services/source-filters';
import type { SourceAddOptions, SourcesService } from 'services/sources';
import { getDefined } from 'util/defined';
import { v4 as uuid } from 'uuid';
import { Command } from '../command';

interface CreateNewItemOptions extends Pick<SceneItemAddOptions, 'initialTransform' | 'display'> {
  sourceAddOptions?: SourceAddOptions;
}

/** Makes a source and shows it in a scene. */
export class CreateNewItemCommand extends Command {
  @Inject() private scenesService!: ScenesService;
  @Inject() private sourcesService!: SourcesService;
  @Inject() private sourceFiltersService!: SourceFiltersService;
  @Inject() private dualOutputService!: DualOutputService;

  private readonly itemId = uuid();
  private readonly partnerId = uuid();
  private readonly sourceId: string;
  private readonly scene: Scene;
  /** It is chosen without a command, so no later redo would bring it back. */
  private preset?: FilterState;

  constructor(
    sceneId: string,
    private readonly name: string,
    private readonly type: string,
    private readonly settings: Settings = {},
    private readonly options: CreateNewItemOptions = {},
  ) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
    this.sourceId = `${type}_${uuid()}`;
  }

  get description() {
    return $t('Create %{sourceName}', { sourceName: this.name });
  }

  execute(): SceneItem {
    const item = this.addItem();
    if (this.preset && !this.findPreset()) {
      this.sourceFiltersService.addCopy(this.sourceId, this.preset);
    }
    this.dualOutputService.createPartnerIfNeeded(item, this.partnerId);
    return item;
  }

  private addItem(): SceneItem {
    const { sourceAddOptions, ...options } = this.options;
    const { sourceId } = this;
    const itemOptions = { ...options, id: this.itemId };
    // An undo leaves the source alone when something else has come to show it.
    if (this.sourcesService.views.getSource(sourceId)) {
      return this.scene.addSource(sourceId, itemOptions);
    }
    return this.scene.createAndAddSource(this.name, this.type, this.settings, {
      ...itemOptions,
      sourceAddOptions: { ...sourceAddOptions, sourceId },
    });
  }

  rollback() {
    this.preset = structuredClone(this.findPreset());
    this.scene.removeItem(this.itemId);
  }

  private findPreset() {
    return this.sourceFiltersService.views.presetFilterBySourceId(this.sourceId);
  }
}
