/** The script of the page in the rendering's browser, and of its threads. */
import { drawForever, type PageSetup } from './draw-forever';

/** Rejects as soon as one of them can't go on. */
export function startThreads(count: number, setup: PageSetup): Promise<never> {
  return new Promise((_, reject) => {
    for (let started = 0; started < count; started++) {
      const thread = new Worker(import.meta.url, { type: 'module' });
      thread.onmessage = ({ data }) => reject(new Error(data));
      thread.onerror = ({ message }) => reject(new Error(`A thread has failed: ${message}`));
      thread.postMessage(setup);
    }
  });
}

if (typeof document === 'undefined') {
  self.onmessage = ({ data }) => drawForever(data).catch(error => postMessage(`${error}`));
}
