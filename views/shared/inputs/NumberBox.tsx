import { InputNumber, type InputNumberProps } from 'antd';
import { useRef } from 'react';
import { readNumber } from './read-number';

interface NumberBoxProps extends Omit<InputNumberProps<number>, 'onChange' | 'onInput'> {
  isInteger?: boolean;
  onChange: (value: number) => void;
  /** Hears all that is typed, also what is no number or out of bounds. Nothing for an empty box. */
  onInput?: (value: number | undefined) => void;
}

/** Reports only numbers within its bounds; anything else gives way to the value on leaving. */
export function NumberBox({
  isInteger,
  value,
  onChange,
  onInput,
  onBlur,
  ...props
}: NumberBoxProps) {
  const read = (text = '') => readNumber(text, { isInteger, max: props.max });
  // On leaving and on Enter, the control would put the nearest bound in place of what was typed.
  const isSettling = useRef(false);
  const settle = () => {
    isSettling.current = true;
    queueMicrotask(() => {
      isSettling.current = false;
    });
  };
  return (
    <InputNumber<number>
      changeOnWheel={isInteger}
      precision={isInteger ? 0 : undefined}
      // As a text, against the kit's types: as a number, an empty box would be 0.
      parser={read as (text?: string) => never}
      {...props}
      value={value ?? null}
      onInput={text => onInput?.(text.trim() === '' ? undefined : Number(read(text)))}
      onChange={number => {
        if (number === null || isSettling.current) return;
        if (!isInteger || Number.isInteger(number)) onChange(number);
      }}
      onKeyDown={event => event.key === 'Enter' && settle()}
      onBlur={event => {
        settle();
        onBlur?.(event);
      }}
    />
  );
}
