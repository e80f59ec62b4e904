import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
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
  @Inject() private dualOutputService!: DualOutputService;

  private readonly folderId = uuid();
  private readonly partnerId = uuid();
  private readonly scene: Scene;
  private readonly content: Selection;
  private readonly putBack: () => void;

  constructor(
    sceneId: string,
    private readonly name: string,
    selection?: Selection,
  ) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
    this.content = selection?.clone() ?? this.scene.getSelection();
    this.putBack = notePlaces(this.content);
  }

  get description() {
    return $t('Create %{folderName}', { folderName: this.name });
  }

  execute() {
    const roots = this.content.getRootNodes();
    const folder = this.scene.createFolder(this.name, {
      id: this.folderId,
      display: roots.at(0)?.display,
    });
    this.dualOutputService.createPartnerIfNeeded(folder, this.partnerId);
    if (roots.length === 0) return;
    folder.placeBefore(roots[0].id);
    this.scene.setParent(roots, folder.id);
  }

  rollback() {
    this.scene.getFolder(this.folderId)?.ungroup();
    this.putBack();
  }
}
