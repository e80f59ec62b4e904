import { Inject } from 'services/core';
import type { UserService } from 'services/user';
import { getStartRecord } from 'shell/client/ipc';
import { warnOfFailure } from 'util/requests';
import { within } from 'util/time';
import { v4 as uuid } from 'uuid';
import { isLoadable, type SceneCollectionEntry, type ServerId } from '../manifest';
import type { SceneCollectionsServerApiService } from '../server-api';
import type { SceneCollectionsStateService } from '../state';
import { checkDownload, checkList, isServerId } from './checks';
import { type ChangeCollection, SyncPass } from './pass';

/** No user waits longer for the server. What has begun goes on beside the studio. */
export const syncPatience = 3000;

/** What a pass needs of the service that has the open collection. */
interface Studio {
  /** Once no switch is under way. */
  save(): Promise<unknown>;
  changeCollection: ChangeCollection;
  noteServerIsEmpty(isEmpty: boolean): void;
}

/**
 * Keeps the user's collections and the server's copies in step, one pass at a time. One follows each
 * login and each change of the list, and one comes before a logout and the end of the studio.
 */
export class CloudSync {
  @Inject('SceneCollectionsStateService') private stateService!: SceneCollectionsStateService;
  @Inject('SceneCollectionsServerApiService') private serverApi!: SceneCollectionsServerApiService;
  @Inject() private userService!: UserService;

  /** Settled when the pass and its retries have ended. */
  running: Promise<void> | null = null;

  constructor(private readonly studio: Studio) {}

  canSync(): boolean {
    const commandLines = [...getStartRecord().argv, ...process.argv];
    return this.userService.isLoggedIn && !commandLines.includes('--nosync');
  }

  async safeSync(retries: number) {
    if (!this.canSync()) return;
    if (this.running) {
      return console.log(
        'Unable to start the scenes-collection sync process while prev process is not finished',
      );
    }
    this.running = this.syncWithRetries(retries).finally(() => {
      this.running = null;
    });
    await this.running;
  }

  async sync() {
    await this.studio.save();
    if (!this.canSync() || !this.stateService.isManifestLoaded) return;
    const isSameAccount = this.userService.watchAccount();
    const list = (await this.serverApi.fetchSceneCollections())?.data;
    this.studio.noteServerIsEmpty(!list?.length);
    await new SyncPass(this.studio.changeCollection, isSameAccount).run(checkList(list));
  }

  /** Nothing waits for it. */
  announceActive(entry: SceneCollectionEntry) {
    const serverId = this.findCopy(entry);
    if (serverId === undefined) return;
    this.serverApi
      .makeSceneCollectionActive(serverId)
      .catch(() => console.warn('Failed setting active collection'));
  }

  /** Lists the server's copy in place of a collection, and answers its id; nothing when there is none. */
  async recover(entry: SceneCollectionEntry): Promise<string | undefined> {
    const serverId = this.findCopy(entry);
    if (serverId === undefined) return undefined;
    const answer = await within(syncPatience, this.serverApi.fetchSceneCollection(serverId));
    const download = checkDownload({ ...answer.scene_collection, id: serverId });
    if (!download || !isLoadable(download)) return undefined;
    const newId = uuid();
    await this.stateService.insertDownload(newId, download);
    this.stateService.HARD_DELETE_COLLECTION(entry.id);
    return newId;
  }

  private findCopy(entry: SceneCollectionEntry): ServerId | undefined {
    const { serverId } = entry;
    if (!isServerId(serverId) || this.stateService.isOfAnotherUser(entry)) return undefined;
    return this.canSync() ? serverId : undefined;
  }

  private async syncWithRetries(retries: number) {
    const isSameAccount = this.userService.watchAccount();
    for (let left = retries; left >= 0 && isSameAccount(); left--) {
      try {
        return await this.sync();
      } catch (failure) {
        warnOfFailure(`Scene collection sync failed (Attempt ${3 - left}/3)`, failure);
      }
    }
  }
}
