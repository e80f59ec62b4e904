import type { TooltipProps as KitTooltipProps } from 'antd';
import cx from 'classnames';
import type { CSSProperties, MouseEventHandler, ReactNode } from 'react';
import { FocusTooltip } from './FocusTooltip';
import styles from './Tooltip.module.css';

interface TooltipProps {
  title: string;
  id?: string;
  className?: string;
  style?: CSSProperties;
  wrapperStyle?: CSSProperties;
  lightShadow?: boolean;
  placement?: KitTooltipProps['placement'];
  content?: ReactNode;
  disabled?: boolean;
  autoAdjustOverflow?: boolean;
  /** Forces it shown or hidden. */
  visible?: boolean;
  onClick?: MouseEventHandler<HTMLDivElement>;
  children?: ReactNode;
}

const insideOf = (element: HTMLElement) => element;

/** A text that appears while the pointer is on the content. */
export function Tooltip({
  placement = 'bottom',
  autoAdjustOverflow = true,
  ...props
}: TooltipProps) {
  const { title, id, className, style, wrapperStyle, lightShadow, content, children } = props;
  const inner = (
    <div className={styles.content}>
      {content}
      {children}
    </div>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: passes on clicks that belong to the content
    // biome-ignore lint/a11y/useKeyWithClickEvents: the content has its own keys
    <div
      id={id}
      className={cx(styles.wrapper, className, { [styles.lightShadow]: lightShadow })}
      style={wrapperStyle}
      onClick={props.onClick}
    >
      {props.disabled ? (
        inner
      ) : (
        <FocusTooltip
          {...(props.visible !== undefined && { open: props.visible })}
          title={title}
          placement={placement}
          styles={{ root: style }}
          trigger={['hover', 'focus', 'click']}
          mouseLeaveDelay={0.1}
          autoAdjustOverflow={autoAdjustOverflow}
          getPopupContainer={insideOf}
        >
          {inner}
        </FocusTooltip>
      )}
    </div>
  );
}
