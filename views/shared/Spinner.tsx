import CSSMotion from '@rc-component/motion';
import cx from 'classnames';
import { useEffect, useState } from 'react';
import { LoadingBars } from './LoadingBars';
import styles from './Spinner.module.css';

interface SpinnerProps {
  visible?: boolean;
  /** Small, for a part of a view. */
  relative?: boolean;
  /** Stands in the flow of the page instead of covering it. */
  pageLoader?: boolean;
}

/** Covers its surroundings while they load. The bars fade in a moment after the cover. */
export function Spinner({ visible = false, relative = false, pageLoader = false }: SpinnerProps) {
  const [isContainerVisible, setContainerVisible] = useState(visible);
  const [isSpinnerVisible, setSpinnerVisible] = useState(visible);

  useEffect(() => {
    setSpinnerVisible(false);
    if (visible) setContainerVisible(true);
    const timer = setTimeout(() =>
      visible ? setSpinnerVisible(true) : setContainerVisible(false),
    );
    return () => clearTimeout(timer);
  }, [visible]);

  const barWidth = pageLoader ? 50 : relative ? 15 : 30;
  return (
    <CSSMotion visible={isContainerVisible} motionName="fade" removeOnLeave>
      {({ className, style }, ref) => (
        <div
          ref={ref}
          className={cx(styles.container, className, { [styles.inFlow]: pageLoader })}
          style={style}
        >
          <div className={cx(styles.bars, { [styles.shown]: isSpinnerVisible })}>
            <LoadingBars width={barWidth} />
          </div>
        </div>
      )}
    </CSSMotion>
  );
}
