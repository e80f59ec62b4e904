import type { CSSProperties } from 'react';
import { SCRUB_HEIGHT, SCRUB_WIDTH } from 'services/highlighter/constants';
import { getLocalFileAddress } from 'shell/client/files';

interface ScrubFrameProps {
  /** The path of a clip's strip of pictures. Without one, the frame is empty. */
  sprite?: string;
  height: number;
  frame?: number;
  className?: string;
  style?: CSSProperties;
}

/** One picture of a clip. Another frame only moves the strip: nothing is loaded for it. */
export function ScrubFrame({ sprite, height, frame = 0, className, style }: ScrubFrameProps) {
  const width = (height * SCRUB_WIDTH) / SCRUB_HEIGHT;
  return (
    <span
      className={className}
      style={{
        display: 'block',
        flex: 'none',
        width,
        height,
        backgroundImage: sprite && `url("${getLocalFileAddress(sprite)}")`,
        backgroundSize: 'auto 100%',
        backgroundPositionX: -frame * width,
        ...style,
      }}
    />
  );
}
