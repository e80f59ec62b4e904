import type { PlatformName } from 'services/platforms/platform-names';
import { SourceDisplayData, type SourceDisplayEntry } from 'services/sources';
import { WidgetDisplayData, type WidgetDisplayInfo, WidgetType } from 'services/widgets';
import { findSimilar } from 'views/shared/find-similar';

/** Something that can be added to a scene, as its tile and the side panel present it. */
export interface Candidate extends Omit<SourceDisplayEntry, 'group' | 'icon'> {
  /** A type of the engine, the name of a `WidgetType`, "tallyline", "replay", "icon_library" or "app_source". */
  key: string;
  group?: SourceDisplayEntry['group'] | WidgetDisplayInfo['group'];
  icon?: string;
  demoVideo?: boolean;
  /** Both for "app_source" only. */
  appId?: string;
  appSourceId?: string;
}

/** Undefined for the key of anything but a widget. */
export const getWidgetType = (key: string): WidgetType | undefined =>
  WidgetType[key as keyof typeof WidgetType];

export interface Circumstances {
  /** Those that the engine has, and "scene". */
  types: string[];
  isMac: boolean;
  hasGuests: boolean;
  sceneCount: number;
  designerMode: boolean;
}

export function offerSources({ types, isMac, hasGuests, sceneCount, designerMode }: Circumstances) {
  const conditions: Record<string, boolean | undefined> = {
    text_ft2_source: isMac,
    mediasoupconnector: hasGuests,
    scene: sceneCount > 1,
    icon_library: designerMode,
  };
  const entries = SourceDisplayData();
  return [...types, 'replay', 'icon_library']
    .filter(key => conditions[key] ?? true)
    .map((key): Candidate => ({ ...entries[key], key }));
}

/** For a user who is logged in. */
export function offerWidgets(primary: PlatformName | undefined, linked: string[]): Candidate[] {
  const isUsable = ({ platforms }: WidgetDisplayInfo) =>
    !platforms || [...platforms].some(platform => linked.includes(platform));
  const widgets = Object.entries(WidgetDisplayData(primary))
    .filter(([, info]) => isUsable(info))
    .map(([type, info]) => ({ ...info, key: WidgetType[Number(type)] }));
  return [...widgets, { ...SourceDisplayData().tallyline, key: 'tallyline', group: 'essential' }];
}

const searchedKeys = [
  { name: 'key', weight: 1 },
  { name: 'name', weight: 0.8 },
  { name: 'otherNames', weight: 0.8 },
  { name: 'shortDesc', weight: 0.5 },
  { name: 'description', weight: 0.2 },
];

/** The best match first. */
export const search = (candidates: Candidate[], text: string): Candidate[] =>
  text ? findSimilar(candidates, text, searchedKeys) : candidates;
