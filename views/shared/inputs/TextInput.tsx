import { Input, type InputRef, type InputProps as KitInputProps } from 'antd';
import type { Ref } from 'react';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import { type TextInputProps, useTextInput } from './use-text-input';

interface TextFieldProps
  extends TextInputProps<string>,
    Pick<
      KitInputProps,
      | 'addonBefore'
      | 'addonAfter'
      | 'autoFocus'
      | 'prefix'
      | 'onFocus'
      | 'onKeyDown'
      | 'onMouseDown'
    > {
  /** Hides what is typed. */
  isPassword?: boolean;
  inputRef?: Ref<InputRef>;
}

/** One line of text. With a `max` it shows how much of that is used. */
export const TextInput = InputComponent((props: TextFieldProps) => {
  const { inputAttrs, wrapperAttrs } = useTextInput('text', props);
  const { addonBefore, addonAfter, autoFocus, prefix, onFocus, onKeyDown, onMouseDown } = props;
  const Field = props.isPassword ? Input.Password : Input;
  const { max } = props;
  return (
    <InputWrapper {...wrapperAttrs}>
      <Field
        {...inputAttrs}
        {...{ addonBefore, addonAfter, autoFocus, prefix, onFocus, onKeyDown, onMouseDown }}
        count={max === undefined ? undefined : { show: true, max }}
        ref={props.inputRef}
      />
    </InputWrapper>
  );
});
