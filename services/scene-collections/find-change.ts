import { backedUpSettings } from 'services/media-backup/backed-up-settings';
import { isDeepEqual } from 'util/deep-equal';

/** In the order of their weight. */
export enum Change {
  /** At most what the studio changes by itself, such as where this computer keeps its downloads. */
  None,
  /** The media backup has noted which copy on the server a file has. */
  Links,
  Edit,
}

/** A source or a transition, as a file has it. */
interface FileUser {
  type: string;
  /** Each computer has screens of its own. */
  lastSize?: unknown;
  settings?: Record<string, unknown>;
  propertiesManager?: string;
  propertiesManagerSettings?: { mediaBackup?: { serverId?: unknown; originalPath?: unknown } };
}

/** By the manager of a source: the setting that follows the account, and no edit. */
const followingSettings: Record<string, string | undefined> = {
  tallylines: 'text',
  widget: 'url',
};

function withoutOwnChanges(text: string, keepsLinks: boolean): unknown {
  const root = JSON.parse(text);
  for (const scene of root.scenes.items) delete scene.active;
  const records: FileUser[] = [...root.sources.items, ...root.transitions.transitions];
  for (const record of records) {
    const { type, settings = {}, propertiesManagerSettings: managed = {} } = record;
    const following = followingSettings[record.propertiesManager ?? ''];
    if (following) delete settings[following];
    const setting = backedUpSettings[type];
    if (setting && managed.mediaBackup?.serverId)
      settings[setting] = managed.mediaBackup.originalPath;
    delete record.lastSize;
    if (!keepsLinks) delete managed.mediaBackup;
    const font = settings.custom_font;
    if (typeof font === 'string') settings.custom_font = font.split(/[\\/]/).at(-1);
  }
  return root;
}

/**
 * How two texts of a collection differ. A computer that has only opened a collection must not win
 * against one on which it was edited.
 */
export function findChange(before: string, after: string): Change {
  if (before === after) return Change.None;
  const differ = (keepsLinks: boolean) =>
    !isDeepEqual(withoutOwnChanges(before, keepsLinks), withoutOwnChanges(after, keepsLinks));
  if (!before || differ(false)) return Change.Edit;
  return differ(true) ? Change.Links : Change.None;
}
