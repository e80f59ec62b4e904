import type { TooltipProps } from 'antd';
import type { CSSProperties, ReactNode } from 'react';
import { FocusTooltip } from '../FocusTooltip';
import styles from './BoolButtonInput.module.css';
import { InputComponent } from './InputComponent';
import { type InputProps, useInput } from './use-input';

export interface BoolButtonInputProps extends InputProps<boolean> {
  tooltip?: ReactNode;
  tooltipPlacement?: TooltipProps['placement'];
  checkboxStyles?: CSSProperties;
  /** Laid over `checkboxStyles` while it is on. */
  checkboxActiveStyles?: CSSProperties;
}

/** A small square that is on or off. It shows its label, or else a check mark while on. */
export const BoolButtonInput = InputComponent((props: BoolButtonInputProps) => {
  const { inputAttrs, dataAttrs } = useInput('bool-button', props);
  const { label, tooltip } = props;
  const isOn = !!inputAttrs.value;
  const tip = typeof tooltip === 'string' ? tooltip : undefined;
  return (
    <FocusTooltip title={tooltip} placement={props.tooltipPlacement}>
      <button
        {...dataAttrs}
        type="button"
        data-value={isOn}
        aria-pressed={isOn}
        aria-label={props['aria-label'] ?? tip ?? inputAttrs['aria-label']}
        disabled={props.disabled}
        className={styles.button}
        style={{ ...props.checkboxStyles, ...(isOn && props.checkboxActiveStyles) }}
        onClick={() => inputAttrs.onChange(!isOn)}
      >
        {label ?? (isOn && <i className="icon-check-mark" />)}
      </button>
    </FocusTooltip>
  );
});
