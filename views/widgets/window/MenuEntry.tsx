import cx from 'classnames';
import type { ReactNode } from 'react';
import columns from 'views/shared/WidgetLayout.module.css';
import { useWidget } from './widget-module';
import styles from './window.module.css';

interface MenuEntryProps {
  tab: string;
  title: string;
  /** Controls of the entry; using them doesn't choose it. */
  before?: ReactNode;
  children?: ReactNode;
}

export function MenuEntry({ tab, title, before, children }: MenuEntryProps) {
  const { selectedTab, onMenuClickHandler } = useWidget();
  const isSelected = tab === selectedTab;
  return (
    <div className={cx(columns.item, styles.entry, { [columns.selected]: isSelected })}>
      {before}
      <button
        type="button"
        className={styles.title}
        title={title}
        aria-current={isSelected}
        onClick={() => onMenuClickHandler({ key: tab })}
      >
        <span className="two-lines">{title}</span>
      </button>
      {children}
    </div>
  );
}
