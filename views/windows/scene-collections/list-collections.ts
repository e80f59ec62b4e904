import type { SceneCollectionEntry } from 'services/scene-collections';
import { findSimilar } from 'views/shared/find-similar';

type Listed = Pick<SceneCollectionEntry, 'name' | 'modified'>;

/** The last changed first; with a search, those that match, the best first. */
export function listCollections<Entry extends Listed>(entries: Entry[], search: string): Entry[] {
  const byDate = entries.toSorted((a, b) => b.modified.localeCompare(a.modified));
  return search.trim() ? findSimilar(byDate, search.trim(), ['name']) : byDate;
}
