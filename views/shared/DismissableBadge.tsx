import cx from 'classnames';
import type { CSSProperties, ReactNode } from 'react';
import { $t } from 'services/i18n';
import styles from './DismissableBadge.module.css';
import { useDismissable } from './use-dismissable';

interface DismissableBadgeProps {
  dismissableKey: string;
  /** A text is translated here. */
  content?: ReactNode;
  size?: 'standard' | 'small';
  absolute?: boolean;
  style?: CSSProperties;
}

/** Marks something as new until its key is dismissed. */
export function DismissableBadge({ content = 'New', size, ...props }: DismissableBadgeProps) {
  if (!useDismissable(props.dismissableKey).isShown) return null;
  const looks = { [styles.small]: size === 'small', [styles.absolute]: props.absolute };
  return (
    <span className={cx(styles.badge, looks)} style={props.style}>
      {typeof content === 'string' ? $t(content) : content}
    </span>
  );
}
