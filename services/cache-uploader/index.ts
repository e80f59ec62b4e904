import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AppService } from 'services/app';
import { Inject, Service } from 'services/core';
import type { RealmService } from 'services/realm';
import { withoutSecrets } from 'services/secrets/hide-in-log';
import type { UserService } from 'services/user';
import { getStartRecord } from 'shell/client/ipc';
import { createZipOf, type ZipEntries } from 'util/create-zip';
import { openStorage } from './storage';

const folders = ['node-obs', 'SceneConfigs', 'SceneCollections', 'Tallylines'];

const serviceFile = 'service.json';

const files = [
  'app.log',
  'crash-handler.log',
  'crash-handler.log.old',
  'game-overlays.log',
  'game-overlays.log.old',
  'long_calls.txt',
  'basic.ini',
  'global.ini',
  serviceFile,
  'streamEncoder.json',
  'recordEncoder.json',
  'window-state.json',
  'persistent.realm',
  'ephemeral-copy.realm',
];

/** Files come and go while the studio saves. */
function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error;
}

/** Sends logs, settings and scene collections to the support, without the secrets in them. */
export class CacheUploaderService extends Service {
  @Inject() private appService!: AppService;
  @Inject() private userService!: UserService;
  @Inject() private realmService!: RealmService;

  get cacheDir() {
    return this.appService.appDataDirectory;
  }

  /** Gives the name under which the support finds the archive. */
  async uploadCache(): Promise<string> {
    const upload = openStorage();
    const { username } = this.userService;
    const key = `${new Date().toISOString()}${username ? `-${username}` : ''}.zip`;

    // Also writes what is still on its way to the disk.
    await this.realmService.dumpEphemeralToDisk();
    const archive: ZipEntries = new Map();
    for (const name of folders) await this.addDirIfExists(archive, name);
    for (const name of files) {
      if (name === serviceFile) await this.addServiceFile(archive);
      else await this.addFileIfExists(archive, name);
    }
    await upload(key, await this.pack(archive));
    return key;
  }

  /** A link could lead to anything of the user's, and is left out. */
  async addDirIfExists(archive: ZipEntries, name: string) {
    const folder = join(this.cacheDir, name);
    const entries = await readdir(folder, { withFileTypes: true }).catch(ignoreMissing);
    for (const entry of entries ?? []) {
      if (entry.isDirectory()) await this.addDirIfExists(archive, `${name}/${entry.name}`);
      if (entry.isFile()) await this.addFileIfExists(archive, `${name}/${entry.name}`);
    }
  }

  async addFileIfExists(archive: ZipEntries, name: string) {
    const text = await readFile(join(this.cacheDir, name), 'utf8').catch(ignoreMissing);
    if (text !== undefined) archive.set(name, Buffer.from(withoutSecrets(text)));
  }

  /** The key is taken out by its place too: it can be too short for the filter. */
  private async addServiceFile(archive: ZipEntries) {
    let text: string;
    try {
      const service = JSON.parse(await readFile(join(this.cacheDir, serviceFile), 'utf8'));
      delete service.settings?.key;
      text = withoutSecrets(JSON.stringify(service, null, 2));
    } catch {
      // In a damaged file the key can't be found.
      return;
    }
    await writeFile(join(this.cacheDir, 'service-protected.json'), text);
    archive.set(serviceFile, Buffer.from(text));
  }

  /** In a folder that only the user can open, which is gone before the upload begins. */
  private async pack(archive: ZipEntries): Promise<Buffer> {
    const folder = await mkdtemp(join(getStartRecord().paths.temp, 'tarvo-cache-'));
    try {
      const file = join(folder, 'tarvo-cache.zip');
      await createZipOf(file, archive);
      return await readFile(file);
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }
}
