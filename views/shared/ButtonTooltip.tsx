import type { TooltipProps } from 'antd';
import { FocusTooltip } from './FocusTooltip';

/** Names a button, and lets clicks through to what it covers. */
export const ButtonTooltip = (props: TooltipProps) => (
  <FocusTooltip mouseEnterDelay={0.4} styles={{ root: { pointerEvents: 'none' } }} {...props} />
);
