import { Inject } from 'services/core';
import type { Scene, ScenesService } from 'services/scenes';
import type { TransitionsService } from 'services/transitions';
import { HotkeysNode } from './hotkeys';
import { ArrayNode, saved } from './node';
import { SceneFiltersNode } from './scene-filters';
import { SceneItemsNode } from './scene-items';
import { withoutRepeats } from './without-repeats';

interface StoredScene {
  id: string;
  name: string;
  active?: boolean;
  sceneItems: SceneItemsNode;
  hotkeys?: HotkeysNode;
  filters?: SceneFiltersNode;
}

/** In the order in which the user sees them. */
export class ScenesNode extends ArrayNode<StoredScene, Scene> {
  readonly schemaVersion = 1;

  @Inject() private scenesService!: ScenesService;
  @Inject() private transitionsService!: TransitionsService;

  getItems(): Scene[] {
    return this.scenesService.views.scenes;
  }

  async saveItem(scene: Scene): Promise<StoredScene> {
    return {
      id: scene.id,
      name: scene.name,
      // The collection comes back without studio mode, and maybe on air.
      active: scene.id === this.transitionsService.getLiveSceneId(),
      sceneItems: await saved(new SceneItemsNode(), { scene }),
      hotkeys: await saved(new HotkeysNode(), { sceneId: scene.id }),
      filters: await saved(new SceneFiltersNode(), { scene }),
    };
  }

  async loadItem({ id, name = '', sceneItems, hotkeys, filters }: StoredScene) {
    const scene = this.scenesService.createScene(name, { sceneId: id });
    await filters?.load({ scene });
    await hotkeys?.load({ sceneId: id });
    // An item can show a scene that comes later.
    return () => sceneItems.load({ scene });
  }

  override async load() {
    this.data.items = withoutRepeats(this.data.items, ({ id }) => id);
    await super.load();
    const { items } = this.data;
    const active = items.find(scene => scene.active) ?? items.at(0);
    if (active) this.scenesService.makeSceneActive(active.id);
  }
}
