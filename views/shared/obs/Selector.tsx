import {
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import {
  arrayMove,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import cx from 'classnames';
import { $t } from 'services/i18n';
import styles from './Selector.module.css';

interface EntryProps {
  id: string;
  text: string;
  isActive: boolean;
  disabled?: boolean;
  onSelect: (item: string) => void;
}

function Entry({ id, text, isActive, disabled, onSelect }: EntryProps) {
  const { setNodeRef, transform, transition, isDragging, attributes, listeners } = useSortable({
    id,
    disabled,
  });
  return (
    <li
      ref={setNodeRef}
      className={cx(styles.entry, { [styles.active]: isActive, [styles.dragged]: isDragging })}
      style={{ transform: CSS.Translate.toString(transform && { ...transform, x: 0 }), transition }}
    >
      <button
        type="button"
        className={styles.text}
        title={text}
        aria-pressed={isActive}
        disabled={disabled}
        onClick={() => onSelect(text)}
      >
        <bdi>{text}</bdi>
      </button>
      <button
        {...attributes}
        {...listeners}
        type="button"
        className={styles.handle}
        aria-label={$t('Move %{name}', { name: text })}
        disabled={disabled}
      >
        <i className="icon-menu" />
      </button>
    </li>
  );
}

interface SelectorProps extends Pick<EntryProps, 'disabled' | 'onSelect'> {
  items: string[];
  active?: string;
  emptyText: string;
  onSort: (items: string[]) => void;
}

/** Texts to select one from and to put in order, by their handles with mouse or keys. */
export function Selector({ items, active, emptyText, onSort, ...entry }: SelectorProps) {
  const sensors = useSensors(
    useSensor(PointerSensor),
    useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }),
  );
  // A text may occur twice.
  const counts = new Map<string, number>();
  const ids = items.map(
    item => `${counts.set(item, (counts.get(item) ?? 0) + 1).get(item)} ${item}`,
  );

  function onDragEnd({ active, over }: DragEndEvent) {
    if (!over || over.id === active.id) return;
    onSort(arrayMove(items, ids.indexOf(String(active.id)), ids.indexOf(String(over.id))));
  }

  return (
    <DndContext sensors={sensors} onDragEnd={onDragEnd}>
      <SortableContext items={ids} strategy={verticalListSortingStrategy}>
        <ul className={styles.list}>
          {items.length === 0 && <li className={styles.empty}>{emptyText}</li>}
          {items.map((text, index) => (
            <Entry
              key={ids[index]}
              id={ids[index]}
              text={text}
              isActive={text === active}
              {...entry}
            />
          ))}
        </ul>
      </SortableContext>
    </DndContext>
  );
}
