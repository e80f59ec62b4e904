import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import { $t } from 'services/i18n';
import type { Scene, ScenesService } from 'services/scenes';
import { forgetPairs } from 'services/scenes/pairs';
import type { Selection } from 'services/selection';
import { getDefined } from 'util/defined';
import { v4 as uuid } from 'uuid';
import { Command } from '../command';
import { notePlaces } from './node-places';

/**
 * Makes an empty folder on top of the scene, or one around some nodes where the first of them is. Its
 * partner gets their partners.
 */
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
    this.content = selection?.withPartners() ?? this.scene.getSelection();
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
    const partner = this.dualOutputService.createPartnerIfNeeded(folder, this.partnerId);
    for (const target of partner ? [folder, partner] : [folder]) {
      const nodes = roots.filter(({ display }) => !partner || display === target.display);
      if (nodes.length === 0) continue;
      target.placeBefore(nodes[0].id);
      this.scene.getSelection(nodes).setParent(target.id);
    }
  }

  rollback() {
    for (const id of [this.folderId, this.partnerId]) this.scene.getFolder(id)?.ungroup();
    forgetPairs(this.scene.id, [this.folderId]);
    this.putBack();
  }
}
