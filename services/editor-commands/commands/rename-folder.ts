import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { SceneItemFolder, ScenesService } from 'services/scenes';
import { getDefined } from 'util/defined';
import { Command } from '../command';

export class RenameFolderCommand extends Command {
  @Inject() private scenesService!: ScenesService;

  private readonly folder: SceneItemFolder;
  private readonly previousName: string;

  constructor(
    sceneId: string,
    folderId: string,
    private readonly name: string,
  ) {
    super();
    this.folder = getDefined(this.scenesService.views.getScene(sceneId)?.getFolder(folderId));
    this.previousName = this.folder.name;
  }

  get description() {
    return $t('Rename %{folderName}', { folderName: this.previousName });
  }

  execute() {
    this.folder.setName(this.name);
  }

  rollback() {
    this.folder.setName(this.previousName);
  }
}
