import { getStore } from 'services/core/mutations';
import { getIpc } from 'shell/client/ipc';

/** From now on no line of the log or the terminal shows them, whichever process writes it. */
export function hideInLog(...secrets: unknown[]) {
  const texts = secrets.filter(secret => typeof secret === 'string' && secret !== '');
  if (texts.length > 0) getIpc().send('log-secrets', texts);
}

/** The same for all that `read` ever finds in the state. */
export function watchSecrets(read: () => unknown[]) {
  const hide = (secrets: unknown[]) => hideInLog(...secrets);
  hide(getStore().watch(read, hide).value);
}
