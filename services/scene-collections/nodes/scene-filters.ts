import { Inject } from 'services/core';
import type { Scene } from 'services/scenes';
import type { SourceFiltersService } from 'services/source-filters';
import { readFilters, type StoredFilter, saveFilters } from './filters';
import { Node } from './node';

export class SceneFiltersNode extends Node<{ items: StoredFilter[] }, { scene: Scene }> {
  readonly schemaVersion = 1;

  @Inject() private sourceFiltersService!: SourceFiltersService;

  async save({ scene }: { scene: Scene }) {
    this.data = { items: saveFilters(scene.getSource()) };
  }

  async load({ scene }: { scene: Scene }) {
    const { types } = this.sourceFiltersService.state;
    for (const filter of readFilters(this.data.items)) {
      if (types.some(({ type }) => type === filter.type))
        this.sourceFiltersService.addCopy(scene.id, filter);
    }
  }
}
