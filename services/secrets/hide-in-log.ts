import { getStore } from 'services/core/mutations';
import { getIpc } from 'shell/client/ipc';
import { LogFilter } from 'util/log-filter';

/** The worker's own, so that large files don't hold up the main process. */
const filter = new LogFilter();

/** From now on no line of the log or the terminal shows them, whichever process writes it. */
export function hideInLog(...secrets: unknown[]) {
  const texts = secrets.filter(secret => typeof secret === 'string').filter(Boolean);
  if (texts.length === 0) return;
  filter.add(texts);
  getIpc().send('log-secrets', texts);
}

/** The text as the log would show it, for whatever else leaves the worker. */
export const withoutSecrets = (text: string) => filter.apply(text);

/** The same for all that `read` ever finds in the state. */
export function watchSecrets(read: () => unknown[]) {
  const hide = (secrets: unknown[]) => hideInLog(...secrets);
  hide(getStore().watch(read, hide).value);
}
