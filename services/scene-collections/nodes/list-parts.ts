import type { StoredFilter } from 'services/source-filters/stored-filters';
import type { RootNode } from './root';

const nameFilters = (ownerId: string, filters: StoredFilter[] = []) =>
  filters.map(({ name }) => `${ownerId} ${name}`);

/** A name for each thing of a collection that a load may have to leave out, or to replace. */
export function listParts({ data: { sources, scenes, transitions } }: RootNode): string[] {
  return [
    ...sources.data.items.flatMap(({ id, filters }) => [id, ...nameFilters(id, filters?.items)]),
    ...scenes.data.items.flatMap(({ id, sceneItems, filters }) => [
      id,
      ...sceneItems.data.items.map(node => `${id} ${node.id}`),
      ...nameFilters(id, filters?.data.items),
    ]),
    ...transitions.data.transitions.map(({ id, type }) => `${id} ${type}`),
  ];
}
