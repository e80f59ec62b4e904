import Fuse from 'fuse.js';
import type { SceneCollectionEntry } from 'services/scene-collections';

type Listed = Pick<SceneCollectionEntry, 'name' | 'modified'>;

/** The last changed first; with a search, those that match, the best first. */
export function listCollections<Entry extends Listed>(entries: Entry[], search: string): Entry[] {
  const byDate = entries.toSorted((a, b) => b.modified.localeCompare(a.modified));
  if (!search.trim()) return byDate;
  const index = new Fuse(byDate, { keys: ['name'], ignoreLocation: true, threshold: 0.3 });
  return index.search(search.trim()).map(({ item }) => item);
}
