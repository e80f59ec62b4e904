import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { StartRecord } from 'shell/client/ipc';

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
    videos: findVideosFolder(settings),
    temp: tmpdir(),
  };
}

/** The desktop writes its users' own names for such folders into a file of shell variables. */
function findVideosFolder(settings: string) {
  try {
    const names = readFileSync(join(settings, 'user-dirs.dirs'), 'utf8');
    const videos = /^XDG_VIDEOS_DIR="(.*)"/m.exec(names)?.[1];
    if (videos) return videos.replace('$HOME', homedir());
  } catch {
    // Without a desktop there is no such file.
  }
  return join(homedir(), 'Videos');
}
