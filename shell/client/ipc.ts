/**
 * Messages between the main process and one window (or the worker), as all services and views use
 * them. They travel as JSON: in lists an `undefined` arrives as `null`. What arrives before anybody
 * listens to its channel is lost.
 */
export interface Ipc {
  /** One way, in order. */
  send(channel: string, ...args: unknown[]): void;
  /** Blocks this window until the main process answers. The worker must not call it. */
  sendSync<T = unknown>(channel: string, ...args: unknown[]): T;
  invoke<T = unknown>(channel: string, ...args: unknown[]): Promise<T>;
  /** Messages that arrive during a blocking call are handled after it, in order. Returns what ends it. */
  on(channel: string, listener: (...args: never[]) => void): () => void;
}

/** What every window and the worker know from their first line on; the main process hands it over. */
export interface StartRecord {
  windowId: string;
  /** The main process's. */
  env: Record<string, string | undefined>;
  argv: string[];
  platform: string;
  paths: {
    /** Holds the bundles and dictionaries. */
    app: string;
    appData: string;
    userData: string;
    executable: string;
    videos: string;
    temp: string;
  };
  locale: string;
  /** Key-value storage, as it was when the window loaded. */
  storage: Record<string, string>;
  /** Object database: records by schema name. */
  database: Record<string, Record<string, unknown>[]>;
}

let ipc: Ipc | null = null;
let record: StartRecord | null = null;

/** Called once, by the start-up of each page and of the worker, before any service is touched. */
export function attachShell(client: Ipc, start: StartRecord) {
  ipc = client;
  record = start;
}

export function getIpc(): Ipc {
  if (!ipc) throw new Error('The shell is not attached yet');
  return ipc;
}

export function getStartRecord(): StartRecord {
  if (!record) throw new Error('The shell is not attached yet');
  return record;
}
