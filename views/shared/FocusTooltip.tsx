import { ConfigProvider, type GetRef, Tooltip, type TooltipProps } from 'antd';
import { useContext, useRef, useState } from 'react';

const meant = ':hover, :focus-visible, :has(:focus-visible)';

/**
 * A tooltip under the pointer, or at the focus that keys have led there. The focus that comes back with
 * the window shows none: it would cover what is below until the next click. It stays within an element
 * that is marked with `data-tooltips`: a page beside it would hide whole for the smallest corner.
 */
export function FocusTooltip(props: TooltipProps) {
  const [isOpen, setOpen] = useState(false);
  const tooltip = useRef<GetRef<typeof Tooltip>>(null);
  const { getPopupContainer } = useContext(ConfigProvider.ConfigContext);
  const isMeant = () => tooltip.current?.nativeElement.matches(meant) ?? false;
  return (
    <Tooltip
      ref={tooltip}
      open={isOpen}
      onOpenChange={open => setOpen(open && isMeant())}
      trigger={['hover', 'focus']}
      // By the kit's own name for it, a button of ours would pass for one of the kit and lose its look.
      openClassName="has-tooltip"
      getPopupContainer={element =>
        element.closest<HTMLElement>('[data-tooltips]') ??
        getPopupContainer?.(element) ??
        document.body
      }
      {...props}
    />
  );
}
