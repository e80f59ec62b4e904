import { backedUpSettings } from 'services/media-backup/backed-up-settings';

/** A source or a transition, as a file has it. */
interface FileUser {
  type: string;
  settings?: Record<string, unknown>;
  propertiesManagerSettings?: { mediaBackup?: { serverId?: unknown } };
}

function withoutLocalPaths(text: string): string {
  const root = JSON.parse(text);
  const records: FileUser[] = [...root.sources.items, ...root.transitions.transitions];
  for (const { type, settings = {}, propertiesManagerSettings } of records) {
    const setting = backedUpSettings[type];
    if (setting && propertiesManagerSettings?.mediaBackup?.serverId) delete settings[setting];
    const font = settings.custom_font;
    if (typeof font === 'string') settings.custom_font = font.split(/[\\/]/).at(-1);
  }
  return JSON.stringify(root);
}

/**
 * Whether two texts of a collection differ in more than where this computer keeps its downloads.
 * Else a computer that has only opened a collection would win against one on which it was edited.
 */
export function isEdited(before: string, after: string): boolean {
  if (before === after) return false;
  return !before || withoutLocalPaths(before) !== withoutLocalPaths(after);
}
