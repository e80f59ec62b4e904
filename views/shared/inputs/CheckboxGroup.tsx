import { CheckboxInput } from './CheckboxInput';
import { InputWrapper } from './InputWrapper';
import { type InputProps, useInput } from './use-input';

interface CheckboxGroupProps extends Omit<InputProps<unknown>, 'onChange'> {
  /** The boxes by their keys. */
  children?: Record<string, Pick<InputProps<boolean>, 'label' | 'tooltip' | 'disabled'>>;
  values: Record<string, unknown>;
  /** Gives the change function of one box. */
  onChange: (key: string) => (value: boolean) => void;
}

export function CheckboxGroup({ children = {}, values, onChange, ...props }: CheckboxGroupProps) {
  const { wrapperAttrs, inputAttrs } = useInput('checkboxgroup', props);
  return (
    <InputWrapper {...wrapperAttrs}>
      <fieldset
        aria-label={inputAttrs['aria-label']}
        style={{ all: 'unset', display: 'grid', gap: 4 }}
      >
        {Object.entries(children).map(([key, box]) => (
          <CheckboxInput
            key={key}
            disabled={props.disabled}
            {...box}
            name={key}
            value={!!values[key]}
            onChange={onChange(key)}
          />
        ))}
      </fieldset>
    </InputWrapper>
  );
}
