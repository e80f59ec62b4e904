import type { FormItemProps } from 'antd';
import { useLayoutEffect, useReducer, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { isDeepEqual } from 'util/deep-equal';
import { debounce, throttle } from 'util/time';
import { v4 as uuid } from 'uuid';
import { useFormContext } from './Form';
import type { InputWrapperProps } from './InputWrapper';

/** What every input accepts. */
export interface InputProps<T>
  extends Omit<InputWrapperProps, 'children' | 'name' | 'initialValue'> {
  name?: string;
  value?: T;
  label?: string;
  /** Hears every accepted change, at once or after `debounce` or `throttle`. */
  onChange?: (value: T) => void;
  /** Hears every accepted change at once. */
  onInput?: (value: T) => void;
  debounce?: number;
  throttle?: number;
  /** Shows what the user edits instead of waiting for a new `value`. */
  uncontrolled?: boolean;
  required?: boolean;
  max?: number;
  disabled?: boolean;
  readOnly?: boolean;
  placeholder?: string;
  size?: 'small' | 'middle' | 'large';
}

type Rules = NonNullable<FormItemProps['rules']>;

function getRules<T>(type: string, { rules = [], required, max }: InputProps<T>): Rules {
  const all = [...rules];
  if (required) all.push({ required: true, message: $t('The field is required') });
  if (type === 'text' && max !== undefined) {
    const message = $t('This field may not be greater than %{value} characters.', { value: max });
    all.push({ max, message });
  }
  return all;
}

/** Ties an input to its form and decides when its owner hears of a change. */
export function useInput<T>(type: string, props: InputProps<T>) {
  const { name, value, label } = props;
  const form = useFormContext()?.controlForm;
  const [{ id, initialValue }] = useState(() => ({
    id: `${name ?? ''}-${uuid()}`,
    initialValue: value,
  }));
  const [, render] = useReducer((count: number) => count + 1, 0);
  const isUncontrolled = !!props.debounce || !!props.uncontrolled;

  const latest = useRef(props);
  latest.current = props;
  const local = useRef(value);
  const lastSeen = useRef(value);
  if (!isDeepEqual(value, lastSeen.current)) {
    // A value that an uncontrolled input has just reported comes back and changes nothing.
    local.current = value;
    lastSeen.current = value;
  }

  // What the form holds is what the user sees: a value that comes back late must not undo later typing.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the user's own edits are in the form already
  useLayoutEffect(() => {
    form?.setFieldValue(id, local.current);
  }, [form, id, value]);

  const emitChange = (next: T) => {
    if (isUncontrolled) lastSeen.current = next;
    latest.current.onChange?.(next);
  };
  const [emit] = useState(() => {
    if (props.debounce) return debounce(props.debounce, emitChange);
    return props.throttle ? throttle(props.throttle, emitChange) : emitChange;
  });

  const setLocalValue = (next: T | undefined) => {
    local.current = next;
    render();
  };
  const onChange = (next: T) => {
    if (isDeepEqual(next, local.current)) return;
    if (isUncontrolled) setLocalValue(next);
    latest.current.onInput?.(next);
    emit(next);
  };

  const { className, style, extra, labelCol, wrapperCol, tooltip, hidden } = props;
  const { layout, nowrap, nolabel, disabled, readOnly, placeholder, size } = props;
  const dataAttrs = {
    'data-type': type,
    'data-name': name,
    'data-title': label,
    'data-id': id,
  };
  return {
    form,
    emitChange,
    setLocalValue,
    dataAttrs,
    wrapperAttrs: {
      ...{ className, style, label, extra, labelCol, wrapperCol, tooltip, hidden },
      ...{ layout, nowrap, nolabel, initialValue },
      name: id,
      rules: getRules(type, props),
    },
    inputAttrs: {
      ...dataAttrs,
      ...{ disabled, readOnly, placeholder, size },
      'data-role': 'input',
      name: id,
      value: local.current,
      onChange,
    },
  };
}
