import { Button } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import {
  InputWrapper,
  isFormValid,
  ListInput,
  type ListOption,
  TextInput,
  useFormContext,
} from 'views/shared/inputs';
import { type RowProps, toListOptions } from './row';

const smallestSide = 8;
const largestSide = 32768;

function findError(text: string) {
  if (!/^[0-9]+x[0-9]+$/.test(text)) {
    return $t('The resolution must be in the format [width]x[height] (i.e. 1920x1080)');
  }
  const sides = text.split('x').map(Number);
  if (sides.some(side => side < smallestSide || side > largestSide)) {
    return $t('Width and height must be between %{min} and %{max}', {
      min: smallestSide,
      max: largestSide,
    });
  }
}

async function validator(_rule: unknown, text = '') {
  const error = findError(text);
  if (error) throw new Error(error);
}

/** A resolution from a list, or a typed one. */
export function ObsResolutionInput({ row, inputProps }: RowProps<string>) {
  const form = useFormContext();
  /** Null while the list is shown. */
  const [custom, setCustom] = useState<string | null>(null);
  const style = { marginBottom: 8 };

  function type(text: string) {
    setCustom(text);
    if (!findError(text)) inputProps.onChange(text);
  }

  function switchMode() {
    if (custom === null) return setCustom(inputProps.value ?? '');
    if (findError(custom)) return void (form && isFormValid(form.controlForm));
    inputProps.onChange(custom);
    setCustom(null);
  }

  return (
    <>
      {custom === null ? (
        <ListInput
          style={style}
          {...inputProps}
          options={toListOptions(row.options) as ListOption<string>[]}
          allowCustom
        />
      ) : (
        <TextInput
          style={style}
          {...inputProps}
          autoFocus
          value={custom}
          rules={[{ validator }]}
          onChange={type}
        />
      )}
      <InputWrapper nolabel={form?.layout === 'vertical'}>
        <Button
          type={custom === null ? 'default' : 'primary'}
          disabled={inputProps.disabled}
          onClick={switchMode}
        >
          {custom === null ? $t('Use Custom') : $t('Apply Primary')}
        </Button>
      </InputWrapper>
    </>
  );
}
