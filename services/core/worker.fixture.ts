/*
 * Gives each test a worker of its own: fresh modules, a fresh folder and a fake link to the main
 * process. The modules are reset and `app-services` is replaced first, then the shell is attached,
 * and then the services start. Messages sent by the services pile up in `sent`, while `receive`
 * calls the listeners that they registered.
 */
import type { Service } from 'services/core';
import { makeFolder } from 'test/helpers/folder';
import { createStartRecord, type StartOptions } from 'test/helpers/start-record';
import type { FileWrites } from 'util/file-writes';
import { afterAll, vi } from 'vitest';

/** Each worker has its own. Afterwards the folders go. */
const queues: FileWrites[] = [];
afterAll(() => Promise.all(queues.map(queue => queue.flush())));

/**
 * Starts the worker's services anew, as a run of the studio would, with only those of the given
 * modules. `sent` collects the messages to the main process, `receive` stands for one from there.
 */
export async function startWorker(
  loadServices: () => Promise<object>[],
  options: StartOptions = {},
) {
  // The service instances and the store live in module variables, so without this a second start
  // would find those of the first. The imports below are dynamic for the same reason.
  vi.resetModules();
  vi.doMock('app-services', async () => {
    const { RealmService } = await import('services/realm');
    const modules: object[] = await Promise.all(loadServices());
    // Arrow functions have no `prototype`, so they drop out here along with enums and constants.
    const isClass = (value: unknown) => typeof value === 'function' && 'prototype' in value;
    const classes = modules.flatMap(Object.entries).filter(([, value]) => isClass(value));
    return { RealmService, ...Object.fromEntries(classes) };
  });
  const { attachShell } = await import('shell/client/ipc');
  const { startServices } = await import('services/start');
  const { getServiceInstance } = await import('services/core');
  queues.push((await import('util/file-writes')).fileWrites);

  const sent: [channel: string, ...args: unknown[]][] = [];
  const listeners: [channel: string, listener: (...args: unknown[]) => void][] = [];
  attachShell(
    {
      send: (...message) => sent.push(message),
      sendSync: () => {
        throw new Error('The worker never waits');
      },
      invoke: () => Promise.reject(new Error('Nobody answers')),
      on: (channel, listener) => {
        const entry: (typeof listeners)[number] = [channel, listener as never];
        listeners.push(entry);
        return () => listeners.splice(listeners.indexOf(entry), 1);
      },
    },
    createStartRecord('worker', makeFolder(), options),
  );
  await startServices();
  return {
    sent,
    receive(channel: string, ...args: unknown[]) {
      // Loops over a copy, as a listener may remove itself while it runs.
      for (const [name, listener] of [...listeners]) if (name === channel) listener(...args);
    },
    getService: <T extends Service>(name: string): T => getServiceInstance<T>(name),
  };
}
