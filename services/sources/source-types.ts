interface SourceType {
  /** What a new source of it is called. Without a name it can't be added. */
  name?: string;
  /** The only system on which a scene collection may hold it. Linux counts as Windows. */
  system?: 'Windows' | 'macOS';
}

/** In the order in which they are offered, where the engine has them. */
const sourceTypes: Record<string, SourceType> = {
  image_source: { name: 'Image' },
  color_source: { name: 'Color Block' },
  browser_source: { name: 'Browser Source' },
  ffmpeg_source: { name: 'Media File' },
  slideshow: { name: 'Image Slide Show' },
  text_gdiplus: { name: 'Text (GDI+)', system: 'Windows' },
  text_ft2_source: { name: 'Text (FreeType 2)', system: 'macOS' },
  monitor_capture: { name: 'Display Capture', system: 'Windows' },
  window_capture: { name: 'Window Capture' },
  game_capture: { name: 'Game Capture', system: 'Windows' },
  dshow_input: { name: 'Video Capture Device', system: 'Windows' },
  wasapi_input_capture: { name: 'Audio Input Capture', system: 'Windows' },
  wasapi_output_capture: { name: 'Audio Output Capture', system: 'Windows' },
  'decklink-input': { name: 'Blackmagic Device' },
  ndi_source: { name: 'NDI Source' },
  openvr_capture: { name: 'OpenVR Capture', system: 'Windows' },
  screen_capture: { name: 'Screen Capture', system: 'Windows' },
  mac_screen_capture: { name: 'macOS Screen Capture', system: 'macOS' },
  liv_capture: { name: 'LIV Client Capture', system: 'Windows' },
  ovrstream_dc_source: { name: 'OvrStream', system: 'Windows' },
  vlc_source: { name: 'VLC Source' },
  coreaudio_input_capture: { name: 'Audio Input Capture', system: 'macOS' },
  coreaudio_output_capture: { name: 'Audio Output Capture', system: 'macOS' },
  av_capture_input: { name: 'Video Capture Device', system: 'macOS' },
  display_capture: { name: 'Display Capture', system: 'macOS' },
  soundtrack_source: { name: 'Soundtrack source', system: 'Windows' },
  mediasoupconnector: { name: 'Pairview' },
  wasapi_process_output_capture: { name: 'Application Audio Capture (BETA)', system: 'Windows' },
  spout_capture: { name: 'Spout2 capture', system: 'Windows' },
  scene: { name: 'Scene' },
  audio_line: { system: 'macOS' },
  'syphon-input': { system: 'macOS' },
};

const rows = Object.entries(sourceTypes);

export const offeredTypes = rows.flatMap(([value, { name }]) =>
  name ? [{ description: name, value }] : [],
);

const listFor = (system: SourceType['system']): readonly string[] =>
  rows.filter(([, row]) => (row.system ?? system) === system).map(([type]) => type);

export const windowsSources = listFor('Windows');
export const macSources = listFor('macOS');
