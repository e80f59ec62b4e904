import { Service } from 'services/core';
import { v4 as uuid } from 'uuid';

export enum EGlobalSyncStatus {
  Syncing,
  Synced,
}

export interface MediaFile {
  /** The id that the file has on this computer. */
  id: string;
  serverId: number;
  filePath: string;
}

/** Copies of the user's media files in their account. Nothing is uploaded or fetched yet. */
export class MediaBackupService extends Service {
  /** No file is ever on its way. */
  get views(): { globalSyncStatus: EGlobalSyncStatus } {
    return { globalSyncStatus: EGlobalSyncStatus.Synced };
  }

  getLocalFileId(): string {
    return uuid();
  }

  /** Null when the file was not uploaded. */
  async createNewFile(_localId: string, _filePath: string): Promise<MediaFile | null> {
    return null;
  }

  /** The uploaded file itself or a downloaded copy; null when neither can be had. */
  async syncFile(
    _localId: string,
    _serverId: number,
    _originalPath: string,
  ): Promise<MediaFile | null> {
    return null;
  }
}
