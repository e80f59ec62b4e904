import { existsSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { Inject } from 'services/core';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { Utils } from 'services/utils';
import { getStartRecord } from 'shell/client/ipc';
import { type DownloadProgress, getChecksum } from 'util/download';
import {
  type ArchiveManifest,
  installArchive,
  readInstalledManifest,
  removeTree,
  replacesBuild,
  unzipBuild,
} from 'util/installed-build';
import { requireProgram } from 'util/programs';
import { jfetch } from 'util/requests';
import { FFMPEG_EXE, getDetectorManifestUrl } from '../constants';
import type { EGame } from '../games';
import { spawnIdle } from '../idle-process';

type OnProgress = (progress: DownloadProgress) => void;

/** On every system. */
const executable = 'app.exe';

/** Developers of the detector run it from its sources. */
const isLocal = () => Utils.getHighlighterEnvironment() === 'local';

const optionalArguments = (milestonesPath?: string, game?: EGame) => [
  ...(milestonesPath ? ['--milestones_file', milestonesPath] : []),
  ...(game ? ['--game', game] : []),
];

/** Downloads the detector, keeps it up to date and starts it. */
export class AiHighlighterUpdater {
  @Inject() private usageStatisticsService!: UsageStatisticsService;

  /** The one that runs, or ran last. */
  currentUpdate?: Promise<void>;
  private manifest?: ArchiveManifest;
  private isCurrentlyUpdating = false;
  private versionChecked = false;

  static get basepath() {
    return join(dirname(getStartRecord().paths.userData), 'quillmarch-highlighter');
  }

  private static get program() {
    return join(AiHighlighterUpdater.basepath, 'bin', executable);
  }

  static startHighlighterProcess(
    videoUri: string,
    userId: string,
    milestonesPath?: string,
    game?: EGame,
  ) {
    if (isLocal()) {
      return AiHighlighterUpdater.startHighlighterFromRepository(
        videoUri,
        userId,
        milestonesPath,
        game,
      );
    }
    const { program } = AiHighlighterUpdater;
    requireProgram(program);
    const options = [
      ...optionalArguments(milestonesPath, game),
      '--use_sentry',
      '--user_id',
      userId,
    ];
    return spawnIdle(program, [videoUri, '--ffmpeg_path', FFMPEG_EXE, ...options], {
      stdio: 'pipe',
    });
  }

  static startHighlighterFromRepository(
    videoUri: string,
    userId: string,
    milestonesPath?: string,
    game?: EGame,
  ) {
    const script = [
      'run',
      'python',
      'highlighter_api/cli.py',
      videoUri,
      '--ffmpeg_path',
      FFMPEG_EXE,
    ];
    const options = ['--loglevel', 'debug', '--user_id', userId];
    return spawnIdle('uv', [...script, ...options, ...optionalArguments(milestonesPath, game)], {
      cwd: resolve('../highlighter-api'),
      stdio: 'pipe',
    });
  }

  get updateInProgress() {
    return this.isCurrentlyUpdating;
  }

  /** Of the build that the server offers, once it has been asked. */
  get version() {
    return this.manifest?.version ?? null;
  }

  /** There is a detector to start. */
  get isInstalled() {
    return isLocal() || existsSync(AiHighlighterUpdater.program);
  }

  getManifestUrl() {
    if (Utils.getHighlighterEnvironment() !== 'staging')
      return getDetectorManifestUrl('production');
    return `${getDetectorManifestUrl('staging')}?t=${Math.floor(Date.now() / 1000)}`;
  }

  /** Asks once in a run of the studio, and says no ever after, unless it is told to ask `again`. */
  async isNewVersionAvailable({ again = false } = {}) {
    if (isLocal() || (this.versionChecked && !again)) return false;
    this.versionChecked = true;
    console.info('checking for highlighter updates...');
    const fetched = await jfetch<ArchiveManifest>(this.getManifestUrl(), {}, { forceJson: true });
    if (typeof fetched?.version !== 'string') throw new Error('The manifest names no version');
    this.manifest = fetched;

    const installed = await readInstalledManifest(AiHighlighterUpdater.basepath);
    if (!installed || !this.isInstalled) {
      console.info('manifest.json not found, initial download required');
      return true;
    }
    const isNew = replacesBuild(fetched, installed);
    console.info(
      isNew
        ? `new highlighter version available. ${installed.version} -> ${fetched.version}`
        : 'highlighter is up to date',
    );
    return isNew;
  }

  /** Joins one that runs. */
  async update(progressCallback?: OnProgress) {
    if (!this.isCurrentlyUpdating) {
      this.isCurrentlyUpdating = true;
      this.currentUpdate = this.performUpdate(progressCallback).finally(() => {
        this.isCurrentlyUpdating = false;
      });
    }
    await this.currentUpdate;
  }

  async performUpdate(onProgress?: OnProgress) {
    const { manifest } = this;
    if (!manifest) throw new Error('Manifest not found, cannot update');
    const record = (type: string) =>
      this.usageStatisticsService.recordAnalyticsEvent('AIHighlighter', {
        type,
        version: manifest.version,
        timeStamp: Date.now(),
      });
    record('performUpdateStart');
    console.info('downloading new version of AI Highlighter...');
    const { basepath } = AiHighlighterUpdater;
    const archiveName = 'ai-highlighter.zip';
    await installArchive({ basepath, manifest, archiveName, executable, onProgress });
    record('performUpdateComplete');
  }

  async uninstall() {
    // An update that went on would bring the folder back.
    await this.currentUpdate?.catch(() => {});
    if (!existsSync(AiHighlighterUpdater.basepath)) return;
    console.info('uninstalling AI Highlighter...');
    await removeTree(AiHighlighterUpdater.basepath);
  }

  sha256(file: string) {
    return getChecksum(file, 'sha256');
  }

  unzip(zipPath: string, unzipPath: string) {
    return unzipBuild(zipPath, unzipPath);
  }
}
