import { Button } from 'antd';
import cx from 'classnames';
import type { CSSProperties, ReactNode } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import styles from './ModalLayout.module.css';
import { Scrollable } from './Scrollable';

interface ModalLayoutProps {
  children?: ReactNode;
  /** In place of the default buttons. */
  footer?: ReactNode;
  hideFooter?: boolean;
  /** Gives the footer a confirm button. */
  onOk?: () => void;
  okText?: string;
  /** In place of closing the child window. */
  onCancel?: () => void;
  confirmLoading?: boolean;
  /** Stays above the body. */
  fixedChild?: ReactNode;
  scrollable?: boolean;
  bodyStyle?: CSSProperties;
  wrapperStyle?: CSSProperties;
  className?: string;
}

const closeChildWindow = () => Services.WindowsService.actions.closeChildWindow();

/** The frame of a dialog: an optional fixed part, the body and the buttons. */
export function ModalLayout(props: ModalLayoutProps) {
  const { children, footer, onOk, okText, onCancel, confirmLoading, fixedChild, bodyStyle } = props;
  const hasOwnHeight = bodyStyle?.height !== undefined;
  return (
    <div className={cx(styles.frame, props.className)} style={props.wrapperStyle}>
      {fixedChild && <div className={styles.fixed}>{fixedChild}</div>}
      <div className={styles.body} style={{ ...(hasOwnHeight && { flex: 'none' }), ...bodyStyle }}>
        {props.scrollable ? (
          <Scrollable style={{ height: '100%' }}>{children}</Scrollable>
        ) : (
          children
        )}
      </div>
      {!props.hideFooter && (
        <div className={styles.footer}>
          {footer ?? (
            <>
              <Button onClick={onCancel ?? closeChildWindow}>{$t('Close')}</Button>
              {onOk && (
                <Button type="primary" onClick={onOk} loading={confirmLoading}>
                  {okText ?? $t('Done')}
                </Button>
              )}
            </>
          )}
        </div>
      )}
    </div>
  );
}
