import { useEffect, useRef, useState } from 'react';
import { Volmeter2d } from 'services/audio/volmeter-2d';
import styles from './MixerItem.module.css';

export interface MeterProps {
  audioSourceId: string;
  /** False where the GPU draws the meters of all rows. */
  volmetersEnabled?: boolean;
}

/** The place of a row's meter, and the 2D meter in it. */
export function MixerVolmeter({ audioSourceId: sourceId, volmetersEnabled = true }: MeterProps) {
  const spacer = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isDrawing, setIsDrawing] = useState(false);

  useEffect(() => {
    if (!volmetersEnabled) return;
    const reveal = () => setIsDrawing(true);
    const meter = new Volmeter2d({ sourceId }, canvas.current!, spacer.current, reveal);
    return () => meter.destroy();
  }, [sourceId, volmetersEnabled]);

  return (
    <div ref={spacer} className={styles.meter}>
      {volmetersEnabled && (
        <canvas
          ref={canvas}
          data-meters="2d"
          style={{ visibility: isDrawing ? 'visible' : 'hidden' }}
        />
      )}
    </div>
  );
}
