import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { StartRecord } from 'shell/client/ipc';
import { findVideosFolder } from 'util/videos-folder';

/** Empties the user-data folder before the start. */
export const clearSwitch = '--clearCacheDir';

/** From a file of dist/main. */
export const applicationFolder = fileURLToPath(new URL('../..', import.meta.url));

export function findFolders(environment: NodeJS.ProcessEnv): StartRecord['paths'] {
  const settings = environment.XDG_CONFIG_HOME || join(homedir(), '.config');
  const appData = environment.TARVO_CACHE_DIR || settings;
  return {
    app: applicationFolder,
    appData,
    userData: join(appData, 'tarvo-client'),
    executable: dirname(process.execPath),
    videos: findVideosFolder(),
    temp: tmpdir(),
  };
}
