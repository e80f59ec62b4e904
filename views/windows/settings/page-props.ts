import type { HotkeySet } from 'services/hotkeys/records';

/** What every page of the settings is given. */
export interface SettingsPageProps {
  /**
   * The page is drawn out of sight, once, for the search to read its text. No effect runs then,
   * and the page shows all its tabs and groups.
   */
  scanning: boolean;
  /** What the user searches for; empty while scanning. The window marks the matches by itself. */
  globalSearchStr: string;
  /** Only while scanning, when the Hotkeys page cannot ask for it. */
  hotkeySet?: HotkeySet;
}
