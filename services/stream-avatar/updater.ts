import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { getStartRecord } from 'shell/client/ipc';
import { getEnvironment } from 'util/build-mode';
import { type DownloadProgress, getChecksum } from 'util/download';
import {
  type BuildManifest,
  readInstalledManifest,
  removeTree,
  replacesBuild,
} from 'util/installed-build';
import { Mutex } from 'util/mutex';
import { jfetch } from 'util/requests';

export type ProgressCallback = (progress: DownloadProgress) => void;
export type OutputHandler = (stream: 'stdout' | 'stderr', text: string) => void;
type BuildEnvironment = 'production' | 'staging' | 'local';

export const noManifest = 'No manifest available. Please check for updates first.';

export function readEnvironment(variable: string): BuildEnvironment {
  if (getStartRecord().argv.includes('--bundle-qa')) return 'staging';
  const value = getEnvironment()[variable];
  return value === 'staging' || value === 'local' ? value : 'production';
}

export const besideUserData = (name: string) => join(getStartRecord().paths.userData, '..', name);

export const serverFolderOf = (environment: BuildEnvironment) =>
  environment === 'staging' ? '/staging' : '/production';

/** No cache answers an address with it. */
export const timeQuery = () => `?t=${Math.floor(Date.now() / 1000)}`;

/** Keeps a program in its folder up to date. It asks the server once in a run of the studio. */
export abstract class Updater<Manifest extends BuildManifest> {
  protected abstract readonly program: { basepath: string; getEnvironment(): BuildEnvironment };
  protected abstract readonly lines: Record<
    'checking' | 'missing' | 'newer' | 'current' | 'uninstalling',
    string
  >;
  protected readonly manifestRequest: RequestInit = {};
  protected manifest: Manifest | undefined;

  private versionChecked = false;
  private runningUpdates = 0;
  /** Two updates at once would write the same files. */
  private readonly turns = new Mutex();

  abstract getManifestUrl(): string;

  abstract performUpdate(onProgress?: ProgressCallback, onOutput?: OutputHandler): Promise<void>;

  get updateInProgress() {
    return this.runningUpdates > 0;
  }

  get version() {
    return this.manifest?.version ?? null;
  }

  async isNewVersionAvailable(): Promise<boolean> {
    if (this.versionChecked || this.program.getEnvironment() === 'local') return false;
    this.versionChecked = true;
    console.info(this.lines.checking);
    const fetched = await jfetch<Manifest>(this.getManifestUrl(), this.manifestRequest, {
      forceJson: true,
    });
    if (typeof fetched?.version !== 'string') throw new Error('The manifest names no version');
    this.manifest = fetched;

    const installed = await readInstalledManifest(this.program.basepath);
    if (!installed) {
      console.info(this.lines.missing);
      return true;
    }
    const isNew = replacesBuild(fetched, installed);
    console.info(
      isNew ? `${this.lines.newer}${installed.version} -> ${fetched.version}` : this.lines.current,
    );
    return isNew;
  }

  async update(onProgress?: ProgressCallback, onOutput?: OutputHandler) {
    this.runningUpdates++;
    try {
      await this.turns.do(() => this.performUpdate(onProgress, onOutput));
    } finally {
      this.runningUpdates--;
    }
  }

  sha256(path: string) {
    return getChecksum(path, 'sha256');
  }

  async uninstall() {
    if (!existsSync(this.program.basepath)) return;
    console.info(this.lines.uninstalling);
    await removeTree(this.program.basepath);
  }
}
