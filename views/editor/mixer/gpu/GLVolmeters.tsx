import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import styles from '../Mixer.module.css';
import { GLVolmetersController } from './controller';

/** One canvas below all rows of the mixer. `onFailure`: the GPU can't draw it. */
export function GLVolmeters({ onFailure }: { onFailure: () => void }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const fail = useEffectEvent(onFailure);
  useLayoutEffect(() => {
    const controller = new GLVolmetersController(() => fail());
    if (controller.setupNewCanvas(canvas.current!)) controller.init();
    return () => controller.beforeDestroy();
  }, []);
  return <canvas ref={canvas} className={styles.meters} data-meters="gpu" />;
}
