import { Select } from 'antd';
import { $t } from 'services/i18n';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import { type InputProps, useInput } from './use-input';

interface OptionSection {
  label: string;
  options: { label: string; value: string }[];
}

interface SectionedMultiselectInputProps extends InputProps<string | null> {
  options?: OptionSection[];
  /** The choice can be cleared, which reports null. */
  allowEmpty?: boolean;
}

/** One choice from a long list with headings. Typing narrows it. */
export const SectionedMultiselectInput = InputComponent((props: SectionedMultiselectInputProps) => {
  const { inputAttrs, wrapperAttrs } = useInput('list', props);
  const { readOnly, value, onChange, ...attrs } = inputAttrs;
  // An option may stand in several sections.
  const sections = props.options?.map(({ label, options }, position) => ({
    label,
    key: position,
    options: options.map(option => ({ ...option, key: `${position}-${option.value}` })),
  }));
  return (
    <InputWrapper {...wrapperAttrs}>
      <Select<string>
        {...attrs}
        options={sections}
        value={value || undefined}
        style={{ width: '100%', minWidth: 0 }}
        placeholder={props.placeholder ?? $t('Select Option')}
        disabled={props.disabled || readOnly}
        allowClear={props.allowEmpty}
        showSearch={{ optionFilterProp: 'label' }}
        onChange={chosen => onChange(chosen ?? null)}
        data-value={value}
      />
    </InputWrapper>
  );
});
