import type { PlatformGoLiveSettings } from 'services/settings/streaming/records';

export type LayoutMode = 'singlePlatform' | 'multiplatformSimple' | 'multiplatformAdvanced';

export interface EntryProps<Entry> {
  value: Entry;
  /** Gets the whole entry. */
  onChange(entry: Entry): void;
}

/** What the form of every platform takes. */
export interface PlatformFormProps<Entry = PlatformGoLiveSettings> extends EntryProps<Entry> {
  layoutMode?: LayoutMode;
  enabledPlatformsCount?: number;
  /** The stream runs, or the event exists. */
  isUpdateMode?: boolean;
  isScheduleMode?: boolean;
}
