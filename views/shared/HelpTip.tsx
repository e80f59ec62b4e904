import cx from 'classnames';
import type { CSSProperties, ReactNode } from 'react';
import { $t } from 'services/i18n';
import styles from './HelpTip.module.css';
import { IconButton } from './IconButton';
import { useDismissable } from './use-dismissable';

interface HelpTipProps {
  dismissableKey: string;
  title: string;
  /** Where the box lies, such as its `top` and `left`. */
  position?: CSSProperties;
  /** The side of the box that has the arrow. */
  tipPosition?: 'left' | 'right';
  /** At the top it points up; else to that side. */
  arrowPosition?: 'top' | 'bottom';
  children?: ReactNode;
}

/** Points at something and explains it, until the user closes it for good. */
export function HelpTip({ dismissableKey, title, position, children, ...arrow }: HelpTipProps) {
  const { isShown, dismiss } = useDismissable(dismissableKey);
  if (!isShown) return null;
  const looks = {
    [styles.arrowRight]: arrow.tipPosition === 'right',
    [styles.arrowTop]: arrow.arrowPosition === 'top',
    [styles.arrowBottom]: arrow.arrowPosition === 'bottom',
  };
  return (
    <div role="note" aria-label={title} className={cx(styles.tip, looks)} style={position}>
      <div className={styles.title}>
        <i className="icon-information" aria-hidden />
        <span>{title}</span>
        <IconButton icon="icon-close" title={$t('Close')} placement={false} onClick={dismiss} />
      </div>
      <div className={styles.body}>{children}</div>
    </div>
  );
}
