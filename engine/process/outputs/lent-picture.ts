import type { ComposedPicture } from 'engine/process/parts';

export interface LentPicture extends Omit<ComposedPicture, 'readers'> {
  /** Keeps the picture as it is until the returned function is called. */
  hold(): () => void;
}

/** Two can hold a picture that came from another thread: its own call, and each encoder that takes it. */
export function holdPicture({ readers }: ComposedPicture): () => () => void {
  let holders = 0;
  return () => {
    holders++;
    return () => {
      if (--holders === 0) Atomics.sub(readers, 0, 1);
    };
  };
}
