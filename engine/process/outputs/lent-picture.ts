import type { ComposedPicture } from 'engine/process/parts';

/** A composed picture in memory that is used again for others. */
export interface LentPicture extends ComposedPicture {
  /** Keeps the memory as it is until the returned function is called. */
  hold(): () => void;
}
