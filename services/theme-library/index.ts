import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Subject } from 'rxjs';
import { Inject, Service } from 'services/core';
import type { MediaBackupService } from 'services/media-backup';
import type { OverlaysPersistenceService } from 'services/scene-collections';
import type { ScenesService } from 'services/scenes';
import type { WidgetsService } from 'services/widgets';
import { type DownloadProgress, downloadFile } from 'util/download';
import { Mutex } from 'util/mutex';
import { warnOfFailure } from 'util/requests';
import { safeFileName } from 'util/safe-file-name';
import { isOnHost } from './trusted-hosts';

/** Fetches and loads the widget files and collectibles that are picked in the library. */
export class ThemeLibraryService extends Service {
  @Inject() private mediaBackupService!: MediaBackupService;
  @Inject() private overlaysPersistenceService!: OverlaysPersistenceService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private widgetsService!: WidgetsService;

  widgetProgress = new Subject<DownloadProgress>();

  /** Two of one address would write into the same file. */
  private readonly assetDownloads = new Mutex();

  /** Into the active scene. False for an address that isn't the library's. */
  async installWidget(url: string): Promise<boolean> {
    if (!isOnHost(url, 'cdn')) return false;
    const path = await this.overlaysPersistenceService.downloadOverlay(url, progress =>
      this.widgetProgress.next(progress),
    );
    try {
      await this.widgetsService.loadWidgetFile(path, this.scenesService.views.activeSceneId);
    } finally {
      await rm(path, { force: true });
    }
    return true;
  }

  /** Answers the id of the new item. */
  async addCollectible(name: string, sceneId: string, assetURL: string, type: unknown) {
    if (type !== 'image' && type !== 'video') {
      throw new Error("Unsupported type. Use 'image' or 'video'");
    }
    if (!isOnHost(assetURL, 'cdn') && !isOnHost(assetURL, 'marketplaceStaging')) {
      throw new Error('Invalid asset URL');
    }
    this.mediaBackupService.ensureMediaDirectory();
    const file = join(this.mediaBackupService.mediaDirectory, safeFileName(assetURL));
    try {
      await this.assetDownloads.do(() => downloadFile(assetURL, file));
    } catch (failure) {
      warnOfFailure('A collectible could not be downloaded', failure);
      throw new Error('Error downloading file to local system');
    }
    const [sourceType, settings] =
      type === 'video'
        ? ['ffmpeg_source', { looping: true, local_file: file }]
        : ['image_source', { file }];
    return this.scenesService.createAndAddSource(sceneId, name, sourceType, {
      ...settings,
      display: 'horizontal',
    });
  }
}
