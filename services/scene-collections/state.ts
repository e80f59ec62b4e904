import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { Inject, mutation, StatefulService } from 'services/core';
import type { FileManagerService } from 'services/file-manager';
import { $t } from 'services/i18n';
import type { UserService } from 'services/user';
import { getOS, type OS } from 'services/utils/operating-system';
import { getStartRecord } from 'shell/client/ipc';
import { setAside } from 'util/set-aside';
import { suggestName } from 'util/suggest-name';
import {
  checkAndRecoverManifest,
  isUnedited,
  type SceneCollectionEntry,
  type SceneCollectionsManifest,
  type SceneNodeMaps,
  type ServerId,
} from './manifest';
import type { Download } from './sync/checks';

/** Its file is named like that of a collection, and has a backup like one. */
const manifestId = 'manifest';

/** Deleted ones too. */
const findEntry = ({ collections }: SceneCollectionsManifest, id: string | null) =>
  collections.find(entry => entry.id === id);

function change(
  state: SceneCollectionsManifest,
  id: string | null,
  patch: Partial<SceneCollectionEntry>,
) {
  Object.assign(findEntry(state, id) ?? {}, patch);
}

/** The list of the user's scene collections, and their files. It decides nothing by itself. */
export class SceneCollectionsStateService extends StatefulService<SceneCollectionsManifest> {
  static override initialState: SceneCollectionsManifest = { activeId: null, collections: [] };

  @Inject() private fileManagerService!: FileManagerService;
  @Inject() private userService!: UserService;

  /** Worker only. Until then the list is empty, whatever its file holds. */
  isManifestLoaded = false;

  get collections(): SceneCollectionEntry[] {
    return this.state.collections.filter(({ deleted }) => !deleted);
  }

  get activeCollection(): SceneCollectionEntry | undefined {
    const entry = findEntry(this.state, this.state.activeId);
    return entry?.deleted ? undefined : entry;
  }

  /** Also of one that was just deleted: the studio holds its scenes until the next is opened. */
  get sceneNodeMaps(): SceneNodeMaps | undefined {
    return findEntry(this.state, this.state.activeId)?.sceneNodeMaps;
  }

  get collectionsDirectory(): string {
    return join(getStartRecord().paths.userData, 'SceneCollections');
  }

  /** Other programs can give any id: none leads out of the folder. */
  getCollectionFilePath(id: string, backup = false): string {
    const name = String(id).replace(/[/\\]/g, encodeURIComponent);
    return join(this.collectionsDirectory, `${name}.json${backup ? '.bak' : ''}`);
  }

  async ensureDirectory() {
    if (!existsSync(this.collectionsDirectory)) mkdirSync(this.collectionsDirectory);
  }

  /**
   * No damage to the list hides a collection: its backup stands in, and then the folder itself. False when
   * that has cost the names.
   */
  async loadManifestFile(): Promise<boolean> {
    await this.ensureDirectory();
    const manifest = (await this.readManifest(false)) ?? (await this.readManifest(true));
    if (manifest) this.LOAD_STATE(manifest);
    const hasLostNames = !manifest && this.listCollectionFiles();
    this.isManifestLoaded = true;
    this.flushManifestFile();
    return !hasLostNames;
  }

  flushManifestFile() {
    if (!this.isManifestLoaded) return;
    const text = JSON.stringify(this.state, null, 2);
    for (const backup of [false, true]) this.writeDataToCollectionFile(manifestId, text, backup);
  }

  /** Settled when the list is on disk, or the log says why not: each auto-save tries again. */
  async saveManifestFile() {
    this.flushManifestFile();
    await this.confirmCollectionFile(manifestId).catch(() => undefined);
  }

  collectionFileExists(id: string, backup = false): Promise<boolean> {
    return this.fileManagerService.exists(this.getCollectionFilePath(id, backup));
  }

  /** Empty when the file is missing or holds no JSON. */
  readCollectionFile(id: string, backup = false): string {
    const path = this.getCollectionFilePath(id, backup);
    try {
      return this.fileManagerService.read(path, { validateJSON: true, retries: 2 });
    } catch {
      return '';
    }
  }

  writeDataToCollectionFile(id: string, data: string, backup = false) {
    this.fileManagerService.write(this.getCollectionFilePath(id, backup), data);
  }

  copyCollectionFile(sourceId: string, destinationId: string) {
    this.fileManagerService.copy(
      this.getCollectionFilePath(sourceId),
      this.getCollectionFilePath(destinationId),
    );
  }

  /** Asked right after a write or a copy: rejects when the file doesn't reach the disk. */
  confirmCollectionFile(id: string): Promise<void> {
    return this.fileManagerService.confirm(this.getCollectionFilePath(id));
  }

