import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { SceneNode, ScenesService } from 'services/scenes';
import type { Selection } from 'services/selection';
import { getDefined } from 'util/defined';
import { v4 as uuid } from 'uuid';
import { Command } from '../command';
import { addNodes, copyRecords, type NodeRecord, recordNodes } from './node-records';

interface CreateSceneOptions {
  /** The id of a scene to copy. Both scenes then show the same sources. */
  duplicateItemsFromScene?: string;
  /** Nodes that go into the new scene, which is shown in their place. */
  groupFromOrigin?: { originSceneId: string; originItemIds: string[] };
}

/** Makes a scene, and answers its id. The user stays in the scene that is active. */
export class CreateSceneCommand extends Command {
  @Inject() private scenesService!: ScenesService;

  private readonly sceneId = `scene_${uuid()}`;
  private readonly content: NodeRecord[] = [];
  private readonly group?: Selection;
  private readonly groupItemId = uuid();
  private dissolveGroup?: () => void;
  private previousSceneId = '';

  constructor(
    private readonly name: string,
    { duplicateItemsFromScene, groupFromOrigin }: CreateSceneOptions = {},
  ) {
    super();
    const getScene = (id: string) => getDefined(this.scenesService.views.getScene(id));
    if (duplicateItemsFromScene) this.copy(getScene(duplicateItemsFromScene).getNodes());
    if (groupFromOrigin) {
      const { originSceneId, originItemIds } = groupFromOrigin;
      this.group = getScene(originSceneId).getSelection(originItemIds);
      this.group.freeze();
      this.copy(this.group.getNodes());
    }
  }

  private copy(nodes: SceneNode[]) {
    this.content.push(...copyRecords(recordNodes(nodes)));
  }

  get description() {
    return $t('Create %{sceneName}', { sceneName: this.name });
  }

  execute(): string {
    const { sceneId } = this;
    this.previousSceneId = this.scenesService.views.activeSceneId;
    const scene = this.scenesService.createScene(this.name, { sceneId });
    addNodes(scene, this.content);
    if (this.group) this.dissolveGroup = replaceByScene(this.group, sceneId, this.groupItemId);
    return sceneId;
  }

  rollback() {
    // Before the scene goes: sources go with the last item that shows them.
    this.dissolveGroup?.();
    const { views } = this.scenesService;
    if (views.activeSceneId === this.sceneId) views.getScene(this.previousSceneId)?.makeActive();
    views.getScene(this.sceneId)?.remove();
  }
}

/** Returns what brings the nodes back; the item that shows the scene goes with the scene. */
function replaceByScene(nodes: Selection, sceneId: string, itemId: string): () => void {
  const origin = getDefined(nodes.getScene());
  const order = origin.getNodesIds();
  const records = recordNodes(nodes.getNodes());
  const [first] = nodes.getRootNodes();
  if (!first) return () => undefined;
  origin.addSource(sceneId, { id: itemId, display: first.display }).placeBefore(first.id);
  nodes.remove();
  return () => {
    addNodes(origin, records);
    origin.setNodesOrder(order);
  };
}
