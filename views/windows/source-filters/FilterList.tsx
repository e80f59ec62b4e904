/*
 * Lists the filters of a source, with controls on each row to select, show or hide, remove and
 * drag it. `FilterList` provides the order and turns a drop into a command, while `FilterRow`
 * sends the commands that concern one filter. Neither keeps a copy of the filters, so a change
 * becomes visible when the parent passes new ones, and a selection is only reported upwards.
 */
import cx from 'classnames';
import { $t } from 'services/i18n';
import type { FilterState } from 'services/source-filters';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { SortableList, useSortableRow } from 'views/shared/SortableList';
import layout from 'views/shared/WidgetLayout.module.css';
import styles from './SourceFilters.module.css';

/**
 * Just what a row draws, so the parent need not pass the settings of a filter.
 */
type ListedFilter = Pick<FilterState, 'name' | 'visible'>;

interface CommonProps {
  sourceId: string;
  selected?: string;
  onSelect: (name: string) => void;
}

function FilterRow({ sourceId, name, visible, selected, onSelect }: CommonProps & ListedFilter) {
  // Hiding and removing go through `actions` and nothing here waits for them, unlike the move in
  // `FilterList`.
  const { actions } = Services.EditorCommandsService;
  const { rowProps, handleProps, isDragging } = useSortableRow(name, name);
  const isSelected = name === selected;
  return (
    <li
      {...rowProps}
      className={cx(layout.item, styles.row, {
        [layout.selected]: isSelected,
        [styles.dragged]: isDragging,
      })}
    >
      <button
        type="button"
        className={cx(styles.name, { [styles.switchedOff]: !visible })}
        title={name}
        aria-current={isSelected}
        onClick={() => onSelect(name)}
      >
        {name}
      </button>
      <span className={styles.actions}>
        <IconButton
          icon={visible ? 'icon-view' : 'icon-hide'}
          title={visible ? $t('Hide') : $t('Show')}
          onClick={() => actions.executeCommand('ToggleFilterCommand', sourceId, name)}
        />
        <IconButton
          icon="icon-trash"
          title={$t('Remove')}
          onClick={() => actions.executeCommand('RemoveFilterCommand', sourceId, name)}
        />
        <IconButton
          {...handleProps}
          icon="icon-menu"
          title={handleProps['aria-label']}
          placement={false}
          style={{ cursor: 'move' }}
        />
      </span>
    </li>
  );
}

/**
 * The command takes a distance and not a target: dragging the row at index 3 to index 1 sends
 * `names[3]` and -2.
 */
export function FilterList({ filters, ...common }: CommonProps & { filters: ListedFilter[] }) {
  // The names serve as sortable ids, as React keys and as what the commands receive, so they must
  // be unique within a source.
  const names = filters.map(({ name }) => name);
  if (names.length === 0) return <div className={styles.empty}>{$t('No filters yet')}</div>;

  // It waits for the worker, or the dropped row would jump back for a moment.
  const move = (from: number, to: number) =>
    Services.EditorCommandsService.executeCommand(
      'ReorderFiltersCommand',
      common.sourceId,
      names[from],
      to - from,
    );

  // The ids must stand in the same order as the rows, since `move` uses the reported positions as
  // indexes into `names`.
  return (
    <SortableList ids={names} onMove={move}>
      <ul className={styles.list} aria-label={$t('Filters')}>
        {filters.map(filter => (
          <FilterRow key={filter.name} {...filter} {...common} />
        ))}
      </ul>
    </SortableList>
  );
}
