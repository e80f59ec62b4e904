import { hostname } from 'node:os';
import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import { LoggedOutError, rethrowIfLoggedOut } from 'services/platforms/account-requests';
import type { UserService } from 'services/user';
import { getDefined } from 'util/defined';
import { describeFailure } from 'util/requests';
import { suggestName } from 'util/suggest-name';
import { v4 as uuid } from 'uuid';
import { isLoadable, isUnedited, type SceneCollectionEntry, type ServerId } from '../manifest';
import type {
  ListedCollection,
  SceneCollectionsServerApiService,
  ServerCollection,
} from '../server-api';
import type { SceneCollectionsStateService } from '../state';
import {
  checkDownload,
  checkList,
  type Download,
  isCollection,
  isSameTime,
  isServerId,
} from './checks';

/**
 * Changes the list or a file between two switches, if `isDue` still holds with all edits saved. When
 * `id` is the open collection the studio follows, or leaves it for a later pass while an output runs.
 */
export type ChangeCollection = (
  id: string,
  isDue: () => boolean,
  change: () => unknown,
) => Promise<void>;

/**
 * Moves every difference between the list here and the server's once. The user works on meanwhile,
 * so nothing gives way on the strength of what was true before a request. Whatever was edited on two
 * computers goes on as two collections.
 */
export class SyncPass {
  @Inject('SceneCollectionsStateService') private stateService!: SceneCollectionsStateService;
  @Inject('SceneCollectionsServerApiService') private serverApi!: SceneCollectionsServerApiService;
  @Inject() private userService!: UserService;

  private hasFailed = false;

  constructor(
    private readonly changeCollection: ChangeCollection,
    private readonly isSameAccount: () => boolean,
  ) {}

  async run(list: ListedCollection[]) {
    const changedElsewhere: ListedCollection[] = [];
    for (const record of list) if (await this.compare(record)) changedElsewhere.push(record);
    await this.download(changedElsewhere, 'Update from Server', records =>
      this.updateCollectionsFromServer(records),
    );
    const unknown = list.filter(({ id }) => !this.findCopy(id));
    await this.download(unknown, 'Insert from Server', records =>
      this.insertCollectionsFromServer(records, list),
    );

    // The open one last, or a collection could be loaded in its place that is about to go too.
    const { activeId } = this.stateService.state;
    const ids = this.findUnlisted(list).map(({ id }) => id);
    ids.sort((one, other) => Number(one === activeId) - Number(other === activeId));
    for (const id of ids) await this.settleUnlisted(id, list.length === 0);

    this.stateService.flushManifestFile();
    if (this.hasFailed) throw new Error('Sync failed!');
  }

  async performSyncStep(name: string, step: () => Promise<unknown>): Promise<boolean> {
    this.requireAccount();
    try {
      await step();
      console.debug(`Sync step succeeded: ${name}`);
      return true;
    } catch (failure) {
      rethrowIfLoggedOut(failure);
      console.warn(`Sync step failed: ${name}`, describeFailure(failure));
      this.hasFailed = true;
      return false;
    }
  }

  async updateCollectionsFromServer(records: ServerCollection[]) {
    for (const record of records) {
      const id = this.findCopy(record.id)?.id;
      if (!id) console.warn('Scene Collection not found');
      else if (!record.data) console.warn(`Server returned empty data for collection ${id}`);
      else await this.replace(id, checkDownload(record));
    }
  }

  async insertCollectionsFromServer(records: ServerCollection[], list: ListedCollection[]) {
    for (const record of records) {
      const download = checkDownload(record);
      if (!download) continue;
      // An upload of ours whose answer never came.
      const sender = this.findUnlisted(list).find(
        ({ name, lastSent }) => name === record.name && lastSent === record.last_updated_at,
      );
      if (sender) {
        this.stateService.noteInStep(sender.id, record.id, record.last_updated_at);
        continue;
      }
      const id = uuid();
      await this.change(
        id,
        () => !this.findCopy(record.id),
        () => this.stateService.insertDownload(id, download),
      );
    }
  }

  /** True when it was changed elsewhere, and is to be fetched. */
  private async compare({ id: serverId, last_updated_at: serverTime }: ListedCollection) {
    const entry = this.findCopy(serverId);
    if (!entry) return false;
    const { id, name, modified, deleted } = entry;
    this.stateService.noteOwner(id);
    // Also an upload of ours whose answer never came.
    const ownTime = [modified, entry.lastSent].find(time => isSameTime(serverTime, time));
    if (ownTime && ownTime !== entry.lastInStep) {
      this.stateService.noteInStep(id, serverId, ownTime);
    }
    if (!this.isInStepWith(serverTime, id)) {
      // After a deletion it comes back, as a collection that is new here.
      if (deleted) await this.drop(id);
      return !deleted;
    }
    if (deleted) {
      await this.performSyncStep('Delete on server', async () => {
        await this.serverApi.deleteSceneCollection(serverId);
        await this.drop(id);
      });
    } else if (ownTime === modified) {
      console.debug(`Up to date file: ${id}`);
    } else {
      await this.upload('Update on server', entry, async text => {
        await this.serverApi.updateSceneCollection(serverId, name, text, modified);
        return serverId;
      });
    }
    return false;
  }

