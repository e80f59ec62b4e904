import { Input } from 'antd';
import type { TextAreaProps } from 'antd/es/input';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import { type TextInputProps, useTextInput } from './use-text-input';

type TextAreaInputProps = TextInputProps<string> &
  Pick<TextAreaProps, 'autoFocus' | 'showCount' | 'autoSize' | 'maxLength' | 'rows'>;

/** Several lines of text. */
export const TextAreaInput = InputComponent((props: TextAreaInputProps) => {
  const { inputAttrs, wrapperAttrs } = useTextInput('textarea', props);
  const { autoFocus, showCount, autoSize, maxLength, rows } = props;
  return (
    <InputWrapper {...wrapperAttrs}>
      <Input.TextArea {...inputAttrs} {...{ autoFocus, showCount, autoSize, maxLength, rows }} />
    </InputWrapper>
  );
});
