import { Checkbox } from 'antd';
import { $t } from 'services/i18n';
import { HelpMark } from './HelpMark';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import { type InputProps, useInput } from './use-input';

/** A box with its label beside it, without a row. One that is `required` must be ticked. */
export const CheckboxInput = InputComponent((props: InputProps<boolean>) => {
  const { inputAttrs, wrapperAttrs, dataAttrs } = useInput('checkbox', props);
  const { value, onChange, disabled, readOnly } = inputAttrs;
  const box = (
    <div className={props.className} style={props.style} hidden={props.hidden}>
      <Checkbox
        {...dataAttrs}
        data-value={!!value}
        aria-label={props.label ? props['aria-label'] : inputAttrs['aria-label']}
        checked={!!value}
        disabled={disabled || readOnly}
        onChange={() => onChange(!value)}
      >
        {props.label}
      </Checkbox>
      {props.tooltip && <HelpMark tooltip={props.tooltip} />}
    </div>
  );
  if (!props.required) return box;

  const { name, initialValue, recordEdit } = wrapperAttrs;
  return (
    <InputWrapper
      {...{ name, initialValue, recordEdit }}
      nolabel
      layout="inline"
      style={{ marginBottom: 0 }}
      rules={[{ type: 'enum', enum: [true], required: true, message: $t('The field is required') }]}
    >
      {box}
    </InputWrapper>
  );
});
