import cx from 'classnames';
import { useState } from 'react';
import { isPlaceholder } from 'util/host-names';
import styles from './GameMedia.module.css';

interface GameMediaProps {
  src: string;
  /** The game's name. */
  label: string;
  /** A video, which plays by itself, silently and without end. */
  isVideo?: boolean;
  className?: string;
}

/** A picture or video of a game, from the network. Until it is there, a plain tile names the game. */
export function GameMedia({ src, label, isVideo, className }: GameMediaProps) {
  const [loaded, setLoaded] = useState<string>();
  const isShown = loaded === src;
  const media = { src, hidden: !isShown };
  const onLoad = () => setLoaded(src);
  return (
    <span className={cx(styles.tile, className)} data-plain={!isShown || undefined} aria-hidden>
      {!isShown && <span className={styles.name}>{label}</span>}
      {!isPlaceholder(new URL(src).host) &&
        (isVideo ? (
          <video key={src} {...media} autoPlay loop muted onLoadedData={onLoad} />
        ) : (
          <img key={src} {...media} alt="" onLoad={onLoad} />
        ))}
    </span>
  );
}
