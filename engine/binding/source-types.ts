import { connectorSize } from '../protocol';
import type { ObjectType } from './configured-object';
import {
  cameraResolutions,
  deviceEntries,
  inputAudioDevices,
  outputAudioDevices,
  videoDevices,
} from './devices';
import type { Input } from './input';
import {
  button,
  colour,
  editableList,
  file,
  flag,
  font,
  hidden,
  integer,
  list,
  longText,
  slider,
  text,
} from './properties';
import { horizontalContext } from './video-context';

export const OutputFlag = {
  video: 1,
  audio: 2,
  asynchronous: 4,
  doNotDuplicate: 128,
  reloadProperties: 1 << 30,
} as const;

export interface SourceType extends ObjectType {
  flags: number;
  /** True for a source without properties that has a window of its own. */
  configurable?: boolean;
  /** Hotkeys that the engine carries out. */
  hotkeys?: readonly string[];
  /** For sources whose forms list devices. */
  listsDevices?: boolean;
  /** For sources of a camera or a screen: the setting that names it. */
  device?: string;
  /** For sources that have sound only while this setting names a device. */
  soundDevice?: string;
  /** For sources whose settings alone say how large they are. */
  size?: readonly [width: string, height: string];
  fixedSize?: { width: number; height: number };
  /** For sources that take `callPluginFunction`. */
  hasFunctions?: boolean;
}

const { video, audio, asynchronous } = OutputFlag;
const pixels: [number, number] = [1, 16384];
/** The browser draws no larger pages. */
const pagePixels: [number, number] = [1, 8192];

const pictureFiles = 'Image Files (*.png *.jpg *.jpeg *.gif *.tga *.bmp);;All Files (*.*)';
const mediaFiles =
  'Media Files (*.mp4 *.ts *.mov *.flv *.mkv *.avi *.mp3 *.ogg *.aac *.wav *.gif *.webm);;All Files (*.*)';
const pageFiles = 'Web Pages (*.html *.htm);;All Files (*.*)';
const textFiles = 'Text Files (*.txt);;All Files (*.*)';

