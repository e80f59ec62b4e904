import { getServiceInstance } from 'services/core';
import { startServices } from 'services/start';
import { attachShell, type Ipc } from 'shell/client/ipc';
import { createStartRecord } from 'test/helpers/start-record';
import { fileWrites } from 'util/file-writes';
import { getShownSourceIds } from 'views/editor/mixer/shown-sources';
import { getNodeData, getTreeShape } from 'views/editor/source-selector/node-data';

type Listener = (...args: unknown[]) => void;

/**
 * The services of one window, in this process. `send` gets the JSON text of each message, as the shell
 * would carry it.
 */
export async function startWindow(
  windowId: string,
  folder: string,
  send: (channel: string, text: string) => void,
) {
  const listeners = new Map<string, Listener>();
  const ipc: Ipc = {
    send: (channel, ...args) => send(channel, JSON.stringify(args)),
    sendSync: () => {
      throw new Error('Nobody answers here');
    },
    invoke: () => Promise.reject(new Error('Nobody answers here')),
    on: (channel, listener) => {
      listeners.set(channel, listener as Listener);
      return () => listeners.delete(channel);
    },
  };
  const env = { BUILD_MODE: 'production' };
  attachShell(ipc, createStartRecord(windowId, folder, { env }));
  const { store } = await startServices();
  return {
    store,
    getService: getServiceInstance,
    /** Starts what the source tree, with that many rows in sight, and the mixer watch. Answers the tree's length. */
    watchLists(rowCount: number) {
      const watch = <T>(getter: () => T) => store.watch(getter, () => undefined).value;
      const { ids } = watch(getTreeShape);
      for (const id of ids.slice(-rowCount)) watch(() => getNodeData(id, false));
      watch(getShownSourceIds);
      return ids.length;
    },
    /** Afterwards nothing is written to the folder any more. */
    close: () => fileWrites.flush(),
    receive: (channel: string, text: string) => listeners.get(channel)?.(...JSON.parse(text)),
  };
}
