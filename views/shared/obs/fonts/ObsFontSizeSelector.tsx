import { $t } from 'services/i18n';
import type { FormFont } from 'services/settings/form-fields';
import { NumberInput } from 'views/shared/inputs';

export interface FontSelectorProps {
  value: FormFont;
  disabled?: boolean;
  onChange: (font: FormFont) => void;
}

export const ObsFontSizeSelector = ({ value, disabled, onChange }: FontSelectorProps) => (
  <NumberInput
    name="font-size"
    label={$t('Font Size')}
    isInteger
    fullWidth
    min={1}
    max={1000}
    uncontrolled={false}
    disabled={disabled}
    value={value.size}
    onChange={size => onChange({ ...value, size })}
  />
);
