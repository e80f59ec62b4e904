import cx from 'classnames';
import { type ComponentProps, useState } from 'react';
import { $t } from 'services/i18n';
import styles from './VideoPlayer.module.css';

/** Starts a player or the music. A start that the next one interrupts is no failure. */
export function play(media: HTMLMediaElement) {
  const failure =
    media instanceof HTMLAudioElement ? 'Error playing audio:' : 'Error playing video:';
  media.play().catch((error: Error) => {
    if (error.name !== 'AbortError') console.error(failure, error);
  });
}

/**
 * A video that says when it has no picture: of HEVC and ProRes the browser plays only the sound,
 * without an error. `className` is for the box around it.
 */
export function VideoPlayer({ className, ...video }: ComponentProps<'video'>) {
  const [isBlind, setBlind] = useState(false);
  return (
    <div className={cx(styles.player, className)}>
      <video
        {...video}
        onLoadStart={() => setBlind(false)}
        onLoadedData={event => setBlind(event.currentTarget.videoWidth === 0)}
        onError={event => {
          setBlind(true);
          video.onError?.(event);
        }}
      />
      {isBlind && (
        <p className={styles.notice} role="status">
          {$t(
            'The picture of this file can’t be shown here. It can still be trimmed and exported.',
          )}
        </p>
      )}
    </div>
  );
}