  /** Moves a file that doesn't load out of the way of the next write. */
  async setCollectionFileAside(id: string, backup: boolean) {
    const path = this.getCollectionFilePath(id, backup);
    await this.fileManagerService.confirm(path);
    setAside(path, 'It holds no collection that loads.', console.warn);
  }

  /** For a text of which not everything could be loaded: the next save leaves that out. Answers where it is. */
  keepCollectionText(id: string, text: string): string {
    const path = suggestName(`${this.getCollectionFilePath(id)}.complete`, existsSync);
    this.fileManagerService.write(path, text);
    console.warn(`Not all of the collection could be loaded. It is kept as it was in ${path}`);
    return path;
  }

  /** Later than the time before, whatever the clocks of two computers say. */
  getNextModified(id: string, time = Date.now()): string {
    const last = Date.parse(findEntry(this.state, id)?.modified ?? '') || 0;
    return new Date(Math.max(time, last + 1)).toISOString();
  }

  /** The server's copy is in another account than this one. */
  isOfAnotherUser({ owner }: SceneCollectionEntry): boolean {
    const { userId } = this.userService.state;
    return owner !== undefined && userId !== undefined && owner !== userId;
  }

  /** Before the user changes it: a copy that another user has stays as it is. */
  claim(id: string) {
    const entry = findEntry(this.state, id);
    if (entry && this.isOfAnotherUser(entry)) this.FORGET_SERVER_ID(id);
  }

  noteEdit(id: string) {
    this.claim(id);
    this.SET_MODIFIED(id, this.getNextModified(id));
  }

  /** The media backup has linked its files: just late enough to be sent, but no reason to win against an edit. */
  noteLinks(id: string) {
    const entry = findEntry(this.state, id);
    const wasUnedited = entry && isUnedited(entry);
    this.SET_MODIFIED(id, this.getNextModified(id, 0));
    if (wasUnedited) this.NOTE_AS_LINKED(id);
  }

  /** The server's copy is the collection as it was at `modified`. */
  noteInStep(id: string, serverId: ServerId, modified: string) {
    this.SET_SERVER_ID(id, serverId, modified);
    this.noteOwner(id);
    this.flushManifestFile();
  }

  /** The account of this user has the server's copy. */
  noteOwner(id: string) {
    const { userId } = this.userService.state;
    if (userId !== undefined && findEntry(this.state, id)?.owner !== userId) {
      this.SET_OWNER(id, userId);
    }
  }

  /** Settled when it may be sent: after a crash the next start knows the server's copy by this. */
  async noteSent(id: string, modified: string) {
    this.SET_LAST_SENT(id, modified);
    await this.saveManifestFile();
  }

  /** Both were edited: the server's copy stands for the collection, which goes on beside it as `name`. */
  async split(id: string, name: string, copyId: string, copy: Download) {
    this.FORGET_SERVER_ID(id);
    this.RENAME_COLLECTION(id, name, this.getNextModified(id));
    this.SET_SPLIT_FROM(id, copy.name);
    await this.insertDownload(copyId, copy);
  }

  /** Listed only once its file is on disk. */
  async insertDownload(id: string, download: Download) {
    const { name, data, last_updated_at: modified, operatingSystem } = download;
    this.writeDataToCollectionFile(id, data);
    await this.confirmCollectionFile(id);
    this.ADD_COLLECTION(id, name, modified, operatingSystem);
    this.noteInStep(id, download.id, modified);
  }

  initNodeMaps(sceneNodeMaps?: SceneNodeMaps) {
    this.INIT_NODE_MAPS(sceneNodeMaps);
  }

  createNodeMapEntry(sceneId: string, horizontalNodeId: string, verticalNodeId: string) {
    this.CREATE_NODE_MAP_ENTRY(sceneId, horizontalNodeId, verticalNodeId);
  }

  removeNodeMapEntry(horizontalNodeId: string, sceneId: string) {
    this.REMOVE_NODE_MAP_ENTRY(horizontalNodeId, sceneId);
  }

  removeNodeMap(sceneId: string) {
    this.REMOVE_NODE_MAP(sceneId);
  }

  private async readManifest(backup: boolean): Promise<SceneCollectionsManifest | undefined> {
    if (!(await this.collectionFileExists(manifestId, backup))) return undefined;
    const text = this.readCollectionFile(manifestId, backup);
    const manifest = text ? checkAndRecoverManifest(JSON.parse(text)) : undefined;
    if (!manifest) {
      const path = this.getCollectionFilePath(manifestId, backup);
      setAside(path, 'Error loading manifest file from disk', console.warn);
    }
    return manifest;
  }

