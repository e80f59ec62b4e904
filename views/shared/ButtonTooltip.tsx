import { Tooltip, type TooltipProps } from 'antd';

/** Names a button under the pointer or with the focus, and lets clicks through to what it covers. */
export const ButtonTooltip = (props: TooltipProps) => (
  <Tooltip
    trigger={['hover', 'focus']}
    mouseEnterDelay={0.4}
    styles={{ root: { pointerEvents: 'none' } }}
    {...props}
  />
);
