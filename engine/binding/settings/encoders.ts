/** The one family that works on every machine. Each form has its own names for it. */
const x264 = { simple: ['x264', 'x264_lowcpu'], advanced: ['obs_x264'] };

export const encoderChoices = {
  simpleStream: [['Software (x264)', 'x264']],
  simpleRecording: [
    ['Software (x264)', 'x264'],
    ['Software (x264 low CPU usage preset, increases file size)', 'x264_lowcpu'],
  ],
  advancedStream: [['x264', 'obs_x264']],
  advancedRecording: [
    ['Use stream encoder', 'none'],
    ['x264', 'obs_x264'],
  ],
} as const;

/** The studio writes encoder ids of the advanced form into the simple one, and reads them back as its own. */
export const toSimpleEncoder = (id: unknown) =>
  x264.advanced.includes(id as string) ? 'x264' : id;

export const toAdvancedEncoder = (id: unknown) =>
  x264.simple.includes(id as string) ? 'obs_x264' : id;

export const x264Presets = [
  'ultrafast',
  'superfast',
  'veryfast',
  'faster',
  'fast',
  'medium',
  'slow',
  'slower',
  'veryslow',
  'placebo',
];
