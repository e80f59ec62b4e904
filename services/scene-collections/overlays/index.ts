import { existsSync, mkdirSync } from 'node:fs';
import { access, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { Inject, mutation, StatefulService } from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import type { ScenesService } from 'services/scenes';
import type { SelectionService } from 'services/selection';
import { getStartRecord } from 'shell/client/ipc';
import { askDisk, statUserFile } from 'util/ask-disk';
import { createZip } from 'util/create-zip';
import { type DownloadProgress, downloadFile } from 'util/download';
import { fitFileName } from 'util/fit-file-name';
import { importExtractZip } from 'util/heavy-libraries';
import { suggestName } from 'util/suggest-name';
import { v4 as uuid } from 'uuid';
import { saved } from '../nodes/node';
import { describeLostAsset, removePlaylists } from './assets';
import { OverlayRootNode, parseOverlay } from './root';

const configName = 'config.json';
/** It is read whole, and a small archive can unpack to more than the worker has memory for. */
const mostConfigBytes = 2 ** 24;

/** After a failed copy, others may still be writing there. */
const removeFolder = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 5 });

interface OverlaysState {
  /** Of the overlay that is to be installed; `percent` goes from 0 to 1. */
  download: { name: string; percent: number } | null;
}

/** Scenes with their files as archives, which fit any computer and any canvas. */
export class OverlaysPersistenceService extends StatefulService<OverlaysState> {
  static override initialState: OverlaysState = { download: null };

  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private selectionService!: SelectionService;

  private cancellation = new AbortController();

  get overlaysDirectory() {
    return join(getStartRecord().paths.userData, 'Overlays');
  }

  ensureOverlaysDirectory() {
    mkdirSync(this.overlaysDirectory, { recursive: true });
  }

  /** Answers the path of a temporary file, which the caller removes. */
  async downloadOverlay(
    url: string,
    onProgress?: (progress: DownloadProgress) => void,
    signal?: AbortSignal,
  ) {
    const path = join(getStartRecord().paths.temp, `${uuid()}.overlay`);
    await downloadFile(url, path, onProgress, { signal });
    return path;
  }

  /** The same, in sight of the user: null when they cancel it. One at a time. */
  async downloadToInstall(
    url: string,
    name: string,
    onProgress: (progress: DownloadProgress) => void,
  ): Promise<string | null> {
    if (this.state.download) throw new Error($t('Another theme is being installed.'));
    this.SET_DOWNLOAD({ name, percent: 0 });
    this.cancellation = new AbortController();
    const { signal } = this.cancellation;
    const report = (progress: DownloadProgress) => {
      const percent = Math.floor(progress.percent * 100) / 100;
      if (this.state.download?.percent !== percent) this.SET_DOWNLOAD({ name, percent });
      onProgress(progress);
    };
    try {
      return await this.downloadOverlay(url, report, signal);
    } catch (failure) {
      if (signal.aborted) return null;
      throw failure;
    } finally {
      this.SET_DOWNLOAD(null);
    }
  }

  cancelDownload() {
    this.cancellation.abort();
  }

  async saveOverlay(path: string) {
    await askDisk(dirname(path), () => access(dirname(path)));
    const assetsPath = await mkdtemp(join(getStartRecord().paths.temp, 'overlay-assets'));
    try {
      const root = await saved(new OverlayRootNode(), { assetsPath });
      await writeFile(join(assetsPath, configName), JSON.stringify(root, null, 2));
      await createZip(path, { dir: assetsPath, describeFailure: describeLostAsset });
    } finally {
      await removeFolder(assetsPath);
    }
  }

  /** Into the collection that is open, which has to be empty. */
  async loadOverlay(path: string) {
    const load = await this.unpackOverlay(path);
    await load();
  }

  /**
   * Changes nothing of the studio yet, and answers what does. The folder stays, since the new sources
   * show its files. Worker only.
   */
  async unpackOverlay(path: string): Promise<() => Promise<void>> {
    // Else nobody would hear of a share that doesn't answer.
    await statUserFile(path);
    const assetsPath = this.createFolder(fitFileName(parse(path).name));
    try {
      const extractZip = await importExtractZip();
      await extractZip(path, { dir: assetsPath });
      await removePlaylists(assetsPath);
      const config = join(assetsPath, configName);
      const found = await stat(config).catch(() => null);
      if (!found?.isFile()) throw new Error($t('The file holds no overlay.'));
      if (found.size > mostConfigBytes) throw new Error($t('The overlay is too large.'));
      const root = parseOverlay(await readFile(config, 'utf8'));
      const missing = new Set<string>();
      return () =>
        root.load({ assetsPath, missing }).finally(() => {
          this.showFirstScene();
          this.tellMissing([...missing]);
        });
    } catch (error) {
      await removeFolder(assetsPath);
      throw error;
    }
  }

  /** Always a new one. Names such as ".." count as taken. */
  private createFolder(name: string): string {
    this.ensureOverlaysDirectory();
    const toPath = (folder: string) => join(this.overlaysDirectory, folder);
    const path = toPath(suggestName(name, folder => existsSync(toPath(folder))));
    mkdirSync(path);
    return path;
  }

  private tellMissing(names: string[]) {
    if (names.length === 0) return;
    const message = $t('The overlay lacks the files of:\n\n%{names}', { names: names.join('\n') });
    void this.messageBoxesService.show({ type: 'warning', message });
  }

  private showFirstScene() {
    const first = this.scenesService.views.scenes.at(0);
    if (!first) return;
    first.makeActive();
    this.selectionService.views.globalSelection.reset();
  }

  @mutation()
  private SET_DOWNLOAD(download: OverlaysState['download']) {
    this.state.download = download;
  }
}
