import type { Settings } from 'obs-api';
import { windowId } from 'util/desktop/windows';
import type { FilterEntry, SourceEntry } from './collection-file';

export const renameKeys = (settings: Settings, names: Record<string, string>): Settings =>
  Object.fromEntries(
    Object.entries(settings).map(([name, value]) => [
      Object.hasOwn(names, name) ? names[name] : name,
      value,
    ]),
  );

interface Translation {
  theirs: RegExp;
  ours?: string;
  translate(settings: Settings, entry: SourceEntry): Settings;
}

const renamed = (names: Record<string, string>) => (settings: Settings) =>
  renameKeys(settings, names);

/** Whichever window has that title and class by then. */
const chooseWindow = (title?: string, windowClass = '') =>
  title ? { capture_source_list: windowId({ number: 0, process: 0, windowClass, title }) } : {};

/** Types that aren't listed are the same here, with the same settings. */
const translations: Translation[] = [
  {
    theirs: /^(pulse|alsa|coreaudio)_input_capture$/,
    ours: 'wasapi_input_capture',
    translate: ({ device_id }) => ({ device_id }),
  },
  {
    theirs: /^pulse_output_capture$/,
    ours: 'wasapi_output_capture',
    translate: ({ device_id = 'default' }) => ({
      device_id: String(device_id).replace(/\.monitor$/, ''),
    }),
  },
  {
    theirs: /^(v4l2_input|av_capture_input|macos-avcapture)$/,
    ours: 'dshow_input',
    translate: ({ device_id }) => ({ video_device_id: device_id }),
  },
  {
    theirs: /^(xshm_input|xshm_input_v2|monitor_capture|display_capture)$/,
    ours: 'screen_capture',
    translate: ({ screen, monitor, display, show_cursor, capture_cursor }) => ({
      capture_source_list: `monitor:${screen ?? monitor ?? display ?? 0}`,
      capture_cursor: show_cursor ?? capture_cursor,
    }),
  },
  {
    theirs: /^xcomposite_input$/,
    ours: 'screen_capture',
    translate: ({ capture_window: window, show_cursor: capture_cursor }) => {
      const [, title, windowClass] = String(window ?? '').split('\r\n');
      return { ...chooseWindow(title, windowClass), capture_cursor };
    },
  },
  {
    theirs: /^window_capture$/,
    ours: 'screen_capture',
    translate: ({ window, cursor: capture_cursor }) => {
      const [title, windowClass] = String(window ?? '').split(':');
      const plain = title.replaceAll('#3A', ':').replaceAll('#22', '#');
      return { ...chooseWindow(plain, windowClass), capture_cursor };
    },
  },
  {
    theirs: /^pipewire-.*-capture-source$/,
    ours: 'screen_capture',
    translate: () => ({}),
  },
  {
    theirs: /^text_ft2_source$/,
    ours: 'text_gdiplus',
    translate: (settings, { versioned_id: version }) => ({
      // The file leaves out what the user never changed, and the item's scale goes by this size.
      font: { face: 'Sans Serif', flags: 0, size: version?.endsWith('_v2') ? 256 : 32 },
      text: '',
      ...renameKeys(settings, { from_file: 'read_from_file', text_file: 'file', color1: 'color' }),
    }),
  },
  { theirs: /^image_source$/, translate: renamed({ unload: 'unloadWhenHidden' }) },
  {
    theirs: /^ffmpeg_source$/,
    translate: renamed({
      restart_on_activate: 'restartWhenShown',
      clear_on_media_end: 'clearWhenEnded',
      speed_percent: 'speedPercent',
    }),
  },
  {
    theirs: /^slideshow$/,
    translate: renamed({
      slide_time: 'slideTime',
      transition_speed: 'fadeTime',
      randomize: 'shuffleFiles',
    }),
  },
  { theirs: /^browser_source$/, translate: settings => ({ ...settings, shutdown: true }) },
];

export function translateSource(entry: SourceEntry): { type: string; settings: Settings } {
  const { id, settings = {} } = entry;
  const found = translations.find(({ theirs }) => theirs.test(id));
  return { type: found?.ours ?? id, settings: found?.translate(settings, entry) ?? settings };
}

const maskTypes: Record<string, string> = {
  'mask_alpha_filter.effect': 'alpha_mask',
  'mask_color_filter.effect': 'color_mask',
  'blend_mul_filter.effect': 'multiply',
  'blend_add_filter.effect': 'add',
  'blend_sub_filter.effect': 'subtract',
};

export function translateFilterSettings({ id, versioned_id: version, settings = {} }: FilterEntry) {
  const ours = renameKeys(settings, id === 'crop_filter' ? { cx: 'width', cy: 'height' } : {});
  if (typeof ours.opacity === 'number' && !version?.endsWith('_v2')) ours.opacity /= 100;
  if (id === 'mask_filter') ours.type = maskTypes[String(ours.type)] ?? 'color_mask';
  return ours;
}
