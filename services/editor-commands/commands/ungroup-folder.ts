import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import { $t } from 'services/i18n';
import type { Scene, ScenesService } from 'services/scenes';
import { addNodes, type NodeRecord, recordNodes } from 'services/scenes/node-records';
import { forgetPairs } from 'services/scenes/pairs';
import { getDefined } from 'util/defined';
import { Command } from '../command';
import { notePlaces } from './node-places';

/** Leaves what is in a folder and its partner in their place. */
export class UngroupFolderCommand extends Command {
  @Inject() private scenesService!: ScenesService;
  @Inject() private dualOutputService!: DualOutputService;

  private readonly scene: Scene;
  private readonly name: string;
  private readonly folders: NodeRecord[];
  private readonly putBack: () => void;

  constructor(sceneId: string, folderId: string) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
    const folder = getDefined(this.scene.getFolder(folderId));
    const partnerId = this.dualOutputService.views.getDualOutputNodeId(folderId, sceneId) ?? '';
    const folders = [folder, this.scene.getFolder(partnerId) ?? []].flat();
    this.name = folder.name;
    this.folders = recordNodes(folders);
    this.putBack = notePlaces(
      this.scene.getSelection(folders.flatMap(({ childrenIds }) => childrenIds)),
    );
  }

  get description() {
    return $t('Ungroup %{sourceName}', { sourceName: this.name });
  }

  execute() {
    for (const { id } of this.folders) {
      const folder = getDefined(this.scene.getFolder(id));
      folder.getSelection().placeBefore(id);
      folder.remove();
    }
    forgetPairs(
      this.scene.id,
      this.folders.map(({ id }) => id),
    );
  }

  rollback() {
    addNodes(this.scene, this.folders);
    this.putBack();
  }
}
