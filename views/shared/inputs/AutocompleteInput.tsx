import { AutoComplete } from 'antd';
import { useState } from 'react';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import { type InputProps, useInput } from './use-input';

interface AutocompleteInputProps extends InputProps<string> {
  options?: { label?: string; value: string }[];
}

/** A text with suggestions. Reports every key. */
export const AutocompleteInput = InputComponent((props: AutocompleteInputProps) => {
  const { inputAttrs, wrapperAttrs } = useInput('autocomplete', { ...props, uncontrolled: true });
  const { readOnly, ...attrs } = inputAttrs;
  const [isOpen, setOpen] = useState(false);
  return (
    <InputWrapper {...wrapperAttrs}>
      <AutoComplete
        {...attrs}
        data-value={attrs.value}
        disabled={props.disabled || readOnly}
        style={{ width: '100%' }}
        options={props.options}
        open={isOpen}
        onOpenChange={setOpen}
        onFocus={() => setOpen(true)}
        onBlur={() => setOpen(false)}
        onSelect={() => setOpen(false)}
      />
    </InputWrapper>
  );
});
