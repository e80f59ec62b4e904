import { type DragEvent, useState } from 'react';
import {
  chooseSide,
  type DropSide,
  listKeys,
  type RowDrop,
  type RowEntry,
  type RowPlace,
  reportDrop,
} from './row-places';

/** Tells a row from a file, and from a row of another list. */
const dragType = (listName: string) => `application/x-row-of-${listName}`;

/** So near to an end of the list, in pixels, a drag scrolls it. */
const scrollZone = 16;

interface RowDragOptions {
  name: string;
  places: Map<string, RowPlace>;
  /** The last row outside of any folder: the empty area counts as the gap below it. */
  last: RowEntry | undefined;
  openKeys: readonly string[];
  onDrop: (drop: RowDrop) => void;
}

export const findRow = ({ target }: { target: EventTarget }) =>
  (target as Element).closest<HTMLElement>('[data-row]');

function scrollNearEnds({ currentTarget: list, clientY }: DragEvent) {
  const { top, bottom } = list.getBoundingClientRect();
  const distance =
    Math.min(clientY - top - scrollZone, 0) + Math.max(clientY - bottom + scrollZone, 0);
  list.querySelector('.ant-tree-list-holder')?.scrollBy(0, distance);
}

/**
 * Dragging of rows, by handlers for the list. The kit's own takes a row into a closed folder only after
 * a move sideways, and keeps dropped files from the window.
 */
export function useRowDrag({ name, places, last, openKeys, onDrop }: RowDragOptions) {
  const [dragged, setDragged] = useState<RowEntry>();
  const [target, setTarget] = useState<{ key: string; side: DropSide }>();

  function findTarget(event: DragEvent): typeof target {
    const row = findRow(event);
    const entry = row ? places.get(row.dataset.row!)?.entry : last;
    if (!entry || listKeys(dragged!).includes(entry.key)) return undefined;
    if (!row) return { key: entry.key, side: 1 };
    const { top, height } = row.getBoundingClientRect();
    const side = chooseSide(entry, openKeys.includes(entry.key), (event.clientY - top) / height);
    return { key: entry.key, side };
  }

  const isOwn = (event: DragEvent) => dragged && event.dataTransfer.types.includes(dragType(name));

  function follow(event: DragEvent) {
    if (!isOwn(event)) return;
    event.preventDefault();
    event.stopPropagation();
    scrollNearEnds(event);
    const next = findTarget(event);
    if (next?.key !== target?.key || next?.side !== target?.side) setTarget(next);
  }

  function end() {
    setDragged(undefined);
    setTarget(undefined);
  }

  const handlers = {
    onDragStart(event: DragEvent) {
      event.dataTransfer.setData(dragType(name), '');
      event.dataTransfer.effectAllowed = 'move';
      // A picture of the row would cover the mark that tells where it goes.
      event.dataTransfer.setDragImage(
        event.currentTarget.querySelector('[data-drag-image]')!,
        0,
        0,
      );
      setDragged(places.get(findRow(event)?.dataset.row ?? '')?.entry);
    },
    onDragEnter: follow,
    onDragOver: follow,
    onDragLeave(event: DragEvent) {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setTarget(undefined);
    },
    onDrop(event: DragEvent) {
      if (!isOwn(event)) return;
      event.preventDefault();
      event.stopPropagation();
      const found = findTarget(event);
      if (found) onDrop(reportDrop(dragged!, places.get(found.key)!, found.side));
      // A row that has scrolled out of sight is gone, and tells of no end.
      end();
    },
    onDragEnd: end,
  };
  return { handlers, dragged, target };
}
