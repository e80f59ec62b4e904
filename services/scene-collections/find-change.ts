import { backedUpSettings } from 'services/media-backup/backed-up-settings';

/** In the order of their weight. */
export enum Change {
  /** At most where this computer keeps its downloads. */
  None,
  /** The media backup has noted which copy on the server a file has. */
  Links,
  Edit,
}

/** A source or a transition, as a file has it. */
interface FileUser {
  type: string;
  settings?: Record<string, unknown>;
  propertiesManagerSettings?: { mediaBackup?: { serverId?: unknown; originalPath?: unknown } };
}

function withoutLocalPaths(text: string, keepsLinks: boolean): string {
  const root = JSON.parse(text);
  const records: FileUser[] = [...root.sources.items, ...root.transitions.transitions];
  for (const { type, settings = {}, propertiesManagerSettings: managed = {} } of records) {
    const setting = backedUpSettings[type];
    if (setting && managed.mediaBackup?.serverId)
      settings[setting] = managed.mediaBackup.originalPath;
    if (!keepsLinks) delete managed.mediaBackup;
    const font = settings.custom_font;
    if (typeof font === 'string') settings.custom_font = font.split(/[\\/]/).at(-1);
  }
  return JSON.stringify(root);
}

/**
 * How two texts of a collection differ. A computer that has only opened a collection must not win
 * against one on which it was edited.
 */
export function findChange(before: string, after: string): Change {
  if (before === after) return Change.None;
  const differ = (keepsLinks: boolean) =>
    withoutLocalPaths(before, keepsLinks) !== withoutLocalPaths(after, keepsLinks);
  if (!before || differ(false)) return Change.Edit;
  return differ(true) ? Change.Links : Change.None;
}
