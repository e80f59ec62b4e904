import { existsSync } from 'node:fs';
import { mkdir, rename, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { getAddress } from 'services/hosts';
import { ChecksumError, downloadChecked } from 'util/download';
import { type BuildManifest, makeExecutable, writeInstalledManifest } from 'util/installed-build';
import { startProgram } from 'util/programs';
import {
  besideUserData,
  noManifest,
  type OutputHandler,
  type ProgressCallback,
  readEnvironment,
  serverFolderOf,
  timeQuery,
  Updater,
} from './updater';

interface FileRecord {
  size: number;
  /** SHA-256. */
  hash: string;
}

interface AvatarManifest extends BuildManifest {
  /** By paths with backslashes. */
  files: Record<string, FileRecord>;
}

function segmentsOf(relativePath: string) {
  const segments = relativePath.replace(/^\\+/, '').split(/[\\/]/);
  if (segments.some(segment => ['', '.', '..'].includes(segment)))
    throw new Error(`The path ${relativePath} leaves the program's folder`);
  return segments;
}

const pathOf = (relativePath: string) => join(AvatarUpdater.basepath, ...segmentsOf(relativePath));

const stagedPathOf = (path: string) => `${path}.tmp`;

/** Mirrors a list of files. None is replaced before all are there and checked. */
export class AvatarUpdater extends Updater<AvatarManifest> {
  static get basepath() {
    return besideUserData('quillmarch-avatar');
  }

  static getEnvironment() {
    return readEnvironment('AVATAR_ENV');
  }

  protected readonly program = AvatarUpdater;
  protected readonly lines = {
    checking: 'Checking for Quillmarch Avatar updates...',
    missing: 'Manifest file not found. Initial download required.',
    newer: 'New Quillmarch Avatar version available: ',
    current: 'Quillmarch Avatar is up to date.',
    uninstalling: 'Uninstalling Quillmarch Avatar...',
  };
  protected override readonly manifestRequest: RequestInit = {
    headers: { 'Cache-Control': 'no-cache', Pragma: 'no-cache' },
    cache: 'no-store',
  };

  getManifestUrl() {
    const query = AvatarUpdater.getEnvironment() === 'staging' ? timeQuery() : '';
    return this.getServerAddress('manifest.json') + query;
  }

  getFileUrl(relativePath: string, { hash }: FileRecord) {
    const path = segmentsOf(relativePath).map(encodeURIComponent).join('/');
    return `${this.getServerAddress(path)}?t=${hash}`;
  }

  async performUpdate(onProgress?: ProgressCallback, onOutput?: OutputHandler) {
    const { manifest } = this;
    if (!manifest) {
      onOutput?.('stderr', noManifest);
      throw new Error(noManifest);
    }
    const files = Object.entries(manifest.files).map(([key, record]) => ({
      name: key.replace(/^\\+/, ''),
      path: pathOf(key),
      record,
    }));
    if (!existsSync(AvatarUpdater.basepath)) {
      onOutput?.('stderr', 'Creating basepath directory...');
      await mkdir(AvatarUpdater.basepath, { recursive: true });
    }

    const outdated: typeof files = [];
    for (const file of files) {
      onOutput?.('stdout', `Checking file: ${file.name}`);
      if (await this.isFileUpToDate(file.path, file.record)) continue;
      onOutput?.('stdout', `File needs update: ${file.name}`);
      outdated.push(file);
    }

    const totalBytes = outdated.reduce((sum, { record }) => sum + record.size, 0);
    let earlierBytes = 0;
    for (const { name, record } of outdated) {
      onOutput?.('stdout', `Updating file: ${name}`);
      await this.stageFile(name, record, progress => {
        const downloadedBytes =
          earlierBytes + (progress.percent === 1 ? record.size : progress.downloadedBytes);
        onProgress?.({
          percent: totalBytes ? downloadedBytes / totalBytes : 1,
          totalBytes,
          downloadedBytes,
        });
      });
      earlierBytes += record.size;
    }
    for (const { path } of outdated) await this.takeStaged(path);

    onOutput?.('stdout', 'All files are up to date.');
    onOutput?.('stdout', 'Updating manifest...');
    await writeInstalledManifest(AvatarUpdater.basepath, manifest);
    onOutput?.('stdout', 'Update complete.');
  }

  async downloadAndUpdateFile(
    relativePath: string,
    record: FileRecord,
    onProgress?: ProgressCallback,
  ) {
    await this.stageFile(relativePath, record, onProgress);
    await this.takeStaged(pathOf(relativePath));
  }

  async isFileUpToDate(path: string, { size, hash }: FileRecord) {
    const file = await stat(path).catch(() => null);
    return file?.size === size && (await this.sha256(path)) === hash;
  }

  startAvatarProcess(renderOffscreen?: boolean) {
    const cwd = AvatarUpdater.basepath;
    const executable = join(cwd, 'QuillmarchAIAvatar.exe');
    if (!existsSync(executable))
      throw new Error('Avatar UE5 executable not found. Please ensure it is installed.');
    console.info('Starting Avatar UE5 process...');
    const args = ['-PixelStreamingURL=ws://127.0.0.1:1339'];
    if (renderOffscreen) args.push('-RenderOffscreen');
    const program = startProgram(executable, args, { cwd, stdio: ['ignore', 'pipe', 'pipe'] });
    console.info('Avatar UE5 process started with arguments:', args.join(' '));
    return program;
  }

  /** What an update that failed later on has fetched is not fetched again. */
  private async stageFile(relativePath: string, record: FileRecord, onProgress?: ProgressCallback) {
    const path = pathOf(relativePath);
    const staged = stagedPathOf(path);
    if (await this.isFileUpToDate(staged, record))
      return onProgress?.({ percent: 1, totalBytes: record.size, downloadedBytes: record.size });
    await mkdir(dirname(path), { recursive: true });
    try {
      await downloadChecked(this.getFileUrl(relativePath, record), staged, record.hash, {
        onProgress,
      });
    } catch (error) {
      if (!(error instanceof ChecksumError)) throw error;
      throw new Error(`${error.message} for ${path} | ${error.expected} | ${error.found}`);
    }
  }

  private async takeStaged(path: string) {
    if (path.endsWith('.exe')) await makeExecutable(stagedPathOf(path));
    await rename(stagedPathOf(path), path);
  }

  private getServerAddress(path: string) {
    return getAddress('avatarBuilds', `${serverFolderOf(AvatarUpdater.getEnvironment())}/${path}`);
  }
}
