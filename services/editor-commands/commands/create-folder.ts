import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { Scene, ScenesService } from 'services/scenes';
import type { Selection } from 'services/selection';
import { getDefined } from 'util/defined';
import { v4 as uuid } from 'uuid';
import { Command } from '../command';
import { notePlaces } from './node-places';

/** Makes an empty folder on top of the scene, or one around some nodes where the first of them is. */
export class CreateFolderCommand extends Command {
  @Inject() private scenesService!: ScenesService;

  private readonly folderId = uuid();
  private readonly scene: Scene;
  private readonly putBack?: () => void;

  constructor(
    sceneId: string,
    private readonly name: string,
    private readonly selection?: Selection,
  ) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
    if (!selection) return;
    selection.freeze();
    this.putBack = notePlaces(selection);
  }

  get description() {
    return $t('Create %{folderName}', { folderName: this.name });
  }

  execute() {
    const [first] = this.selection?.getRootNodes() ?? [];
    const folder = this.scene.createFolder(this.name, {
      id: this.folderId,
      display: first?.display,
    });
    if (!first) return;
    folder.placeBefore(first.id);
    this.selection!.setParent(this.folderId);
  }

  rollback() {
    this.scene.getFolder(this.folderId)?.ungroup();
    this.putBack?.();
  }
}
