import { useRef } from 'react';
import { $t } from 'services/i18n';
import { ListInput, toOptions } from 'views/shared/inputs';
import { useModule } from 'views/store';
import { type ChosenFont, LibraryFontModule } from './library-font';
import type { FontSelectorProps } from './ObsFontSizeSelector';

/** Family and style of a font from the studio's library. */
export function GoogleFontSelector(props: FontSelectorProps) {
  // The size may change while a font loads.
  const latest = useRef(props);
  latest.current = props;
  const onChosen = (font: ChosenFont) =>
    latest.current.onChange({ ...font, size: latest.current.value.size });
  const { families, family, style, isLoading, error, getStyles, choose } = useModule(
    LibraryFontModule,
    [props.value.path, onChosen],
  );
  // Not while a choice loads: that would take the focus from the list.
  const disabled = props.disabled || (isLoading && families.length === 0);

  return (
    <>
      <ListInput
        name="font-family"
        label={$t('Font Family')}
        description={
          error && (
            <span role="alert" style={{ color: 'var(--warning)' }}>
              {error}
            </span>
          )
        }
        options={toOptions(families.map(({ name }) => name))}
        showSearch
        loading={isLoading}
        disabled={disabled}
        value={family}
        onChange={name => choose(name)}
      />
      <ListInput
        name="font-style"
        label={$t('Font Style')}
        options={toOptions(getStyles().map(({ name }) => name))}
        disabled={disabled || !family}
        value={style}
        onChange={name => choose(family, name)}
      />
    </>
  );
}
