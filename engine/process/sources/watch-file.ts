import { stat } from 'node:fs/promises';

const intervalMs = 1000;

/** Looks once a second whether a file has changed, also one that doesn't exist yet. */
export function watchFile(file: string, onChange: () => void): () => void {
  let ended = false;
  let last: string | null = null;
  let timer: NodeJS.Timeout;

  async function look() {
    const { mtimeMs, size } = await stat(file).catch(() => ({ mtimeMs: 0, size: 0 }));
    if (ended) return;
    const now = `${mtimeMs} ${size}`;
    if (last !== null && now !== last) onChange();
    last = now;
    timer = setTimeout(look, intervalMs).unref();
  }

  look();
  return () => {
    ended = true;
    clearTimeout(timer);
  };
}
