import { Switch } from 'antd';
import cx from 'classnames';
import type { ReactNode, Ref } from 'react';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import styles from './SwitchInput.module.css';
import { type InputProps, useInput } from './use-input';

interface SwitchInputProps extends InputProps<boolean> {
  checkedChildren?: ReactNode;
  unCheckedChildren?: ReactNode;
  /** With `layout` "horizontal": a larger switch that shows a check mark while on. */
  checkmark?: boolean;
  inputRef?: Ref<HTMLButtonElement>;
}

/** With a `layout` "horizontal" of its own, the label follows the switch. */
export const SwitchInput = InputComponent((props: SwitchInputProps) => {
  const { inputAttrs, wrapperAttrs, dataAttrs } = useInput('switch', props);
  const { value, onChange, disabled, readOnly, size = 'small' } = inputAttrs;
  const attrs = {
    ...dataAttrs,
    'aria-label': inputAttrs['aria-label'],
    checked: !!value,
    disabled: disabled || readOnly,
    size: size === 'small' ? size : undefined,
    unCheckedChildren: props.unCheckedChildren && (
      <span className={styles.offText}>{props.unCheckedChildren}</span>
    ),
    onChange: (isOn: boolean) => onChange(isOn),
    ref: props.inputRef,
  };

  if (props.layout !== 'horizontal') {
    return (
      <InputWrapper {...wrapperAttrs}>
        <Switch {...attrs} checkedChildren={props.checkedChildren} />
      </InputWrapper>
    );
  }
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button
    <label className={cx(styles.line, props.className)} style={props.style} hidden={props.hidden}>
      <Switch {...attrs} checkedChildren={props.checkmark && <i className="icon-check-mark" />} />
      {!props.nolabel && props.label}
    </label>
  );
});
