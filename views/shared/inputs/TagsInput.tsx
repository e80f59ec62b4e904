import { Select, type SelectProps, Tag } from 'antd';
import type { CSSProperties, ReactElement, ReactNode } from 'react';
import { $t } from 'services/i18n';
import { Message } from 'views/shared/Message';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import { type ListOption, type OptionLooks, type RenderedOption, renderOption } from './options';
import { type InputProps, useInput } from './use-input';

type TagProps = Parameters<NonNullable<SelectProps['tagRender']>>[0];

interface TagsInputProps<T extends string | number> extends InputProps<T[]>, OptionLooks<T> {
  options?: ListOption<T>[];
  /** With "tags" the user may make up entries. */
  mode?: 'multiple' | 'tags';
  tokenSeparators?: string[];
  dropdownStyle?: CSSProperties;
  tagRender?: (tag: TagProps, option: ListOption<T>) => ReactElement;
}

const drawTag = ({ closable, onClose }: TagProps, { label }: ListOption) => (
  <Tag {...{ closable, onClose }} style={{ marginInlineEnd: 4 }}>
    {label}
  </Tag>
);

/** Several choices from a list, at most `max`. */
export const TagsInput = InputComponent(<T extends string | number>(props: TagsInputProps<T>) => {
  const { inputAttrs, wrapperAttrs } = useInput('tags', props);
  const { readOnly, ...attrs } = inputAttrs;
  const value = attrs.value ?? [];
  const { options = [], mode = 'multiple', max, tagRender = drawTag } = props;
  const optionOf = (tag: T) =>
    options.find(option => option.value === tag) ?? { label: String(tag), value: tag };
  const isFull = max !== undefined && value.length >= max;

  const popupRender = (entries: ReactNode) => (
    <>
      {isFull && (
        <Message type="warning">{$t('You can only select up to %{max} items', { max })}</Message>
      )}
      {entries}
    </>
  );
  return (
    <InputWrapper {...wrapperAttrs}>
      <Select<T[], RenderedOption<T>>
        {...attrs}
        {...{ value, mode, popupRender }}
        allowClear
        disabled={props.disabled || readOnly}
        style={{ width: '100%' }}
        styles={{ popup: { root: props.dropdownStyle } }}
        placeholder={props.placeholder ?? $t('Start typing to search')}
        tokenSeparators={props.tokenSeparators}
        showSearch={{ optionFilterProp: 'label' }}
        options={options.map((option, position) => renderOption(option, position, props))}
        optionRender={option => option.data.entry ?? option.label}
        tagRender={tag => tagRender(tag, optionOf(tag.value))}
        // A list that was too long already can still be shortened, one by one.
        onChange={tags => attrs.onChange(tags.slice(0, max && Math.max(max, value.length)))}
        data-value={JSON.stringify(value)}
        data-display-value={JSON.stringify(value.map(tag => optionOf(tag).label))}
      />
    </InputWrapper>
  );
});
