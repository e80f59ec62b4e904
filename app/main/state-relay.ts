import type { Party } from './service-calls';

interface Window extends Party {
  onClosed(listener: () => void): () => void;
}

/** Gives every window the worker's whole state once, and then each change. */
export class StateRelay {
  private readonly registered = new Map<number, Window>();
  /** Windows that came before the worker had finished its start. */
  private waiting: Window[] | null = [];

  constructor(
    private readonly worker: Pick<Party, 'send'>,
    private readonly log: (...values: unknown[]) => void,
  ) {}

  register(window: Window) {
    if (!this.registered.has(window.id)) {
      this.registered.set(window.id, window);
      this.logRegistered();
      window.onClosed(() => {
        this.registered.delete(window.id);
        this.logRegistered();
      });
    }
    if (this.waiting) this.waiting.push(window);
    else this.handOver([window]);
  }

  start() {
    const windows = this.waiting ?? [];
    this.waiting = null;
    this.handOver(windows);
  }

  sendChanges(changes: unknown) {
    for (const window of this.registered.values()) window.send('store-mutation', changes);
  }

  sendState(windowId: number, state: unknown) {
    this.registered.get(windowId)?.send('store-state', state);
  }

  private handOver(windows: Window[]) {
    const open = windows.filter(window => !window.destroyed);
    for (const window of open) window.send('initFinished');
    for (const window of open) this.worker.send('store-sendState', window.id);
  }

  private logRegistered() {
    this.log('Registered windows:', [...this.registered.keys()].join(', '));
  }
}
