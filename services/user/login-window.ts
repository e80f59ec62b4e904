import { EmbeddedPage, isAbortedLoad } from 'shell/client/embedded-page';
import { openExternal } from 'shell/client/external';
import { silenceLimit } from 'util/send-request';
import { type LoginOutcome, readOutcome } from './callback-server';

export interface LoginWindowOptions {
  address: string;
  partition: string;
  size?: { width?: number; height?: number };
  onShow?(): void;
  /** For a page that tells its outcome in a way of its own. */
  read?(address: string): LoginOutcome | undefined;
  signal: AbortSignal;
}

/** Shows a login page in a window of its own. Gives nothing when the user closes it. */
export async function runLoginWindow(options: LoginWindowOptions) {
  const { address, partition, size, onShow, read = readOutcome, signal } = options;
  signal.throwIfAborted();
  const page = new EmbeddedPage({ partition });
  let timer: NodeJS.Timeout | undefined;
  try {
    return await new Promise<LoginOutcome | undefined>((resolve, reject) => {
      timer = setTimeout(() => reject(new Error('The login page did not come')), silenceLimit);
      signal.addEventListener('abort', () => reject(signal.reason));
      const stopWaiting = page.on('document-ready', () => {
        stopWaiting();
        clearTimeout(timer);
        if (page.isDestroyed) return;
        page.showAlone({ width: size?.width ?? 800, height: size?.height ?? 600 });
        onShow?.();
      });
      page.on('navigated', shown => {
        const outcome = read(shown);
        if (outcome) resolve(outcome);
      });
      // Such as the terms of use.
      page.on('window-requested', openExternal);
      page.on('failed', reason => reject(new Error(reason)));
      page.on('destroyed', () => resolve(undefined));
      page.load(address).catch(error => isAbortedLoad(error) || reject(error));
    });
  } finally {
    clearTimeout(timer);
    page.destroy();
  }
}
