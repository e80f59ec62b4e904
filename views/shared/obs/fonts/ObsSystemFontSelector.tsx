import { useState } from 'react';
import { $t } from 'services/i18n';
import type { FormFont } from 'services/settings/form-fields';
import { usePromise } from 'views/hooks/timing';
import { Services } from 'views/services';
import { ListInput, toOptions } from 'views/shared/inputs';
import { boldFlag, italicFlag } from './font-flags';
import type { FontSelectorProps } from './ObsFontSizeSelector';

const getStyles = () => [
  { label: $t('Regular'), value: 0 },
  { label: $t('Bold'), value: boldFlag },
  { label: $t('Italic'), value: italicFlag },
  { label: $t('Bold Italic'), value: boldFlag | italicFlag },
];

/** Family and style of an installed font. */
export function ObsSystemFontSelector({ value, disabled, onChange }: FontSelectorProps) {
  const [families, setFamilies] = useState<string[]>();
  const [error, setError] = useState<string>();
  usePromise(
    () => Services.FontLibraryService.actions.return.getSystemFonts(),
    answer => answer.then(setFamilies, () => setError($t('The fonts could not be loaded.'))),
  );
  // The file of a library font would win over any family. An empty path replaces it; none would not.
  const choose = (patch: Partial<FormFont>) => onChange({ ...value, ...patch, path: '' });

  return (
    <>
      <ListInput
        name="font-family"
        label={$t('Font Family')}
        description={error}
        options={toOptions(families ?? [])}
        optionRender={({ label }) => <span style={{ fontFamily: `"${label}"` }}>{label}</span>}
        showSearch
        loading={!families && !error}
        disabled={disabled}
        value={value.path ? undefined : value.face}
        onChange={face => choose({ face })}
      />
      <ListInput
        name="font-style"
        label={$t('Font Style')}
        options={getStyles()}
        disabled={disabled}
        value={value.flags & (boldFlag | italicFlag)}
        onChange={flags => choose({ flags })}
      />
    </>
  );
}
