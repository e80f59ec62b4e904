import type { NodeObs } from 'obs-api';

/** Pages of the studio's own, in their order below those of the engine. */
export const ownCategories = [
  'Scene Collections',
  'Notifications',
  'Appearance',
  'Remote Control',
  'Virtual Webcam',
  'Game Overlay',
  'Developer',
  'Experimental',
  'Installed Apps',
  'Get Support',
] as const;

export type SettingsCategory =
  | ReturnType<typeof NodeObs.OBS_settings_getListCategories>[number]
  | 'Multistreaming'
  | (typeof ownCategories)[number];
