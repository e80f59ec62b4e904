import type { Log } from 'app/main/log';
import type { StartRecord } from 'shell/client/ipc';

/** The computer and the run, as the updaters see them. */
export interface UpdateContext {
  platform: NodeJS.Platform;
  arch: string;
  /** Of the kernel. */
  release: string;
  version: string;
  /** The executable first. */
  argv: string[];
  folders: Pick<StartRecord['paths'], 'app' | 'userData' | 'executable' | 'temp'>;
  log: Pick<Log, 'info' | 'write'>;
  /** Ends the program at once. */
  exit(): void;
}

export type StartApp = () => unknown;

const { TARVO_UPDATE_CHECK_MS, TARVO_UPDATE_WINDOW_MS } = process.env;

/** In milliseconds. */
export const limits = {
  /** For an answer that the first window waits for. */
  check: Number(TARVO_UPDATE_CHECK_MS) || 2000,
  /** For one attempt at a file of the set. */
  file: 60_000,
  retryPause: 3000,
  /** A download of the set from which nothing arrives for so long no longer holds up the start. */
  silence: Number(TARVO_UPDATE_CHECK_MS) || 10_000,
  /** Downloads of the set that take longer show the updater window. */
  unseenDownload: Number(TARVO_UPDATE_WINDOW_MS) || 10_000,
};