  /** Nobody else has changed the server's copy. */
  private isInStepWith(serverTime: string, id: string) {
    return isSameTime(serverTime, this.find(id)?.lastInStep);
  }

  private async settleUnlisted(id: string, isListEmpty: boolean) {
    const isObsolete = () => {
      const entry = this.find(id);
      if (!entry || entry.deleted) return true;
      if (isServerId(entry.serverId)) return isUnedited(entry);
      const { collections } = this.stateService;
      const hasOthers = collections.some(other => other.id !== id && isLoadable(other));
      return entry.auto && entry.modified === entry.asMade && hasOthers;
    };
    const before = this.find(id);
    if (!before || this.isOfOthers(before)) return;
    // A deletion that is still to be sent outlasts a list that may be empty by mistake.
    if (before.deleted && isServerId(before.serverId) && isListEmpty) return;
    if (isObsolete()) {
      await this.performSyncStep('Delete from server', () => this.drop(id, isObsolete));
    }
    const entry = this.find(id);
    if (!entry || isObsolete()) return;
    const { name, modified } = entry;
    await this.upload('Insert on server', entry, async text => {
      const answer = await this.serverApi.createSceneCollection(name, text, modified);
      if (!isServerId(answer?.id)) throw new Error('The answer has no id');
      return answer.id;
    });
  }

  /** The list of this user says nothing about it. Nor does it when nobody has noted whose it is. */
  private isOfOthers(entry: SceneCollectionEntry) {
    if (!isServerId(entry.serverId)) return false;
    if (entry.owner === undefined) return !entry.deleted && isUnedited(entry);
    return entry.owner !== this.userService.state.userId;
  }

  private async upload(
    stepName: string,
    { id, modified, serverId: before }: SceneCollectionEntry,
    send: (text: string) => Promise<ServerId>,
  ) {
    const text = this.stateService.readCollectionFile(id);
    if (!isCollection(text))
      return console.warn(`The file of ${id} can't be read, and is not sent`);
    await this.stateService.noteSent(id, modified);
    await this.performSyncStep(stepName, async () => {
      const serverId = await send(text);
      if (this.find(id)?.serverId === before) this.stateService.noteInStep(id, serverId, modified);
    });
  }

  private async download(
    wanted: ListedCollection[],
    stepName: string,
    store: (records: ServerCollection[]) => Promise<void>,
  ) {
    if (wanted.length === 0) return;
    this.requireAccount();
    const ids = wanted.map(({ id }) => id);
    const answer = await this.serverApi.fetchSceneCollectionsById(ids);
    const records = checkList(answer?.scene_collections).filter(({ id }) => ids.includes(id));
    await this.performSyncStep(stepName, () => store(records));
  }

  private async replace(id: string, download: Download | undefined) {
    if (!download) return;
    const isOther = () =>
      this.findCopy(download.id)?.id === id && !this.isInStepWith(download.last_updated_at, id);
    const isEdited = () => !isUnedited(getDefined(this.find(id)));
    const isDue = () => isOther() && !isEdited();
    await this.change(id, isDue, async () => {
      this.stateService.writeDataToCollectionFile(id, download.data);
      await this.stateService.confirmCollectionFile(id);
      // A new name doesn't wait for its turn.
      if (!isDue()) return;
      this.stateService.RENAME_COLLECTION(id, download.name, download.last_updated_at);
      this.stateService.FORGET_NODE_MAPS(id);
      this.stateService.noteInStep(id, download.id, download.last_updated_at);
    });
    const copyId = uuid();
    await this.change(
      copyId,
      () => isOther() && isEdited(),
      () => this.stateService.split(id, this.suggestSplitName(id), copyId, download),
    );
  }

  private suggestSplitName(id: string) {
    const { name } = getDefined(this.find(id));
    const ownName = $t('%{name} (edited on %{computer})', { name, computer: hostname() });
    return suggestName(ownName, taken => this.entries.some(entry => entry.name === taken));
  }

  private drop(id: string, isDue = () => true) {
    return this.change(id, isDue, () => {
      this.stateService.HARD_DELETE_COLLECTION(id);
      this.stateService.flushManifestFile();
    });
  }

  private change: ChangeCollection = (id, isDue, change) =>
    this.changeCollection(id, () => this.isSameAccount() && isDue(), change);

  /** The list says nothing about the collections of whoever has logged in since. */
  private requireAccount() {
    if (!this.isSameAccount()) throw new LoggedOutError();
  }

  /** Deleted ones too. */
  private get entries() {
    return this.stateService.state.collections;
  }

  private find(id: string) {
    return this.entries.find(entry => entry.id === id);
  }

  private findCopy(serverId: ServerId) {
    return this.entries.find(entry => entry.serverId === serverId);
  }

  private findUnlisted(list: ListedCollection[]) {
    return this.entries.filter(({ serverId }) => !list.some(({ id }) => id === serverId));
  }
}
