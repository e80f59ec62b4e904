import { type ChangeEvent, type FocusEvent, useEffect, useRef } from 'react';
import { type InputProps, useInput } from './use-input';

type Field = HTMLInputElement | HTMLTextAreaElement;

export interface TextInputProps<T> extends InputProps<T> {
  onBlur?: (event: FocusEvent<Field>) => void;
}

/**
 * An input that reports once, when the user leaves it; each key with `uncontrolled` false, after a
 * pause with `debounce`. Either way it shows what is typed, without waiting for its owner.
 */
export function useTextInput<T extends string | number>(type: string, props: TextInputProps<T>) {
  const reportsOnLeaving = props.uncontrolled !== false;
  const input = useInput<T>(type, { ...props, uncontrolled: true });
  const { onChange, value: shown } = input.inputAttrs;

  // A field that goes while it has the focus is never left.
  const reportTyped = useRef<() => void>(undefined);
  if (props.disabled) reportTyped.current = undefined;
  useEffect(() => () => reportTyped.current?.(), []);
  function hold(text: T) {
    input.setLocalValue(text);
    reportTyped.current = () => input.emitChange(text);
  }

  return {
    wrapperAttrs: input.wrapperAttrs,
    record: input.record,
    originalOnChange: onChange,
    inputAttrs: {
      ...input.inputAttrs,
      onChange: (event: ChangeEvent<Field>) => {
        const text = event.target.value as T;
        if (!reportsOnLeaving || props.debounce) onChange(text);
        else hold(text);
      },
      onBlur: (event: FocusEvent<Field>) => {
        reportTyped.current = undefined;
        const isChanged = shown !== undefined && (shown ?? '') !== (props.value ?? '');
        if (reportsOnLeaving && isChanged) input.emitChange(shown);
        props.onBlur?.(event);
      },
    },
  };
}
