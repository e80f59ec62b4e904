import { statInTurn } from '../stat-in-turn';
import { isUnfinished } from './unfinished-file';

const intervalMs = 1000;

/**
 * Looks once a second whether a file has changed, also one that doesn't exist yet. One that is just being written
 * hasn't yet: it does once it has its end, or stays as it is.
 */
export function watchFile(file: string, onChange: () => void): () => void {
  let ended = false;
  let last: string | null = null;
  let isAwaited = false;
  let timer: NodeJS.Timeout;

  async function look() {
    const { mtimeMs, size } = await statInTurn(file).catch(() => ({ mtimeMs: 0, size: 0 }));
    const now = `${mtimeMs} ${size}`;
    const isOther = last !== null && now !== last;
    const wasAwaited = isAwaited;
    isAwaited = isOther && (await isUnfinished(file).catch(() => false));
    if (ended) return;
    if (!isAwaited && (isOther || wasAwaited)) onChange();
    last = now;
    timer = setTimeout(look, intervalMs).unref();
  }

  look();
  return () => {
    ended = true;
    clearTimeout(timer);
  };
}
