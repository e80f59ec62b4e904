import { getServiceInstance } from 'services/core';
import { $t } from 'services/i18n';
import type { ScenesService } from 'services/scenes';
import type { SourcesService } from 'services/sources';
import { getDefined } from 'util/defined';
import { Command } from '../command';

interface Named {
  readonly name: string;
  setName(name: string): void;
}

const getScene = (sceneId: string) =>
  getDefined(getServiceInstance<ScenesService>('ScenesService').views.getScene(sceneId));

abstract class RenameCommand extends Command {
  private readonly target: Named;
  protected readonly previousName: string;

  constructor(
    target: Named | null,
    private readonly name: string,
  ) {
    super();
    this.target = getDefined(target);
    this.previousName = this.target.name;
  }

  execute() {
    this.target.setName(this.name);
  }

  rollback() {
    this.target.setName(this.previousName);
  }
}

export class RenameFolderCommand extends RenameCommand {
  constructor(sceneId: string, folderId: string, name: string) {
    super(getScene(sceneId).getFolder(folderId), name);
  }

  get description() {
    return $t('Rename %{folderName}', { folderName: this.previousName });
  }
}

export class RenameSceneCommand extends RenameCommand {
  constructor(sceneId: string, name: string) {
    super(getScene(sceneId), name);
  }

  get description() {
    return $t('Rename %{sceneName}', { sceneName: this.previousName });
  }
}

export class RenameSourceCommand extends RenameCommand {
  constructor(sourceId: string, name: string) {
    super(getServiceInstance<SourcesService>('SourcesService').views.getSource(sourceId), name);
  }

  get description() {
    return $t('Rename %{sourceName}', { sourceName: this.previousName });
  }
}
