import type { Tell } from './parts';

/** Writes errors that nobody expected to the log; once, when the same goes wrong with every frame. */
export function complainTo(tell: Tell): (error: unknown) => void {
  let last = '';
  return error => {
    const message = error instanceof Error ? (error.stack ?? error.message) : String(error);
    if (message === last) return;
    last = message;
    tell({ report: 'log', level: 'error', message });
  };
}
