import { type Device, inputAudioDevices, outputAudioDevices, videoDevices } from '../devices';
import { journal } from '../journal';
import { monitoring } from '../monitoring';
import { legacyVideo } from '../video-context';
import { hardwareEncoders } from './encoders';
import { Form, flagRow, type SavedSection, type SettingsSection } from './form';
import { advanced, audio, general, virtualWebcam } from './general';
import { outputCategory } from './output';
import { profile } from './profile';
import { streamTargets } from './stream-target';
import { videoForm } from './video';

export interface SettingsCategory {
  data: SettingsSection[];
  /** 0 shows the sections one after another, 1 as tabs. */
  type: 0 | 1;
}

interface Category {
  readonly type?: 0 | 1;
  describe(): SettingsSection[];
  save(sections: SavedSection[]): void;
}

/** In the order of the settings window. */
const listed = {
  General: general,
  Stream: streamTargets.horizontal,
  StreamSecond: streamTargets.vertical,
  Output: outputCategory,
  Audio: audio,
  Video: videoForm,
  // The page is the studio's own.
  Hotkeys: { describe: () => [], save() {} },
  Advanced: advanced,
} satisfies Record<string, Category>;

const categories = new Map<string, Category>([
  ...Object.entries(listed),
  ['Virtual Webcam', virtualWebcam],
]);

/** Reads all settings files, also those that an importer has just replaced. */
export function loadSettings() {
  hardwareEncoders.load();
  profile.load();
  streamTargets.horizontal.load();
  streamTargets.vertical.load();
  legacyVideo.load();
  journal.touch(monitoring);
}

/** Kept with the other settings, but on no page. */
const marks = new Form(profile, [
  { name: 'Untitled', rows: [flagRow('EnhancedBroadcasting', 'Enhanced Broadcasting', false)] },
]);

export const settingsCalls = {
  OBS_settings_getListCategories() {
    return Object.keys(listed) as (keyof typeof listed)[];
  },

  /** A category that isn't the engine's has no sections. */
  OBS_settings_getSettings(name: string): SettingsCategory {
    const category = categories.get(name);
    return { data: category?.describe() ?? [], type: category?.type ?? 0 };
  },

  OBS_settings_saveSettings(name: string, sections: SavedSection[]) {
    categories.get(name)?.save(sections ?? []);
    if (name === 'Advanced') journal.touch(monitoring);
  },

  OBS_settings_isEnhancedBroadcasting(): boolean {
    return marks.flag('EnhancedBroadcasting');
  },
  OBS_settings_setEnhancedBroadcasting(enabled: boolean) {
    const row = { name: 'EnhancedBroadcasting', currentValue: !!enabled };
    marks.save([{ parameters: [row] }]);
  },

  OBS_settings_getInputAudioDevices(): Device[] {
    return inputAudioDevices();
  },
  OBS_settings_getOutputAudioDevices(): Device[] {
    return outputAudioDevices();
  },
  OBS_settings_getVideoDevices(): Device[] {
    return videoDevices();
  },
};
