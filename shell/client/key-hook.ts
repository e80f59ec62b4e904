import { getIpc } from './ipc';
import { type KeyModifiers, knownKeys, nameCombination } from './keys';

export type KeyEventType = 'registerKeydown' | 'registerKeyup';

export interface KeyRegistration {
  key: string;
  modifiers?: Partial<KeyModifiers>;
  eventType: KeyEventType;
  callback(): void;
}

/** The worker's end of the hook that hears the keys of the whole desktop. */
export class KeyHookClient {
  private readonly callbacks = new Map<string, Map<KeyEventType, () => void>>();
  private stopListening: (() => void) | null = null;

  startHook() {
    this.stopListening = getIpc().on('key-hook-event', (name: string, type: KeyEventType) =>
      this.callbacks.get(name)?.get(type)?.(),
    );
    getIpc().send('key-hook-start');
  }

  /** False for a key that the hook doesn't know. */
  registerCallback({ key, modifiers, eventType, callback }: KeyRegistration): boolean {
    if (!knownKeys.has(key)) return false;
    const name = nameCombination(key, modifiers);
    if (!this.callbacks.has(name)) getIpc().send('key-hook-bind', name, true);
    this.callbacks.set(name, (this.callbacks.get(name) ?? new Map()).set(eventType, callback));
    return true;
  }

  unregisterCallback({ key, modifiers, eventType }: KeyRegistration) {
    const name = nameCombination(key, modifiers);
    const callbacks = this.callbacks.get(name);
    callbacks?.delete(eventType);
    if (callbacks?.size === 0) this.unbind(name);
  }

  unregisterAllCallbacks() {
    for (const name of this.callbacks.keys()) this.unbind(name);
  }

  stopHook() {
    this.stopListening?.();
    getIpc().send('key-hook-stop');
  }

  private unbind(name: string) {
    this.callbacks.delete(name);
    getIpc().send('key-hook-bind', name, false);
  }
}
