import { Space, type SpaceProps } from 'antd';
import type { ReactNode } from 'react';

interface ButtonGroupProps
  extends Pick<SpaceProps, 'align' | 'size' | 'wrap' | 'className' | 'style' | 'children'> {
  direction?: 'horizontal' | 'vertical';
  /** Stands between the buttons. */
  split?: ReactNode;
}

/** Buttons at the end of a row. */
export function ButtonGroup({ className, style, direction, split, ...space }: ButtonGroupProps) {
  return (
    <div className={className} style={{ ...style, textAlign: 'end', marginBottom: 8 }}>
      <Space align="end" orientation={direction} separator={split} {...space} />
    </div>
  );
}
