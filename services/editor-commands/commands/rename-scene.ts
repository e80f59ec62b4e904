import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { Scene, ScenesService } from 'services/scenes';
import { getDefined } from 'util/defined';
import { Command } from '../command';

export class RenameSceneCommand extends Command {
  @Inject() private scenesService!: ScenesService;

  private readonly scene: Scene;
  private readonly previousName: string;

  constructor(
    sceneId: string,
    private readonly name: string,
  ) {
    super();
    this.scene = getDefined(this.scenesService.views.getScene(sceneId));
    this.previousName = this.scene.name;
  }

  get description() {
    return $t('Rename %{sceneName}', { sceneName: this.previousName });
  }

  execute() {
    this.scene.setName(this.name);
  }

  rollback() {
    this.scene.setName(this.previousName);
  }
}
