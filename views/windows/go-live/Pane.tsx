import CSSMotion, { type CSSMotionProps } from '@rc-component/motion';
import cx from 'classnames';
import type { ReactNode } from 'react';
import styles from './GoLive.module.css';

interface PaneProps
  extends Pick<CSSMotionProps, 'visible' | 'motionName' | 'motionEnter' | 'motionLeave'> {
  children: ReactNode;
}

/** One of the views that take turns in a window. On its way out it takes no more clicks. */
export const Pane = ({ children, ...motion }: PaneProps) => (
  // Nothing moves in a window that isn't drawn: the deadline ends it there.
  <CSSMotion {...motion} motionAppear={false} motionDeadline={1000} removeOnLeave>
    {({ className, style }, ref) => (
      <div ref={ref} className={cx(styles.pane, className)} style={style} inert={!motion.visible}>
        {children}
      </div>
    )}
  </CSSMotion>
);
