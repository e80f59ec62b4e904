import cx from 'classnames';
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useState,
} from 'react';
import { $t } from 'services/i18n';
import { clamp } from 'util/clamp';
import { Services } from 'views/services';
import { keepArrowKeys } from 'views/shared/keep-arrow-keys';
import styles from './ResizeBar.module.css';

interface ResizeBarProps {
  /** Of the pane: below the boundary ("top"), or at its left or right. */
  position: 'top' | 'left' | 'right';
  /** In pixels, the size of what lies below the boundary or at its right. The caller holds it. */
  value: number;
  min: number;
  max: number;
  /** `value` is the size of what lies at the left. */
  reverse?: boolean;
  /** How far an arrow key moves the boundary. */
  step?: number;
  onInput(value: number): void;
  onResizestart?(value: number): void;
  onResizestop?(value: number): void;
  /** Leaves the pane without its handle. */
  disabled?: boolean;
  className?: string;
  style?: CSSProperties;
  children: ReactNode;
}

/** A pane with a handle on its edge, which the pointer and the arrow keys move. */
export function ResizeBar({ className, style, children, disabled, ...props }: ResizeBarProps) {
  return (
    <div className={cx(styles.pane, className)} style={style}>
      {children}
      {!disabled && <Handle {...props} />}
    </div>
  );
}

/** Embedded web pages lie over the window, and can't keep up with the pointer. */
function useEmbeddedPagesAside(isAside: boolean) {
  useEffect(() => {
    if (!isAside) return;
    const { actions } = Services.WindowsService;
    actions.updateStyleBlockers('main', true);
    return () => actions.updateStyleBlockers('main', false);
  }, [isAside]);
}

function Handle(props: Omit<ResizeBarProps, 'children'>) {
  const { position, value, min, max, reverse, step = 16 } = props;
  const [grip, setGrip] = useState<{ place: number; value: number } | null>(null);
  useEmbeddedPagesAside(!!grip);

  const isTop = position === 'top';
  const placeOf = (event: PointerEvent) => (isTop ? event.clientY : event.clientX);
  const move = (from: number, distance: number) =>
    clamp(from + (reverse ? distance : -distance), min, max);

  function onPointerDown(event: PointerEvent) {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    setGrip({ place: placeOf(event), value });
    props.onResizestart?.(value);
  }

  function onPointerMove(event: PointerEvent) {
    if (grip) props.onInput(move(grip.value, placeOf(event) - grip.place));
  }

  function onPointerUp(event: PointerEvent) {
    if (grip) release(move(grip.value, placeOf(event) - grip.place));
  }

  function release(size: number) {
    setGrip(null);
    props.onResizestop?.(size);
  }

  function onKeyDown(event: KeyboardEvent) {
    keepArrowKeys(event);
    const keys = isTop ? ['ArrowUp', 'ArrowDown'] : ['ArrowLeft', 'ArrowRight'];
    if (!keys.includes(event.key)) return;
    const size = move(value, event.key === keys[0] ? -step : step);
    props.onResizestart?.(value);
    props.onInput(size);
    props.onResizestop?.(size);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule takes no focus and no keys
    <div
      role="separator"
      tabIndex={0}
      aria-label={$t('Resize')}
      aria-orientation={isTop ? 'horizontal' : 'vertical'}
      aria-valuenow={Math.round(value)}
      aria-valuemin={Math.round(min)}
      aria-valuemax={Math.round(max)}
      className={cx(styles.handle, styles[position], { [styles.active]: grip })}
      {...{ onPointerDown, onPointerMove, onPointerUp, onKeyDown }}
      onLostPointerCapture={() => grip && release(value)}
      // The pointer leaves the arrow keys where they are.
      onMouseDown={event => event.preventDefault()}
    />
  );
}
