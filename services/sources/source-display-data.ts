import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';

/** How a type of source is presented to the user. */
export interface SourceDisplayEntry {
  name: string;
  /** One line under the name. */
  shortDesc?: string;
  description: string;
  /** What newcomers call it, for the search. */
  otherNames?: string;
  /** In the media folders "source-demos/night" and "source-demos/day". */
  demoFilename?: string;
  supportList?: string[];
  icon: string;
  /** "av" are the devices for sound and video. */
  group: 'capture' | 'av' | 'media';
  /** An article about it. */
  link?: string;
  linkText?: string;
}

/**
 * By the engine's type, in the language of this moment. "replay", "icon_library" and "tallyline" are no
 * types of the engine: each stands for one of them with a properties manager of its own.
 */
export function SourceDisplayData(): Record<string, SourceDisplayEntry> {
  const entries = getEntries();
  return {
    ...entries,
    // What macOS has in their place.
    mac_screen_capture: { ...entries.screen_capture, name: $t('macOS Screen Capture') },
    display_capture: entries.monitor_capture,
    'syphon-input': entries.game_capture,
    av_capture_input: entries.dshow_input,
    coreaudio_input_capture: entries.wasapi_input_capture,
    coreaudio_output_capture: entries.wasapi_output_capture,
  };
}

