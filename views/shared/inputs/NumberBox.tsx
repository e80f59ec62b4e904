import { InputNumber, type InputNumberProps } from 'antd';
import { useRef } from 'react';

interface NumberBoxProps extends Omit<InputNumberProps<number>, 'onChange'> {
  isInteger?: boolean;
  onChange: (value: number) => void;
}

/** Reports only numbers within its bounds; anything else gives way to the value on leaving. */
export function NumberBox({ isInteger, value, onChange, onBlur, ...props }: NumberBoxProps) {
  const isLeaving = useRef(false);
  return (
    <InputNumber<number>
      changeOnWheel={isInteger}
      precision={isInteger ? 0 : undefined}
      {...props}
      value={value ?? null}
      onChange={number => {
        // On leaving, the control would put the nearest bound in place of what was typed.
        if (number === null || isLeaving.current) return;
        if (!isInteger || Number.isInteger(number)) onChange(number);
      }}
      onBlur={event => {
        isLeaving.current = true;
        queueMicrotask(() => {
          isLeaving.current = false;
        });
        onBlur?.(event);
      }}
    />
  );
}
