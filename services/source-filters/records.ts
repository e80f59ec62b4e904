import type { Settings } from 'obs-api';

/** The filters of a source stand in this order. */
export enum EFilterDisplayType {
  /** Added by the user. */
  Normal = 'normal',
  /** The visual preset; a source has at most one. */
  Preset = 'preset',
  /** Of another service: never shown, never saved. */
  Hidden = 'hidden',
}

export interface FilterState {
  /** Unique among the filters of its source. */
  name: string;
  type: string;
  /** It is switched on. */
  visible: boolean;
  settings: Settings;
  displayType: EFilterDisplayType;
}

export interface FilterTypeInfo {
  type: string;
  description: string;
  audio: boolean;
  video: boolean;
  /** Only for sources whose pictures come in a time of their own. */
  async: boolean;
}

export interface SourceFiltersState {
  /** By the id of the source, in the order in which they work. */
  filters: Record<string, FilterState[]>;
  types: FilterTypeInfo[];
}
