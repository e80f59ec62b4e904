import { mkdir, stat } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import { ModuleFactory } from 'obs-api';
import { Service } from 'services/core';
import { getStartRecord } from 'shell/client/ipc';

/** The user's own plugins of the engine, and their folders. None is loaded unless somebody asks. */
export class ObsUserPluginsService extends Service {
  get appData() {
    return getStartRecord().paths.appData;
  }

  get pluginsBaseDir() {
    return join(this.appData, 'tarvo-plugins');
  }

  get obsPluginsDir() {
    return join(this.pluginsBaseDir, 'obs-plugins');
  }

  get pluginsDir() {
    return join(this.obsPluginsDir, '64bit');
  }

  get dataBaseDir() {
    return join(this.pluginsBaseDir, 'data');
  }

  get dataDir() {
    return join(this.dataBaseDir, 'obs-plugins');
  }

  /** Never fails: the studio works without them. */
  async initialize() {
    const { pluginsBaseDir, obsPluginsDir, pluginsDir, dataBaseDir, dataDir } = this;
    try {
      for (const folder of [pluginsBaseDir, obsPluginsDir, pluginsDir, dataBaseDir, dataDir]) {
        await this.ensureDirectory(folder);
      }
    } catch (error) {
      console.error('Error creating plugin directories', error);
    }
  }

  /** Without its parents. */
  async ensureDirectory(path: string) {
    const found = await stat(path).catch(() => null);
    if (!found?.isDirectory()) await mkdir(path);
  }

  async initializeModule(fileName: string) {
    const { name } = parse(fileName);
    if (basename(fileName) !== fileName || /^\.*$/.test(name)) {
      throw new Error(`"${fileName}" is not the name of a file in ${this.pluginsDir}`);
    }
    const dataFolder = join(this.dataDir, name);
    await this.ensureDirectory(dataFolder);
    ModuleFactory.open(join(this.pluginsDir, fileName), dataFolder).initialize();
  }
}
