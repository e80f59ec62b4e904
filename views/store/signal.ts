import { getStore, StatefulService } from 'services/core';

/** Stands for all view state in the window's store, so that its watches follow that too. */
const storeEntry = 'viewState';

let onRead: ((signal: Signal) => void) | null = null;

/** Something that a view can have read, and that tells when it has changed. */
export class Signal {
  revision = 0;
  readonly listeners = new Set<() => void>();

  read() {
    onRead?.(this);
  }

  notify() {
    this.revision++;
    for (const listener of [...this.listeners]) listener();
  }
}

/** The signal of a field of view state. */
export class FieldSignal extends Signal {
  override read() {
    getStore().read(storeEntry);
    super.read();
  }

  override notify() {
    getStore().touch(storeEntry);
    super.notify();
  }
}

const serviceSignals = new Map<string, Signal>();

function readService(name: string) {
  if (!onRead) return;
  if (!serviceSignals.has(name)) {
    const signal = new Signal();
    const store = getStore();
    let runs = 0;
    // Each run of the watch gives another value: every change of the service counts.
    const countRun = () => {
      store.read(name);
      return runs++;
    };
    store.watch(countRun, () => signal.notify());
    serviceSignals.set(name, signal);
  }
  serviceSignals.get(name)!.read();
}

/** Runs `read` and reports each field of view state and each service whose state it looks at. */
export function recordReads<T>(report: (signal: Signal) => void, read: () => T): T {
  const outer = onRead;
  onRead = report;
  StatefulService.onStateRead = readService;
  try {
    return read();
  } finally {
    onRead = outer;
  }
}
