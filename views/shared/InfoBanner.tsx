import cx from 'classnames';
import type { CSSProperties, MouseEvent, ReactNode } from 'react';
import { $t } from 'services/i18n';
import { IconButton } from './IconButton';
import styles from './InfoBanner.module.css';
import { useDismissable } from './use-dismissable';

interface InfoBannerProps {
  message: ReactNode;
  /** Without one it has the accent colour. */
  type?: 'info' | 'warning';
  /** Gives it a close mark. */
  dismissableKey?: string;
  onClick?: () => void;
  id?: string;
  className?: string;
  style?: CSSProperties;
}

const alone = (action: () => void) => (event: MouseEvent) => {
  event.stopPropagation();
  action();
};

/** A notice of one line. */
export function InfoBanner({ message, type, dismissableKey, onClick, ...props }: InfoBannerProps) {
  const { isShown, dismiss } = useDismissable(dismissableKey);
  if (!isShown) return null;
  const content = (
    <>
      <i className="icon-information" aria-hidden />
      <span>{message}</span>
    </>
  );
  return (
    <div {...props} className={cx(styles.banner, type && styles[type], props.className)}>
      {onClick ? (
        <button type="button" className={styles.message} onClick={alone(onClick)}>
          {content}
        </button>
      ) : (
        <div className={styles.message}>{content}</div>
      )}
      {dismissableKey && (
        <IconButton
          icon="icon-close"
          title={$t('Close')}
          placement={false}
          className={styles.close}
          onClick={alone(dismiss)}
        />
      )}
    </div>
  );
}