  /** Their names were in the list alone. False when there are none. */
  private listCollectionFiles(): boolean {
    for (const file of readdirSync(this.collectionsDirectory)) {
      const id = /^(.+)\.json(\.bak)?$/.exec(file)?.[1];
      if (!id || id === manifestId || findEntry(this.state, id)) continue;
      const name = suggestName($t('Recovered Scenes'), candidate =>
        this.collections.some(entry => entry.name === candidate),
      );
      const { mtime } = statSync(join(this.collectionsDirectory, file));
      const root = JSON.parse(this.readCollectionFile(id) || '{}');
      this.ADD_COLLECTION(id, name, mtime.toISOString(), root?.operatingSystem ?? getOS());
    }
    return this.collections.length > 0;
  }

  @mutation()
  SET_ACTIVE_COLLECTION(id: string) {
    this.state.activeId = id;
  }

  @mutation()
  ADD_COLLECTION(id: string, name: string, modified: string, operatingSystem: OS, auto = false) {
    const entry = { id, name, modified, auto, operatingSystem, deleted: false, needsRename: false };
    this.state.collections.unshift(entry);
  }

  @mutation()
  SET_NEEDS_RENAME(id: string) {
    change(this.state, id, { needsRename: true });
  }

  @mutation()
  SET_OPERATING_SYSTEM(id: string, operatingSystem: OS) {
    change(this.state, id, { operatingSystem });
  }

  @mutation()
  SET_MODIFIED(id: string, modified: string) {
    change(this.state, id, { modified });
  }

  @mutation()
  SET_SERVER_ID(id: string, serverId: ServerId, lastInStep?: string) {
    change(this.state, id, { serverId, lastInStep });
  }

  @mutation()
  FORGET_SERVER_ID(id: string) {
    const forgotten = { serverId: undefined, owner: undefined, lastSent: undefined };
    change(this.state, id, { ...forgotten, lastInStep: undefined, asLinked: undefined });
  }

  @mutation()
  SET_OWNER(id: string, owner: number) {
    change(this.state, id, { owner });
  }

  @mutation()
  SET_LAST_SENT(id: string, lastSent: string) {
    change(this.state, id, { lastSent });
  }

  @mutation()
  SET_SPLIT_FROM(id: string, splitFrom?: string) {
    change(this.state, id, { splitFrom });
  }

  @mutation()
  NOTE_AS_LINKED(id: string) {
    change(this.state, id, { asLinked: findEntry(this.state, id)?.modified });
  }

  @mutation()
  NOTE_AS_MADE(id: string) {
    change(this.state, id, { asMade: findEntry(this.state, id)?.modified });
  }

  /** Until the next load, which takes them from the file. */
  @mutation()
  FORGET_NODE_MAPS(id: string) {
    delete findEntry(this.state, id)?.sceneNodeMaps;
  }

  @mutation()
  RENAME_COLLECTION(id: string, name: string, modified: string) {
    change(this.state, id, { name, modified, needsRename: false });
  }

  @mutation()
  DELETE_COLLECTION(id: string) {
    change(this.state, id, { deleted: true });
  }

  @mutation()
  HARD_DELETE_COLLECTION(id: string) {
    this.state.collections = this.state.collections.filter(entry => entry.id !== id);
  }

  @mutation()
  LOAD_STATE(manifest: Partial<SceneCollectionsManifest>) {
    Object.assign(this.state, structuredClone(manifest));
  }

  @mutation()
  INIT_NODE_MAPS(sceneNodeMaps?: SceneNodeMaps) {
    change(this.state, this.state.activeId, {
      sceneNodeMaps: structuredClone(sceneNodeMaps ?? {}),
    });
  }

  @mutation()
  CREATE_NODE_MAP_ENTRY(sceneId: string, horizontalNodeId: string, verticalNodeId: string) {
    const entry = findEntry(this.state, this.state.activeId);
    if (!entry) return;
    entry.sceneNodeMaps ??= {};
    entry.sceneNodeMaps[sceneId] ??= {};
    entry.sceneNodeMaps[sceneId][horizontalNodeId] = verticalNodeId;
  }

  @mutation()
  REMOVE_NODE_MAP_ENTRY(horizontalNodeId: string, sceneId: string) {
    delete findEntry(this.state, this.state.activeId)?.sceneNodeMaps?.[sceneId]?.[horizontalNodeId];
  }

  @mutation()
  REMOVE_NODE_MAP(sceneId: string) {
    delete findEntry(this.state, this.state.activeId)?.sceneNodeMaps?.[sceneId];
  }
}
