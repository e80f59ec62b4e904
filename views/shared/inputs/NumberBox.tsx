import { InputNumber, type InputNumberProps } from 'antd';
import { useRef, useState } from 'react';
import { readNumber } from './read-number';

interface NumberBoxProps extends Omit<InputNumberProps<number>, 'onChange' | 'onInput'> {
  isInteger?: boolean;
  /** For a box with messages: what it doesn't report stays, below its message. */
  keepsTyped?: boolean;
  onChange: (value: number) => void;
  /** Hears all that is typed, also what is no number or out of bounds. Nothing for an empty box. */
  onInput?: (value: number | undefined) => void;
}

/**
 * Reports only numbers within its bounds. On leaving and on Enter it writes the value as it has read
 * it, also in place of what was no such number.
 */
export function NumberBox({
  isInteger,
  keepsTyped,
  value,
  onChange,
  onInput,
  onBlur,
  ...props
}: NumberBoxProps) {
  const [typed, setTyped] = useState<number>();
  const staysAsTyped = keepsTyped && typed !== value;
  const read = (text = '') => readNumber(text, { isInteger, max: props.max });
  // The control would put the nearest bound in place of what was typed.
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
      changeOnBlur={!staysAsTyped}
      onInput={text => {
        const number = text.trim() === '' ? undefined : Number(read(text));
        setTyped(number);
        onInput?.(number);
      }}
      onChange={number => {
        if (number === null || isSettling.current) return;
        if (!isInteger || Number.isInteger(number)) onChange(number);
      }}
      onKeyDown={event => {
        if (event.key !== 'Enter') return;
        // The control settles when it hears of the key, whatever `changeOnBlur` says.
        if (staysAsTyped) event.stopPropagation();
        else settle();
      }}
      onBlur={event => {
        settle();
        onBlur?.(event);
      }}
    />
  );
}
