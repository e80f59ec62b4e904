import { basename } from 'node:path';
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

  constructor(
    sceneId: string,
    private readonly paths: string[],
  ) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
  }

  get description() {
    return $t('Create %{sourceName}', { sourceName: basename(this.paths.at(-1) ?? '') });
  }

  execute() {
    const before = new Set(this.scene.getNodesIds());
    this.scene.addFiles(this.paths);
    this.nodeIds = this.scene.getNodesIds().filter(id => !before.has(id));
  }

  protected selectAdded() {
    return this.scene.getSelection(this.nodeIds);
  }
}
