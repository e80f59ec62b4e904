import { Progress } from 'antd';
import { useEffect, useState } from 'react';

interface AutoProgressBarProps {
  /** The last that is known. */
  percent: number;
  /** In ms: how long a whole bar takes when nothing is reported. */
  timeTarget: number;
}

const tick = 300;

/** Fills the time between reports of progress by moving on. */
export function AutoProgressBar({ percent, timeTarget }: AutoProgressBarProps) {
  const [shown, setShown] = useState(0);
  useEffect(() => {
    let ticks = 0;
    const advance = () => setShown(Math.min(100, percent + (++ticks * tick * 100) / timeTarget));
    const timer = setInterval(advance, tick);
    return () => clearInterval(timer);
  }, [percent, timeTarget]);
  return <Progress percent={shown} status="active" format={() => `${Math.round(shown)}%`} />;
}
