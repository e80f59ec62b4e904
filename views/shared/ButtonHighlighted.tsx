import { Button, type ButtonProps } from 'antd';

interface ButtonHighlightedProps
  extends Pick<ButtonProps, 'onClick' | 'disabled' | 'icon' | 'className' | 'style' | 'children'> {
  text?: string;
  filled?: boolean;
  faded?: boolean;
}

/** A button in the accent colour: an outline, a filled box or a faint one. */
export function ButtonHighlighted({
  text,
  filled,
  faded,
  children,
  ...props
}: ButtonHighlightedProps) {
  const unfilled = faded ? 'filled' : 'outlined';
  return (
    <Button color="primary" variant={filled ? 'solid' : unfilled} {...props}>
      {text}
      {children}
    </Button>
  );
}
