import 'overlayscrollbars/overlayscrollbars.css';
import { OverlayScrollbarsComponent } from 'overlayscrollbars-react';
import {
  type CSSProperties,
  type MouseEventHandler,
  type ReactNode,
  useMemo,
  useState,
} from 'react';
import styles from './Scrollable.module.css';

interface ScrollableProps {
  children?: ReactNode;
  className?: string;
  style?: CSSProperties;
  horizontal?: boolean;
  /** The scrollbar lies at the window's edge, beyond the padding of the content. */
  snapToWindowEdge?: boolean;
  onContextMenu?: MouseEventHandler;
}

const edgeStyle = { marginRight: -24, paddingRight: 24 };

/** A scroll area whose bars lie over its content. */
export function Scrollable(props: ScrollableProps) {
  const { children, className, style, horizontal = false, snapToWindowEdge, onContextMenu } = props;
  const [overflows, setOverflows] = useState(false);
  const options = useMemo(
    () => ({
      overflow: { x: horizontal ? ('scroll' as const) : ('hidden' as const) },
      scrollbars: { theme: styles.bar, clickScroll: true },
    }),
    [horizontal],
  );
  return (
    <OverlayScrollbarsComponent
      className={className}
      style={{ ...style, ...(snapToWindowEdge && overflows && edgeStyle) }}
      options={options}
      events={{ updated: instance => setOverflows(instance.state().hasOverflow.y) }}
      onContextMenu={onContextMenu}
      defer
    >
      {children}
    </OverlayScrollbarsComponent>
  );
}
