import { useState } from 'react';
import { $t } from 'services/i18n';
import type { FormFont } from 'services/settings/form-fields';
import { SwitchInput } from 'views/shared/inputs';
import type { RowProps } from '../row';
import { GoogleFontSelector } from './GoogleFontSelector';
import { ObsFontSizeSelector } from './ObsFontSizeSelector';
import { ObsSystemFontSelector } from './ObsSystemFontSelector';

/** The switch only changes which fonts are offered. */
export function ObsFontInput({ row, inputProps: { disabled, onChange } }: RowProps<FormFont>) {
  const value = row.value as FormFont;
  const [isGoogleFont, setIsGoogleFont] = useState(!!value.path);
  const FontSelector = isGoogleFont ? GoogleFontSelector : ObsSystemFontSelector;
  return (
    <div data-name={row.name}>
      <SwitchInput
        label={$t('Use Google Font')}
        disabled={disabled}
        value={isGoogleFont}
        onChange={setIsGoogleFont}
      />
      <FontSelector {...{ value, disabled, onChange }} />
      <ObsFontSizeSelector {...{ value, disabled, onChange }} />
    </div>
  );
}
