import { basename } from 'node:path';
import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { Scene, ScenesService } from 'services/scenes';
import { getDefined } from 'util/defined';
import { Command } from '../command';
import { type BringBack, removeNodes } from './removal';

/** Shows files in a scene, and directories as folders. When one can't be read, none is added. */
export class AddFilesCommand extends Command {
  @Inject() private scenesService!: ScenesService;

  private readonly scene: Scene;
  private nodeIds: string[] = [];
  private bringBack?: BringBack;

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
    const findAdded = () => this.scene.getNodesIds().filter(id => !before.has(id));
    try {
      for (const path of this.paths) this.scene.addFile(path);
    } catch (error) {
      this.scene.removeNodes(findAdded());
      throw error;
    }
    this.nodeIds = findAdded();
  }

  /** Brings back what was made: the directories may hold other files by then. */
  override async redo() {
    await this.bringBack?.();
  }

  async rollback() {
    this.bringBack = await removeNodes([this.scene.getSelection(this.nodeIds)]);
  }
}
