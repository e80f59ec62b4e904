import type { StartRecord } from 'shell/client/ipc';
import { noHosts } from 'test/stand-ins/online-services';

/** Where the record differs from that of a plain run. */
export type StartOptions = Partial<Omit<StartRecord, 'windowId' | 'paths'>> & {
  paths?: Partial<StartRecord['paths']>;
};

/** What a window or the worker learns at its start, with everything that it writes in one folder. */
export const createStartRecord = (
  windowId: string,
  folder: string,
  { paths, env = { BUILD_MODE: 'test', ...noHosts }, ...more }: StartOptions = {},
): StartRecord => ({
  windowId,
  // The same object, which a test may change later. No test takes the port of a real studio.
  env: Object.assign(env, { TARVO_API_PORT: env.TARVO_API_PORT ?? '0' }),
  argv: [],
  platform: 'linux',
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
  ...more,
});
