import cx from 'classnames';
import { type ComponentProps, createContext, type ReactNode, useContext } from 'react';
import { IconButton } from 'views/shared/IconButton';
import styles from './RowTree.module.css';

/** Whether the arrow keys have led to this row. */
export const HasCursorContext = createContext(false);

export const titleId = (rowKey: string) => `title-${rowKey}`;

interface RowTitleProps {
  rowKey: string;
  isDim?: boolean;
  children: string;
}

/** Names its row. A name that the icons leave no room for is there as a tooltip. */
export const RowTitle = ({ rowKey, isDim, children }: RowTitleProps) => (
  <span id={titleId(rowKey)} title={children} className={cx(styles.title, { [styles.dim]: isDim })}>
    {children}
  </span>
);

/** The icons at the end of a row. They show under the pointer and at the cursor. */
export const RowActions = ({ children }: { children: ReactNode }) => (
  <span className={styles.actions}>{children}</span>
);

interface RowButtonProps extends ComponentProps<typeof IconButton> {
  /** It tells of an unusual state, and so it always shows. */
  staysVisible?: boolean;
}

/** Tab reaches only those in the row with the cursor. */
export function RowButton({ staysVisible, ...props }: RowButtonProps) {
  return (
    <IconButton
      placement="left"
      tabIndex={useContext(HasCursorContext) ? 0 : -1}
      data-stays-visible={staysVisible || undefined}
      // The tree would take them for its row.
      onKeyDown={event => ['Enter', ' '].includes(event.key) && event.stopPropagation()}
      {...props}
    />
  );
}
