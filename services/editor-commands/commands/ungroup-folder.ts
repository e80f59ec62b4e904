import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { Scene, ScenesService } from 'services/scenes';
import { addNodes, type NodeRecord, recordNodes } from 'services/scenes/node-records';
import { getDefined } from 'util/defined';
import { Command } from '../command';
import { notePlaces } from './node-places';

/** Leaves what is in a folder and its partner in their place. */
export class UngroupFolderCommand extends Command {
  @Inject() private scenesService!: ScenesService;

  private readonly scene: Scene;
  private readonly name: string;
  private readonly folders: NodeRecord[];
  private readonly putBack: () => void;

  constructor(sceneId: string, folderId: string) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
    const folder = getDefined(this.scene.getFolder(folderId));
    const folders = [folder, folder.getPartner() ?? []].flat();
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
      this.scene.placeBefore(getDefined(this.scene.getFolder(id)).childrenIds, id);
    }
    this.scene.removeNodes(this.folders);
  }

  rollback() {
    addNodes(this.scene, this.folders);
    this.putBack();
  }
}
