import { Alert } from 'antd';
import cx from 'classnames';
import { type ReactNode, useState } from 'react';
import { $t } from 'services/i18n';
import { errorTypes, type StreamErrorRecord } from 'services/streaming/stream-error';
import { useDismissable } from 'views/shared/use-dismissable';
import styles from './MessageLayout.module.css';

interface MessageLayoutProps {
  error?: StreamErrorRecord;
  /** The title, in place of the error's message. */
  message?: string;
  type?: 'error' | 'info' | 'success';
  /** Without an error. */
  details?: string;
  /** The link to the details keeps away from the body's button. */
  hasButton?: boolean;
  dismissableKey?: string;
  closable?: boolean;
  onClose?: () => void;
  children?: ReactNode;
}

/** A box with a title, a body, and details for whoever asks. */
export function MessageLayout({ error, type = 'error', ...props }: MessageLayoutProps) {
  const [isErrorDetailsShown, setErrorDetailsShown] = useState(false);
  if (!useDismissable(props.dismissableKey).isShown) return null;

  const details = error?.details ?? props.details;
  const request = [error?.status, error?.statusText, error?.url].filter(Boolean).join(' ');
  const description = (props.children || details) && (
    <>
      {props.children}
      {details && !isErrorDetailsShown && (
        <p className={cx({ [styles.besideButton]: props.hasButton })}>
          <button type="button" className="link" onClick={() => setErrorDetailsShown(true)}>
            {$t('Show details')}
          </button>
        </p>
      )}
      {details && isErrorDetailsShown && (
        <p className={styles.details}>{`${details}\n\n${request}`.trim()}</p>
      )}
    </>
  );
  return (
    <Alert
      className={styles.container}
      type={type}
      title={props.message || error?.message || (error && errorTypes[error.type]?.message)}
      description={description}
      closable={props.closable && { closeIcon: true, onClose: props.onClose }}
      showIcon
    />
  );
}
