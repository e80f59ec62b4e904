import type { StdioOptions } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { getAddress } from 'services/hosts';
import { type ArchiveManifest, installArchive, unzipBuild } from 'util/installed-build';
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

const executable = 'vision.exe';
const defaultPort = 8000;
const stdio: StdioOptions = ['ignore', 'pipe', 'pipe'];

const stepTexts = {
  unzipping: 'unzipping archive...',
  unzipped: 'unzipping complete',
  cleaning: 'cleaning up...',
};

/** Replaces the program's whole folder by what one archive holds. */
export class VisionUpdater extends Updater<ArchiveManifest> {
  static get basepath() {
    return besideUserData('quillmarch-vision');
  }

  static getEnvironment() {
    return readEnvironment('VISION_ENV');
  }

  static startVisionFromLocalRepository(port = defaultPort) {
    const cwd = '../quillmarch-vision/';
    const args = ['run', 'python', `${cwd}/quillmarch_vision/main.py`, '--port', String(port)];
    return startProgram('poetry', args, { cwd, stdio });
  }

  protected readonly program = VisionUpdater;
  protected readonly lines = {
    checking: 'checking for quillmarch vision updates...',
    missing: 'manifest.json not found, initial download required',
    newer: 'new quillmarch vision version available. ',
    current: 'quillmarch vision is up to date',
    uninstalling: 'uninstalling quillmarch vision...',
  };

  getManifestUrl() {
    const folder = serverFolderOf(VisionUpdater.getEnvironment());
    return getAddress('visionBuilds', `${folder}/manifest_win_x86_64.json${timeQuery()}`);
  }

  async performUpdate(onProgress?: ProgressCallback, onOutput?: OutputHandler) {
    const { manifest } = this;
    if (!manifest) {
      onOutput?.('stderr', noManifest);
      throw new Error('Manifest not found, cannot update');
    }
    const { basepath } = VisionUpdater;
    if (!existsSync(basepath)) console.info('creating directory for quillmarch vision...');
    console.info('downloading new version of quillmarch vision...');
    await installArchive({
      basepath,
      manifest,
      url: `${manifest.url}${manifest.url.includes('?') ? '&' : '?'}t=${manifest.checksum}`,
      archiveName: 'vision.zip',
      executable,
      onProgress,
      onStep: step => onOutput?.('stdout', stepTexts[step]),
    });
  }

  unzip(zipPath: string, unzipPath: string) {
    return unzipBuild(zipPath, unzipPath);
  }

  startVisionProcess(port = defaultPort) {
    if (VisionUpdater.getEnvironment() === 'local')
      return VisionUpdater.startVisionFromLocalRepository(port);
    const path = join(VisionUpdater.basepath, 'bin', executable);
    return startProgram(path, ['--port', String(port)], { stdio });
  }
}