const getEntries = (): Record<string, SourceDisplayEntry> => ({
  image_source: {
    name: $t('Image'),
    shortDesc: $t('Add image to scene'),
    description: $t('Add images to your scene.'),
    otherNames: $t('Picture, photo, logo'),
    demoFilename: 'image.png',
    supportList: ['png', 'jpg', 'jpeg', 'gif', 'tga', 'bmp'],
    icon: 'icon-image',
    group: 'media',
  },
  color_source: {
    name: $t('Color Block'),
    shortDesc: $t('Add color to scene'),
    description: $t('Add a color to the background of your whole scene or just a part.'),
    demoFilename: 'color-source.png',
    supportList: ['Hex', 'RGBA', 'HSV'],
    icon: 'fas fa-fill',
    group: 'media',
  },
  browser_source: {
    name: $t('Browser Source'),
    shortDesc: $t('Your web-based content'),
    description: $t(
      'Allows you to add web-based content as a source, such as web pages, widgets, and streaming video.',
    ),
    demoFilename: 'browser-source.png',
    supportList: [$t('Websites'), $t('Third party widgets'), 'HTML'],
    icon: 'fas fa-globe',
    group: 'capture',
  },
  ffmpeg_source: {
    name: $t('Media File'),
    shortDesc: $t('Videos or sound clips'),
    description: $t('Add videos or sound clips to your scene.'),
    demoFilename: 'media.png',
    supportList: [
      'mp4',
      'ts',
      'mov',
      'flv',
      'mkv',
      'avi',
      'mp3',
      'ogg',
      'aac',
      'wav',
      'gif',
      'webm',
    ],
    icon: 'far fa-file-video',
    group: 'media',
  },
  slideshow: {
    name: $t('Image Slide Show'),
    shortDesc: $t('Add a slideshow'),
    description: $t('Add a slideshow of images to your scene.'),
    demoFilename: 'image-slide-show.png',
    supportList: ['png', 'jpg', 'jpeg', 'gif', 'tga', 'bmp'],
    icon: 'icon-image',
    group: 'media',
  },
  text_gdiplus: {
    name: $t('Text (GDI+)'),
    shortDesc: $t('Add text to scene'),
    description: $t('Add text to your scene and adjust its style.'),
    demoFilename: 'text.png',
    supportList: ['Hex', 'RGBA', 'HSV', $t('System Fonts'), $t('System Sizes')],
    icon: 'fas fa-font',
    group: 'media',
  },
  monitor_capture: {
    name: $t('Display Capture'),
    shortDesc: $t('Share monitor'),
    description: $t('Capture your entire computer monitor.'),
    demoFilename: 'display-capture.png',
    supportList: [$t('Primary monitor'), $t('Secondary monitor')],
    icon: 'fas fa-desktop',
    group: 'capture',
  },
  window_capture: {
    name: $t('Window Capture'),
    shortDesc: $t('Share specific window'),
    description: $t("Capture a specific window that's open on your computer."),
    demoFilename: 'window-capture.png',
    supportList: [$t('Compatible with most modern browsers and programs')],
    icon: 'icon-editor-9',
    group: 'capture',
  },
  game_capture: {
    name: $t('Game Capture'),
    shortDesc: $t('Capture your game'),
    description: $t("Capture a game you're playing on your computer."),
    demoFilename: 'game-capture.png',
    supportList: [$t('Built in works with most modern computer games')],
    icon: 'fas fa-gamepad',
    group: 'capture',
  },
  dshow_input: {
    name: $t('Video Capture'),
    shortDesc: $t('Camera / Capture Card'),
    description: $t('Display video from webcams, capture cards, and other devices.'),
    demoFilename: 'video-capture.png',
    supportList: [
      $t('Built in webcam'),
      $t('Norvex webcam'),
      $t('Capture cards (Elgato, Avermedia, BlackMagic)'),
    ],
    icon: 'icon-webcam',
    group: 'av',
  },
  ndi_source: {
    name: $t('NDI source'),
    shortDesc: $t('Capture NDI output'),
    description: $t('Allow you to capture NDI output streams.'),
    icon: 'fas fa-file',
    group: 'capture',
  },
  'decklink-input': {
    name: $t('Blackmagic Device'),
    description: $t('Capture the feed your decklink device is capturing.'),
    demoFilename: 'sources.png',
    supportList: [$t('Works with most of the recent Blackmagic cards.')],
    icon: 'fas fa-file',
    group: 'av',
  },
  openvr_capture: {
    name: $t('OpenVR Capture'),
    shortDesc: $t('Capture VR games'),
    description: $t('Directly capture the OpenVR monitoring video buffer of your HMD.'),
    demoFilename: 'vr-capture.png',
    supportList: ['OpenVR', 'SteamVR'],
    icon: 'fab fa-simplybuilt fa-rotate-180',
    group: 'capture',
  },
  screen_capture: {
    name: $t('Screen Capture'),
    shortDesc: $t('Capture screen'),
    description: $t('Capture your game, other applications, or your entire monitor'),
    otherNames: $t('Window, desktop'),
    demoFilename: 'window-capture.png',
    supportList: [$t('Most games, apps, displays')],
    icon: 'icon-group',
    group: 'capture',
  },
  liv_capture: {
    name: $t('LIV Client Capture'),
    description: $t(
      'Directly capture the LIV compositor output, reducing load and simplifying setup for Mixed Reality.',
    ),
    demoFilename: 'vr-capture.png',
    supportList: ['LIV'],
    icon: 'fab fa-simplybuilt fa-rotate-180',
    group: 'capture',
  },
  wasapi_input_capture: {
    name: $t('Audio Input Capture'),
    shortDesc: $t('Capture microphone'),
    description: $t(
      'Any device that attaches to a computer for the purpose of capturing sound, such as music or speech.',
    ),
    demoFilename: 'audio-input.png',
    supportList: [$t('Built in microphones'), $t('USB microphones'), $t('Other USB devices')],
    icon: 'icon-mic',
    group: 'av',
  },
  wasapi_output_capture: {
    name: $t('Audio Output Capture'),
    shortDesc: $t('Capture desktop audio'),
    description: $t(
      'Captures your desktop audio for the purpose of playing sound, such as music or speech.',
    ),
    demoFilename: 'audio-output.png',
    supportList: [$t('Rirevur audio')],
    icon: 'icon-audio',
    group: 'av',
  },
  scene: {
    name: $t('Scene'),
    shortDesc: $t('Existing scene'),
    description: $t('Allows you to add existing scene as a source'),
    demoFilename: 'scene.png',
    icon: 'far fa-object-group',
    group: 'media',
  },
  text_ft2_source: {
    name: $t('Text (FreeType 2)'),
    description: $t('Add text to your scene and adjust its style.'),
    demoFilename: 'text.png',
    supportList: ['Hex', 'RGBA', 'HSV', $t('System Fonts'), $t('System Sizes')],
    icon: 'fas fa-font',
    group: 'media',
  },
  ovrstream_dc_source: {
    name: 'OvrStream',
    description: '',
    icon: 'fas fa-file',
    group: 'capture',
  },
  vlc_source: {
    name: $t('VLC Source'),
    shortDesc: $t('Video playlist'),
    description: $t('Add playlists of videos to your scene.'),
    icon: 'fas fa-play',
    group: 'media',
  },
  audio_line: {
    name: $t('JACK Input Client'),
    description: '',
    icon: 'fas fa-file',
    group: 'av',
  },
  soundtrack_source: {
    name: $t('Twitch Soundtrack'),
    description: $t(
      'Audio source working with the Twitch Soundtrack music application. Add this source to be able to filter out the music from your Twitch VODs.',
    ),
    icon: 'fas fa-file',
    group: 'media',
  },
  replay: {
    name: $t('Instant Replay'),
    shortDesc: $t('Display latest replay'),
    description: $t('Automatically plays your most recently captured replay in your stream.'),
    demoFilename: 'media.png',
    icon: 'icon-replay-buffer',
    group: 'media',
  },
  icon_library: {
    name: $t('Custom Icon'),
    description: $t('Displays an icon from one of many selections'),
    demoFilename: 'image.png',
    icon: 'fas fa-file',
    group: 'media',
  },
  tallyline: {
    name: $t('Tallyline'),
    shortDesc: $t('Stream stats and events'),
    description: $t(
      'Include text into your stream, such as follower count, latest tip, last sub and more.',
    ),
    demoFilename: 'source-tallylines.png',
    supportList: [
      $t('New Followers'),
      $t('New Subscribers'),
      $t('New Cheers'),
      $t('New Tips'),
      $t('All-Time Top Tipper'),
      $t('Weekly Top Tipper'),
      $t('Monthly Follows'),
      $t('And more'),
    ],
    icon: 'fas fa-file',
    group: 'media',
  },
  mediasoupconnector: {
    name: $t('Pairview'),
    shortDesc: $t('Stream with guests'),
    description: $t(
      'Invite guests to join your stream from a web browser or their Quillmarch Rirevur. Stream games or IRL broadcasts together, use as additional camera angles and more.',
    ),
    demoFilename: 'source-pairview.png',
    icon: 'icon-team-2',
    group: 'av',
  },
  wasapi_process_output_capture: {
    name: $t('Application Audio'),
    shortDesc: $t('Beta'),
    description: $t('Capture the audio coming from a specific application.'),
    icon: 'fas fa-user',
    group: 'av',
  },
  spout_capture: {
    name: $t('Spout2 capture'),
    shortDesc: $t('Vtube support'),
    description: $t(
      'Virtual avatar capture source. Enables high resolution, zero-compression and zero-latency video capture from VTube third-party software.',
    ),
    demoFilename: 'source-spout2-thumbnail.gif',
    supportList: ['VSeeFace', 'VTube Studio'],
    icon: 'icon-face-masks-3',
    group: 'capture',
    link: getAddress('quillmarch', '/content-hub/post/vtuber-support-on-quillmarch-desktop'),
    linkText: $t('Learn how to set it up'),
  },
});
