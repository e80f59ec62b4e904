import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { Scene, ScenesService } from 'services/scenes';
import { getDefined } from 'util/defined';
import { AddNodesCommand } from './add-nodes';

/** Shows files in a scene, and directories as folders. */
export class AddFilesCommand extends AddNodesCommand {
  @Inject() private scenesService!: ScenesService;

  private readonly scene: Scene;
  private nodeIds: string[] = [];
  private sourceName = '';

  constructor(
    sceneId: string,
    private readonly paths: string[],
  ) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
  }

  get description() {
    return $t('Create %{sourceName}', { sourceName: this.sourceName });
  }

  execute() {
    const before = new Set(this.scene.getNodesIds());
    this.scene.addFiles(this.paths);
    const added = this.scene.getNodes().filter(({ id }) => !before.has(id));
    this.nodeIds = added.map(({ id }) => id);
    this.sourceName = added.at(0)?.name ?? '';
    this.isEmpty = added.length === 0;
  }

  protected selectAdded() {
    return this.scene.getSelection(this.nodeIds);
  }
}
