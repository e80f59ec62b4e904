import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import { $t } from 'services/i18n';
import type { Scene, ScenesService } from 'services/scenes';
import type { SourcesService } from 'services/sources';
import { getDefined } from 'util/defined';
import { v4 as uuid } from 'uuid';
import { AddNodesCommand } from './add-nodes';

/** Shows a source that exists in one more place. */
export class CreateExistingItemCommand extends AddNodesCommand {
  @Inject() private scenesService!: ScenesService;
  @Inject() private sourcesService!: SourcesService;
  @Inject() private dualOutputService!: DualOutputService;

  private readonly itemId = uuid();
  private readonly scene: Scene;
  private readonly sourceName: string;

  constructor(
    sceneId: string,
    private readonly shownId: string,
  ) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
    this.sourceName = getDefined(this.sourcesService.views.getSource(shownId)).name;
  }

  get description() {
    return $t('Create %{sourceName}', { sourceName: this.sourceName });
  }

  execute() {
    const item = this.scene.addSource(this.shownId, { id: this.itemId });
    this.dualOutputService.createPartnerIfNeeded(item);
  }

  protected selectAdded() {
    return this.scene.getSelection(this.itemId);
  }
}
