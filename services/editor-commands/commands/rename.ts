import { getServiceInstance } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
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
  protected readonly previousName: string;
  private readonly renamed: { target: Named; previousName: string }[];

  constructor(
    target: Named | null,
    private readonly name: string,
    /** Gets the same name. */
    partner?: Named | null,
  ) {
    super();
    const targets = [getDefined(target), partner ?? []].flat();
    this.renamed = targets.map(one => ({ target: one, previousName: one.name }));
    this.previousName = this.renamed[0].previousName;
  }

  execute() {
    for (const { target } of this.renamed) target.setName(this.name);
  }

  rollback() {
    for (const { target, previousName } of this.renamed) target.setName(previousName);
  }
}

export class RenameFolderCommand extends RenameCommand {
  constructor(sceneId: string, folderId: string, name: string) {
    const scene = getScene(sceneId);
    const { views } = getServiceInstance<DualOutputService>('DualOutputService');
    const partnerId = views.getDualOutputNodeId(folderId, sceneId) ?? '';
    super(scene.getFolder(folderId), name, scene.getFolder(partnerId));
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
  constructor(
    override readonly sourceId: string,
    name: string,
  ) {
    super(getServiceInstance<SourcesService>('SourcesService').views.getSource(sourceId), name);
  }

  get description() {
    return $t('Rename %{sourceName}', { sourceName: this.previousName });
  }
}
