import { Button } from 'antd';
import cx from 'classnames';
import type { CSSProperties, ReactNode } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { LoadingBars } from './LoadingBars';
import styles from './ModalLayout.module.css';
import { Scrollable } from './Scrollable';

interface ButtonsProps {
  /** Gives the footer a confirm button. */
  onOk?: () => void;
  okText?: string;
  okDisabled?: boolean;
  confirmLoading?: boolean;
  /** In place of closing the child window. */
  onCancel?: () => void;
  /** In place of "Close": "Cancel" where closing undoes something. */
  cancelText?: string;
  hideCancel?: boolean;
}

interface ModalLayoutProps extends ButtonsProps {
  children?: ReactNode;
  /** Shows a spinner in place of the children. */
  loading?: boolean;
  /** In place of the default buttons. */
  footer?: ReactNode;
  hideFooter?: boolean;
  /** Stays above the body. */
  fixedChild?: ReactNode;
  /** 200 px without one. */
  fixedHeight?: CSSProperties['height'];
  scrollable?: boolean;
  /** The scrollbar lies in the body's padding, and covers none of the content. */
  snapToWindowEdge?: boolean;
  bodyStyle?: CSSProperties;
  wrapperStyle?: CSSProperties;
  className?: string;
}

const closeChildWindow = () => Services.WindowsService.actions.closeChildWindow();

function Buttons({ onOk, onCancel = closeChildWindow, confirmLoading, ...props }: ButtonsProps) {
  return (
    <>
      {!props.hideCancel && <Button onClick={onCancel}>{props.cancelText ?? $t('Close')}</Button>}
      {onOk && (
        <Button type="primary" onClick={onOk} loading={confirmLoading} disabled={props.okDisabled}>
          {props.okText ?? $t('Done')}
        </Button>
      )}
    </>
  );
}

function Content({ loading, scrollable, snapToWindowEdge, children }: ModalLayoutProps) {
  if (loading) {
    return (
      <div role="status" aria-label={$t('Loading')} className={styles.loading}>
        <LoadingBars width={30} />
      </div>
    );
  }
  if (!scrollable) return children;
  return (
    <Scrollable style={{ height: '100%' }} snapToWindowEdge={snapToWindowEdge}>
      {children}
    </Scrollable>
  );
}

/** The frame of a dialog: an optional fixed part, the body and the buttons. */
export function ModalLayout(props: ModalLayoutProps) {
  const { footer, fixedChild, fixedHeight = 200, bodyStyle } = props;
  const hasOwnHeight = bodyStyle?.height !== undefined;
  return (
    <div className={cx(styles.frame, props.className)} style={props.wrapperStyle}>
      {fixedChild && (
        <div className={styles.fixed} style={{ height: fixedHeight }}>
          {fixedChild}
        </div>
      )}
      <div className={styles.body} style={{ ...(hasOwnHeight && { flex: 'none' }), ...bodyStyle }}>
        <Content {...props} />
      </div>
      {!props.hideFooter && <div className={styles.footer}>{footer ?? <Buttons {...props} />}</div>}
    </div>
  );
}
