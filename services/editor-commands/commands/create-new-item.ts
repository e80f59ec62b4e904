import type { Settings } from 'obs-api';
import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import { $t } from 'services/i18n';
import type { Scene, SceneItem, SceneItemAddOptions, ScenesService } from 'services/scenes';
import type { SourceAddOptions } from 'services/sources';
import { getDefined } from 'util/defined';
import { v4 as uuid } from 'uuid';
import { AddNodesCommand } from './add-nodes';

interface CreateNewItemOptions extends Pick<SceneItemAddOptions, 'initialTransform' | 'display'> {
  sourceAddOptions?: SourceAddOptions;
}

/** Makes a source and shows it in a scene. */
export class CreateNewItemCommand extends AddNodesCommand {
  @Inject() private scenesService!: ScenesService;
  @Inject() private dualOutputService!: DualOutputService;

  private readonly itemId = uuid();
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
  }

  get description() {
    return $t('Create %{sourceName}', { sourceName: this.name });
  }

  execute(): SceneItem {
    const { sourceAddOptions, ...options } = this.options;
    const item = this.scene.createAndAddSource(this.name, this.type, this.settings, {
      ...options,
      sourceAddOptions,
      id: this.itemId,
    });
    this.dualOutputService.createPartnerIfNeeded(item);
    return item;
  }

  protected selectAdded() {
    return this.scene.getSelection(this.itemId);
  }
}
