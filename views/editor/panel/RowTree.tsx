import { type GetRef, Tree } from 'antd';
import cx from 'classnames';
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useMeasure } from 'views/hooks/use-measure';
import styles from './RowTree.module.css';
import { HasCursorContext, titleId } from './row-parts';
import { findPlaces, type RowDrop, type RowEntry } from './row-places';
import { findRow, useRowDrag } from './use-row-drag';

const rowHeight = 32;
const indent = 16;
/** Of a list that is not measured yet. Its rows then appear with the view that holds it. */
const usualHeight = 6 * rowHeight;
const none: string[] = [];

const dropLooks = { [-1]: styles.dropAbove, 0: styles.dropInside, 1: styles.dropBelow };

/** A row that was chosen by a click or a key, with the keys that were held. */
export interface RowChoice {
  key: string;
  ctrlKey: boolean;
  shiftKey: boolean;
}

interface RowTreeProps {
  /** Tells it from the other lists; in small letters. */
  name: string;
  label: string;
  entries: RowEntry[];
  renderRow: (key: string) => ReactNode;
  selectedKeys: string[];
  openKeys?: string[];
  /** Scrolls to that row whenever this is another object. */
  reveal?: { key: string };
  onChoose: (choice: RowChoice) => void;
  onOpen?: (key: string) => void;
  onToggle?: (key: string) => void;
  /** The key is empty beside the rows. */
  onMenu: (key: string, event: MouseEvent) => void;
  onDrop: (drop: RowDrop) => void;
  /** Shown while there are no rows. */
  children?: ReactNode;
}

/**
 * The list of scenes and that of sources. Only the rows in sight exist. Reached with Tab it takes the
 * arrow keys, which move a cursor; after a click it leaves them to the editor.
 */
export function RowTree(props: RowTreeProps) {
  const { entries, selectedKeys, openKeys = none, reveal } = props;
  const frame = useRef<HTMLDivElement>(null);
  const tree = useRef<GetRef<typeof Tree>>(null);
  const height = useMeasure(frame, (_width, height) => height);
  const places = useMemo(() => findPlaces(entries), [entries]);
  const drag = useRowDrag({ ...props, places, openKeys, last: entries.at(-1) });
  const [cursor, setCursor] = useState<string | null>(null);

  // In a list without room even the first row would seem to need scrolling.
  const hasRoom = Boolean(height);
  useEffect(() => {
    if (reveal && hasRoom) tree.current?.scrollTo(reveal);
  }, [reveal, hasRoom]);

  /** The frame takes no keys itself, and Tab goes on from it into the list. */
  function leaveKeys() {
    frame.current?.focus({ preventScroll: true });
    setCursor(null);
  }

  function onClick(event: MouseEvent) {
    const key = findRow(event)?.dataset.row;
    if (key) props.onChoose({ key, ctrlKey: event.ctrlKey, shiftKey: event.shiftKey });
  }

  function onDoubleClick(event: MouseEvent) {
    const key = findRow(event)?.dataset.row;
    if (key && !(event.target as Element).closest('button')) props.onOpen?.(key);
  }

  function onKeyDown({ key, ctrlKey, shiftKey, target }: KeyboardEvent) {
    if (!cursor) return;
    if (key === ' ' || key === 'Enter') props.onChoose({ key: cursor, ctrlKey, shiftKey });
    // The focus may be in the row that the cursor leaves.
    if (/^(Arrow|Home|End)/.test(key))
      (target as Element).closest<HTMLElement>('[role=tree]')?.focus();
  }

  function onContextMenu(event: MouseEvent) {
    const isByPointer = event.button === 2;
    if (isByPointer) {
      leaveKeys();
      return props.onMenu(findRow(event)?.dataset.row ?? '', event);
    }
    // The menu opens at the focus.
    const key = cursor ?? selectedKeys[0] ?? '';
    frame.current?.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`)?.focus();
    props.onMenu(key, event);
  }

  const renderTitle = ({ key }: RowEntry) => (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: to the browser, what can have the focus is a group
    <div
      data-row={key}
      // Else the kit's "---" is the tooltip of each row.
      title=""
      aria-labelledby={titleId(key)}
      draggable
      tabIndex={-1}
      className={cx(
        styles.row,
        key === cursor && styles.cursor,
        key === drag.dragged?.key && styles.dim,
        key === drag.target?.key && dropLooks[drag.target.side],
      )}
      style={
        {
          height: rowHeight,
          '--indent': `${((places.get(key)?.path.length ?? 1) - 1) * indent}px`,
        } as object
      }
    >
      <HasCursorContext value={key === cursor}>{props.renderRow(key)}</HasCursorContext>
    </div>
  );

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the rows of the tree inside
    <div
      ref={frame}
      tabIndex={-1}
      className={cx('studio-controls-selector', styles.frame)}
      {...drag.handlers}
      {...{ onClick, onDoubleClick, onContextMenu }}
      onClickCapture={event => event.detail > 0 && leaveKeys()}
      onDragEndCapture={leaveKeys}
      onMouseMove={() => setCursor(null)}
      onBlur={event => !event.currentTarget.contains(event.relatedTarget) && setCursor(null)}
    >
      <span data-drag-image className={styles.dot} />
      {entries.length === 0 && props.children}
      {entries.length > 0 && (
        <Tree<RowEntry>
          ref={tree}
          aria-label={props.label}
          blockNode
          multiple
          motion={false}
          height={Math.max(height ?? usualHeight, 1)}
          itemHeight={rowHeight}
          treeData={entries}
          titleRender={renderTitle}
          selectedKeys={selectedKeys}
          expandedKeys={openKeys}
          defaultExpandParent={false}
          activeKey={cursor}
          onActiveChange={key => key && setCursor(String(key))}
          onExpand={(_keys, { node }) => props.onToggle?.(node.key)}
          onKeyDown={onKeyDown}
        />
      )}
    </div>
  );
}
