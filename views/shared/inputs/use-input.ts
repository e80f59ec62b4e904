import type { FormItemProps } from 'antd';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { isDeepEqual } from 'util/deep-equal';
import { debounce, throttle } from 'util/time';
import { v4 as uuid } from 'uuid';
import { useForceUpdate } from 'views/store';
import type { RecordEdit } from './FieldControl';
import { useFormContext } from './Form';
import type { InputWrapperProps } from './InputWrapper';
import { ShownValue } from './shown-value';

/** What every input accepts. */
export interface InputProps<T>
  extends Omit<InputWrapperProps, 'children' | 'initialValue' | 'recordEdit'> {
  value?: T;
  label?: ReactNode;
  /** For screen readers, where the label is no text. */
  'aria-label'?: string;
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

export type Rules = NonNullable<FormItemProps['rules']>;

/** An edit that has not come back as `value` after so long was not taken. */
const patience = 2000;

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
  const context = useFormContext();
  const form = context?.controlForm;
  const forceUpdate = useForceUpdate();
  const latest = useRef(props);
  latest.current = props;
  const recordEdit = useRef<RecordEdit>(undefined);

  const [{ id, initialValue, shown, onChange, flush, ...actions }] = useState(() => {
    const shown = new ShownValue(value);
    const isUncontrolled = !!props.debounce || !!props.uncontrolled;
    const record: RecordEdit = edit => recordEdit.current?.(edit);

    const setLocalValue = (next: T) => {
      shown.current = next;
      record(next);
      forceUpdate();
    };
    const emitChange = (next: T) => {
      if (isUncontrolled) {
        shown.report(next);
        forceUpdate();
      }
      latest.current.onChange?.(next);
      context?.reports.changed(next, latest.current.name);
    };
    const debounced = props.debounce ? debounce(props.debounce, emitChange) : undefined;
    const emit = debounced ?? (props.throttle ? throttle(props.throttle, emitChange) : emitChange);
    const flush = debounced?.flush;

    const onChange = (next: T) => {
      if (isDeepEqual(next, shown.current)) return;
      if (isUncontrolled) setLocalValue(next);
      else record(next);
      latest.current.onInput?.(next);
      emit(next);
    };
    const id = `${name ?? ''}-${uuid()}`;
    return { id, initialValue: value, shown, onChange, flush, record, setLocalValue, emitChange };
  });
  shown.receive(value);
  const { current, isWaiting } = shown;

  // An edit that still waits goes out with its input, before anything newer can be entered.
  useEffect(() => flush, [flush]);

  useLayoutEffect(() => {
    // Setting a value also takes back the row's messages.
    if (!isDeepEqual(form?.getFieldValue(id), current)) form?.setFieldValue(id, current);
  }, [form, id, current]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each edit gets the whole time
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setInterval(() => {
      if (document.activeElement?.closest(`[data-id="${CSS.escape(id)}"]`)) return;
      shown.revert();
      forceUpdate();
    }, patience);
    return () => clearInterval(timer);
  }, [isWaiting, current]);

  const { className, style, extra, labelCol, wrapperCol, tooltip, hidden, colon } = props;
  const { layout, nowrap, nolabel, disabled, readOnly, placeholder, size } = props;
  const title = typeof label === 'string' ? label : undefined;
  const dataAttrs = {
    'data-role': 'input',
    'data-type': type,
    'data-name': name,
    'data-title': title,
    'data-id': id,
  };
  return {
    ...actions,
    form,
    forceUpdate,
    dataAttrs,
    wrapperAttrs: {
      ...{ className, style, label, extra, labelCol, wrapperCol, tooltip, hidden, colon },
      ...{ layout, nowrap, nolabel, initialValue, recordEdit },
      name: id,
      rules: getRules(type, props),
    },
    inputAttrs: {
      ...dataAttrs,
      ...{ disabled, readOnly, placeholder, size, onChange },
      'aria-label': props['aria-label'] ?? (title?.trim() || placeholder || name),
      name: id,
      value: current,
    },
  };
}
