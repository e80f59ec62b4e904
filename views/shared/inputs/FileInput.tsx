import { Button, Input, type InputProps as KitInputProps, Space } from 'antd';
import type { ReactNode } from 'react';
import { $t } from 'services/i18n';
import { chooseFile, type FileDialog } from 'shell/client/files';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import type { InputProps } from './use-input';
import { useTextInput } from './use-text-input';

interface FileChoice extends Pick<FileDialog, 'filters' | 'defaultPath'> {
  /** Asks for a file to write. */
  save?: boolean;
  directory?: boolean;
  value?: string;
  onChange?: (path: string) => void;
}

/** Starts at the value, or else at `defaultPath`. Calls nothing when the user cancels. */
export async function showFileDialog(choice: FileChoice) {
  const { save, directory, value, defaultPath, filters } = choice;
  const kindToOpen = directory ? 'folder' : 'file';
  const path = await chooseFile({
    kind: save ? 'save' : kindToOpen,
    defaultPath: value || defaultPath,
    filters,
  });
  if (path) choice.onChange?.(path);
}

interface FileInputProps extends InputProps<string>, FileChoice {
  buttonContent?: ReactNode;
  /** The path can be typed too. */
  isTypable?: boolean;
}

/** The row ties its label to the field, not to the pair. */
const FieldWithButton = ({ button, ...field }: KitInputProps & { button: ReactNode }) => (
  <Space.Compact block>
    <Input {...field} dir="ltr" spellCheck={false} />
    {button}
  </Space.Compact>
);

export const FileInput = InputComponent((props: FileInputProps) => {
  const input = useTextInput('file', { ...props, uncontrolled: false });
  const { value, readOnly, disabled, size } = input.inputAttrs;
  const browse = () => showFileDialog({ ...props, value, onChange: input.originalOnChange });
  return (
    <InputWrapper {...input.wrapperAttrs}>
      <FieldWithButton
        {...input.inputAttrs}
        readOnly={readOnly || !props.isTypable}
        title={value}
        button={
          <Button size={size} disabled={disabled || readOnly} onClick={browse}>
            {props.buttonContent ?? $t('Browse')}
          </Button>
        }
      />
    </InputWrapper>
  );
});
