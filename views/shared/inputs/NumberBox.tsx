import { InputNumber, type InputNumberProps } from 'antd';
import { useRef } from 'react';

interface NumberBoxProps extends Omit<InputNumberProps<number>, 'onChange'> {
  isInteger?: boolean;
  onChange: (value: number) => void;
}

/** Reports only numbers within its bounds; anything else gives way to the value on leaving. */
export function NumberBox({ isInteger, value, onChange, onBlur, ...props }: NumberBoxProps) {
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
      {...props}
      value={value ?? null}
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
