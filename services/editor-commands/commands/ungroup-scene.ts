import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { Scene, SceneItem, ScenesService } from 'services/scenes';
import { addNodes, copyRecords, type NodeRecord, recordNodes } from 'services/scenes/node-records';
import { getDefined } from 'util/defined';
import { Command } from '../command';
import { type BringBack, removeNodes } from './removal';
import { takeBack } from './take-back';

/** Replaces an item that shows a scene by that scene's nodes, as they lie there. The scene stays. */
export class UngroupSceneCommand extends Command {
  @Inject() private scenesService!: ScenesService;

  private readonly item: SceneItem;
  private readonly scene: Scene;
  private readonly content: NodeRecord[];
  private bringBack?: BringBack;

  constructor(sceneItemId: string) {
    super();
    const { views } = this.scenesService;
    this.item = getDefined(views.getSceneItem(sceneItemId));
    this.scene = this.item.getScene();
    const nodes = getDefined(views.getScene(this.item.sourceId)).getNodes();
    this.content = copyRecords(recordNodes(nodes));
  }

  get description() {
    return $t('Ungroup %{sourceName}', { sourceName: this.item.name });
  }

  async execute() {
    const { scene, content } = this;
    const replaced = this.item.getSelection().withPartners();
    addNodes(scene, content);
    const roots = content.filter(({ parentId }) => !parentId);
    for (const { id, display } of replaced.getItems()) {
      scene.getSelection(roots.filter(root => root.display === display)).placeBefore(id);
    }
    this.bringBack = await removeNodes([replaced]);
  }

  async rollback() {
    await this.bringBack?.();
    takeBack(
      this.scene,
      this.content.map(({ id }) => id),
    );
  }
}
