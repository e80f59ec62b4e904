import type { TooltipProps } from 'antd';
import cx from 'classnames';
import type { ComponentProps } from 'react';
import { ButtonTooltip } from './ButtonTooltip';

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** The icon's classes, such as "icon-trash". */
  icon: string;
  /** Its name for screen readers, and its tooltip. */
  title: string;
  /** For a switch: whether it is on. */
  active?: boolean;
  large?: boolean;
  /** Of the tooltip; `false` for none. */
  placement?: TooltipProps['placement'] | false;
}

/** An icon that acts as a button. */
export function IconButton({ icon, title, active, large, placement, ...props }: IconButtonProps) {
  const button = (
    <button
      type="button"
      aria-label={title}
      aria-pressed={active}
      {...props}
      className={cx('icon-button', { 'icon-button--lg': large }, props.className)}
    >
      <i className={icon} aria-hidden />
    </button>
  );
  if (placement === false) return button;
  return (
    <ButtonTooltip title={title} placement={placement}>
      {button}
    </ButtonTooltip>
  );
}
