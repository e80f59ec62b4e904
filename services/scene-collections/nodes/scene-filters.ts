import type { Scene } from 'services/scenes';
import {
  addStoredFilters,
  type StoredFilter,
  saveFilters,
} from 'services/source-filters/stored-filters';
import { Node } from './node';

export class SceneFiltersNode extends Node<{ items: StoredFilter[] }, { scene: Scene }> {
  readonly schemaVersion = 1;

  async save({ scene }: { scene: Scene }) {
    this.data = { items: saveFilters(scene.getSource()) };
  }

  async load({ scene }: { scene: Scene }) {
    addStoredFilters(scene.id, this.data.items);
  }
}
