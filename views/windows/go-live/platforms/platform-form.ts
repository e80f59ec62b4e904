import type { PlatformGoLiveSettings } from 'services/settings/streaming/records';
import type { FilledFields, FillOutcome } from './edited-entry';

export type LayoutMode = 'singlePlatform' | 'multiplatformSimple' | 'multiplatformAdvanced';

export interface EntryProps<Entry> {
  value: Entry;
  /** Gets the whole entry. */
  onChange(entry: Entry): void;
}

/** Outlasts the forms, which are drawn anew after each switch of a platform. */
export interface FormMemory {
  /** The planned broadcasts whose settings the entries have taken over. */
  events: Partial<Record<'youtube' | 'facebook', FilledFields & { id: string }>>;
  /** Until it has ended, nobody may go live: the form still shows another stream's title and privacy. */
  watchFill?(fill: Promise<FillOutcome>): void;
}

/** What the form of every platform takes. */
export interface PlatformFormProps<Entry = PlatformGoLiveSettings> extends EntryProps<Entry> {
  layoutMode?: LayoutMode;
  enabledPlatformsCount?: number;
  /** The stream runs, or the event exists. */
  isUpdateMode?: boolean;
  isScheduleMode?: boolean;
  memory?: FormMemory;
}
