import cx from 'classnames';
import type { HighlighterClip } from 'services/highlighter/models';
import styles from './ClipFan.module.css';
import { ScrubFrame } from './ScrubFrame';

interface ClipFanProps {
  clips: HighlighterClip[];
  height: number;
  /** Of each picture. */
  className?: string;
}

/** The pictures of the first three clips, held like cards. */
export function ClipFan({ clips, height, className }: ClipFanProps) {
  return (
    <div className={styles.fan}>
      {clips.slice(0, 3).map(({ path, scrubSprite }) => (
        <ScrubFrame
          key={path}
          sprite={scrubSprite}
          height={height}
          className={cx(styles.picture, className)}
        />
      ))}
    </div>
  );
}
