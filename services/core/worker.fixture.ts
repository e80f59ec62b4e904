import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Service } from 'services/core';
import type { StartRecord } from 'shell/client/ipc';
import { vi } from 'vitest';

const root = mkdtempSync(join(tmpdir(), 'tarvo-test-'));
process.once('exit', () => rmSync(root, { recursive: true, force: true }));

/** An empty folder that lasts as long as the tests of the file. */
export const makeFolder = () => mkdtempSync(join(root, 'folder-'));

/**
 * Starts the worker's services anew, as a run of the studio would, with only those of the given
 * modules. `sent` collects the messages to the main process, `receive` stands for one from there.
 */
export async function startWorker(
  loadServices: () => Promise<object>[],
  {
    paths,
    ...record
  }: Partial<Omit<StartRecord, 'paths'>> & {
    paths?: Partial<StartRecord['paths']>;
  } = {},
) {
  vi.resetModules();
  vi.doMock('app-services', async () => {
    const { RealmService } = await import('services/realm');
    const modules: object[] = await Promise.all(loadServices());
    const isClass = (value: unknown) => typeof value === 'function' && 'prototype' in value;
    const classes = modules.flatMap(Object.entries).filter(([, value]) => isClass(value));
    return { RealmService, ...Object.fromEntries(classes) };
  });
  const { attachShell } = await import('shell/client/ipc');
  const { startServices } = await import('services/start');
  const { getServiceInstance } = await import('services/core');

  const folder = makeFolder();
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
    {
      windowId: 'worker',
      env: { BUILD_MODE: 'test' },
      argv: [],
      platform: 'linux',
      pid: 1,
      paths: {
        app: process.cwd(),
        appData: folder,
        userData: folder,
        executable: folder,
        videos: folder,
        temp: folder,
        ...paths,
      },
      locale: 'en-US',
      storage: {},
      database: {},
      ...record,
    },
  );
  await startServices();
  return {
    sent,
    receive(channel: string, ...args: unknown[]) {
      for (const [name, listener] of [...listeners]) if (name === channel) listener(...args);
    },
    getService: <T extends Service>(name: string): T => getServiceInstance<T>(name),
  };
}
