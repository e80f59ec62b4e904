import type { Settings } from 'obs-api';
import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { Scene, SceneItem, SceneItemAddOptions, ScenesService } from 'services/scenes';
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

  private readonly itemId = uuid();
  private readonly sourceId: string;
  private readonly scene: Scene;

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
    this.scene.getItem(this.itemId)?.remove();
  }
}
