import { $t } from 'services/i18n';
import { getOS, OS } from 'services/utils/operating-system';
import type { RootNode } from './nodes/root';

/** What a load had to leave out of a collection, by name. */
export interface LostParts {
  /** Sources of types that this system doesn't have. */
  unsupported: string[];
  /** Sources that the engine couldn't make. */
  failed: string[];
  /** Filters and transitions. */
  others: string[];
  collection: string;
  /** The file as it was. */
  keptIn: string;
}

const ownersOf = ({ data: { sources, scenes } }: RootNode) => [
  ...sources.data.items.map(({ id, name, filters }) => ({ id, name, filters: filters?.items })),
  ...scenes.data.items.map(({ id, name, filters }) => ({ id, name, filters: filters?.data.items })),
];

/** The names of the filters and transitions that the studio has left out, but for the filters of lost sources. */
export function nameLostParts(file: RootNode, loaded: RootNode): string[] {
  const loadedOwners = new Map(ownersOf(loaded).map(owner => [owner.id, owner.filters ?? []]));
  const filters = ownersOf(file).flatMap(({ id, name, filters = [] }) => {
    const left = loadedOwners.get(id);
    const lost = filters.filter(filter => left && !left.some(other => other.name === filter.name));
    return lost.map(filter => `${filter.name} (${name})`);
  });
  const transitions = file.data.transitions.data.transitions.filter(
    ({ id, type }) =>
      !loaded.data.transitions.data.transitions.some(
        other => other.id === id && other.type === type,
      ),
  );
  return [...filters, ...transitions.map(({ name }) => name)];
}

const list = (names: string[]) => names.join(', ');

/** A paragraph for each kind. None when the user misses nothing. */
export function describeLostParts(lost: LostParts): string[] {
  const { unsupported, failed, others, collection, keptIn } = lost;
  const paragraphs = [];
  if (unsupported.length > 0) {
    const text = $t('One or more scene items were removed because they are not supported');
    paragraphs.push(`${text}: ${list(unsupported)}`);
  }
  if (failed.length > 0) {
    const inputs = list(failed);
    const text =
      getOS() === OS.Mac
        ? $t(
            'Scene items were removed because there was an error loading them: %{inputs}.\n\nPlease accept or reject permissions to view the Quillmarch Editor panel',
            { inputs },
          )
        : $t('Scene items were removed because there was an error loading them: %{inputs}.', {
            inputs,
          });
    paragraphs.push(text);
  }
  if (others.length > 0) {
    paragraphs.push($t('These could not be loaded: %{names}.', { names: list(others) }));
  }
  if (paragraphs.length === 0) return [];
  const kept = $t('"%{collection}" is kept as it was in %{keptIn}', { collection, keptIn });
  return [...paragraphs, kept];
}
