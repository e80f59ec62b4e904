import { Service } from 'services/core';

/** Keys that work whichever program has the focus. None is bound yet. */
export class KeyListenerService extends Service {
  shutdown() {}
}
