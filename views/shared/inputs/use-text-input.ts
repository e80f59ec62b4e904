import type { ChangeEvent, FocusEvent } from 'react';
import { type InputProps, useInput } from './use-input';

type Field = HTMLInputElement | HTMLTextAreaElement;

export interface TextInputProps<T> extends InputProps<T> {
  onBlur?: (event: FocusEvent<Field>) => void;
}

/**
 * An input that reports once, when the user leaves it; each key with `uncontrolled` false, after a
 * pause with `debounce`.
 */
export function useTextInput<T extends string | number>(type: string, props: TextInputProps<T>) {
  const uncontrolled = props.uncontrolled !== false;
  const input = useInput<T>(type, { ...props, uncontrolled });
  const { onChange } = input.inputAttrs;

  return {
    wrapperAttrs: input.wrapperAttrs,
    originalOnChange: onChange,
    inputAttrs: {
      ...input.inputAttrs,
      onChange: (event: ChangeEvent<Field>) => {
        const text = event.target.value as T;
        if (!uncontrolled || props.debounce) onChange(text);
        else input.setLocalValue(text);
      },
      onBlur: (event: FocusEvent<Field>) => {
        const text = event.target.value;
        const value = (type === 'number' ? Number(text) : text) as T;
        if (uncontrolled && value !== (props.value ?? '')) input.emitChange(value);
        props.onBlur?.(event);
      },
    },
  };
}
