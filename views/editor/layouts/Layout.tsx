import cx from 'classnames';
import type { ReactNode } from 'react';
import type { LayoutSlot } from 'services/layout/layout-data';
import { ResizeBar } from 'views/root/ResizeBar';
import type { LayoutShape, Part } from './index';
import styles from './Layout.module.css';
import { getLeastSizes, getMinimums, type SlotMinimums, useLayout } from './use-layout';

interface LayoutProps {
  shape: LayoutShape;
  childrenMins: SlotMinimums;
  slots: Partial<Record<LayoutSlot, ReactNode>>;
}

/** Divides the editor page into the slots of one layout, with a bar between each two parts. */
export function Layout({ shape, childrenMins, slots }: LayoutProps) {
  const { isColumns, parts } = shape;
  const { componentRef, resizes, bindBar } = useLayout(shape, childrenMins);

  const renderPart = (part: Part, isStacked: boolean): ReactNode => {
    const sizes = getLeastSizes(isStacked ? 'y' : 'x', getMinimums(part, childrenMins));
    return part.map((entry, at) => {
      const style = { [isStacked ? 'minHeight' : 'minWidth']: sizes[at] };
      return Array.isArray(entry) ? (
        <div key={entry.join()} className={styles.band} style={style}>
          {renderPart(entry, false)}
        </div>
      ) : (
        <div key={entry} className={styles.cell} style={style} data-slot={entry}>
          <div className={styles.content}>{slots[entry]}</div>
        </div>
      );
    });
  };

  const [rest, ...sized] = parts;
  return (
    <div data-name="editor-page" className={styles.page}>
      <div ref={componentRef} className={isColumns ? styles.columns : styles.rows}>
        <div className={cx(styles.part, styles.rest)}>{renderPart(rest, isColumns)}</div>
        {sized.map((part, index) => {
          const bar = index === 0 ? 'bar1' : 'bar2';
          return (
            <ResizeBar
              key={bar}
              position={isColumns ? 'right' : 'top'}
              className={styles.part}
              style={{ flexBasis: `${resizes[bar] * 100}%` }}
              {...bindBar(bar)}
            >
              {renderPart(part, isColumns)}
            </ResizeBar>
          );
        })}
      </div>
    </div>
  );
}