const offered: SourceType[] = [
  {
    id: 'image_source',
    flags: video,
    properties: [
      file('file', 'Image File', pictureFiles),
      flag('unloadWhenHidden', 'Unload image when not showing', false),
    ],
  },
  {
    id: 'color_source',
    flags: video,
    size: ['width', 'height'],
    // As large as the canvas was when the source was made, and no longer tied to it.
    moreDefaults() {
      const { baseWidth, baseHeight } = horizontalContext().video;
      return { width: baseWidth, height: baseHeight };
    },
    properties: [
      colour('color', 'Color'),
      integer('width', 'Width', 1920, pixels),
      integer('height', 'Height', 1080, pixels),
    ],
  },
  {
    id: 'browser_source',
    flags: video | audio,
    size: ['width', 'height'],
    properties: [
      flag('is_local_file', 'Local file', false),
      file('local_file', 'Local File', pageFiles, { visible: it => !!it.is_local_file }),
      text('url', 'URL', '', { visible: it => !it.is_local_file }),
      integer('width', 'Width', 800, pagePixels),
      integer('height', 'Height', 600, pagePixels),
      flag('reroute_audio', 'Control audio via Quillmarch Rirevur', true),
      flag('fps_custom', 'Use custom frame rate', false),
      integer('fps', 'FPS', 30, [1, 60], { visible: it => !!it.fps_custom }),
      longText('css', 'Custom CSS'),
      flag('shutdown', 'Shutdown source when not visible', false),
      flag('restart_when_active', 'Refresh browser when scene becomes active', false),
      button('refreshnocache', 'Refresh cache of current page', source =>
        (source as Input).act({ action: 'refresh' }),
      ),
    ],
  },
  {
    id: 'ffmpeg_source',
    flags: video | audio | asynchronous,
    hotkeys: ['RESTART'],
    properties: [
      flag('is_local_file', 'Local File', true),
      file('local_file', 'Local File', mediaFiles, { visible: it => !!it.is_local_file }),
      text('input', 'Input', '', { visible: it => !it.is_local_file }),
      flag('looping', 'Loop', false, { visible: it => !!it.is_local_file }),
      flag('restartWhenShown', 'Restart playback when source becomes active', true),
      flag('hw_decode', 'Use hardware decoding when available', false, hidden),
      flag('clearWhenEnded', 'Show nothing when playback ends', true),
      slider('speedPercent', 'Speed', 100, [1, 200, 1]),
      flag('is_media_flag', 'IsMediaFlag', false, hidden),
    ],
  },
  {
    id: 'slideshow',
    flags: video,
    hotkeys: ['PLAYPAUSE', 'RESTART', 'STOP', 'NEXTSLIDE', 'PREVIOUSSLIDE'],
    properties: [
      editableList('files', 'Image Files', pictureFiles),
      integer('slideTime', 'Time Between Slides (milliseconds)', 5000, [50, 3_600_000]),
      integer('fadeTime', 'Transition Speed (milliseconds)', 500, [0, 3_600_000]),
      flag('shuffleFiles', 'Randomize Playback', false),
    ],
  },
  {
    id: 'text_gdiplus',
    flags: video,
    properties: [
      font('font', 'Font', { face: 'Arial', flags: 0, size: 72 }),
      flag('read_from_file', 'Read from file', false),
      longText('text', 'Text', { visible: it => !it.read_from_file }),
      file('file', 'Text File (UTF-8)', textFiles, { visible: it => !!it.read_from_file }),
      colour('color', 'Color'),
      flag('extents', 'Use Custom Text Extents', false),
      integer('extents_cx', 'Width', 100, pixels, { visible: it => !!it.extents }),
      integer('extents_cy', 'Height', 100, pixels, { visible: it => !!it.extents }),
    ],
  },
  {
    id: 'wasapi_input_capture',
    flags: audio,
    listsDevices: true,
    properties: [
      list('device_id', 'Device', 'default', it =>
        deviceEntries(inputAudioDevices(), it.device_id),
      ),
      flag('use_device_timing', 'Use Device Timestamps', false),
    ],
  },
  {
    id: 'wasapi_output_capture',
    flags: audio,
    listsDevices: true,
    properties: [
      list('device_id', 'Device', 'default', it =>
        deviceEntries(outputAudioDevices(), it.device_id),
      ),
      flag('use_device_timing', 'Use Device Timestamps', false),
    ],
  },
  {
    id: 'dshow_input',
    flags: video | audio | asynchronous,
    device: 'video_device_id',
    soundDevice: 'audio_device_id',
    listsDevices: true,
    properties: [
      list('video_device_id', 'Device', '', it =>
        deviceEntries(videoDevices(it.video_device_id), it.video_device_id),
      ),
      list('res_type', 'Resolution/FPS Type', 0, [
        { name: 'Device Default', value: 0 },
        { name: 'Custom', value: 1 },
      ]),
      list(
        'resolution',
        'Resolution',
        '',
        it =>
          cameraResolutions(it.video_device_id, it.resolution).map(value => ({
            name: value,
            value,
          })),
        { visible: it => it.res_type === 1 },
      ),
      list('audio_device_id', 'Audio Device', '', it => [
        { name: 'None', value: '' },
        ...deviceEntries(inputAudioDevices(), it.audio_device_id),
      ]),
    ],
  },
  {
    id: 'game_capture',
    flags: video,
    hotkeys: ['HOTKEY_START', 'HOTKEY_STOP'],
    properties: [
      flag('capture_overlays', 'Capture third-party overlays (such as steam)', true, hidden),
      // The dictionaries have this key with a Cyrillic first letter.
      flag('user_placeholder_use', '\u0421ustomize placeholder', false),
      file('user_placeholder_image', 'Placeholder Image', pictureFiles, {
        visible: it => !!it.user_placeholder_use,
      }),
    ],
  },
  {
    id: 'screen_capture',
    flags: video,
    configurable: true,
    device: 'capture_source_list',
    properties: [],
  },
  {
    id: 'mediasoupconnector',
    flags: video | audio | OutputFlag.doNotDuplicate,
    configurable: true,
    fixedSize: connectorSize,
    hasFunctions: true,
    properties: [],
    moreDefaults: () => ({ room: '' }),
  },
];

/** Scenes are inputs as well, but nobody creates one through the list of source types. */
export const sceneType: SourceType = { id: 'scene', flags: video, properties: [] };

const byId = new Map(offered.map(type => [type.id, type]));

export const sourceTypeIds = () => offered.map(type => type.id);
export const findSourceType = (id: string) => byId.get(id);
