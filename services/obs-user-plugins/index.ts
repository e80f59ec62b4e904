import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { Service } from 'services/core';
import { getStartRecord } from 'shell/client/ipc';

/** Folders for the user's own plugins of the engine. */
export class ObsUserPluginsService extends Service {
  /** Never fails: the studio works without them. */
  async initialize() {
    const folder = join(getStartRecord().paths.appData, 'tarvo-plugins');
    try {
      await mkdir(join(folder, 'obs-plugins/64bit'), { recursive: true });
      await mkdir(join(folder, 'data/obs-plugins'), { recursive: true });
    } catch (error) {
      console.error('Error creating plugin directories', error);
    }
  }
}
