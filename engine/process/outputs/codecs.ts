import type { EncoderFamily, EncoderSettings } from 'engine/protocol';
import { withoutFileOptions } from 'util/encoder-options';

/** How `ffmpeg` is told to use one family of encoders. None may reorder more than two pictures. */
interface Codec {
  name: string;
  /** Before the input. */
  device?: string[];
  /** Bring the picture to where and how the encoder wants it. */
  filters?: string[];
  arguments(settings: EncoderSettings): string[];
}

type RateControls = Record<EncoderSettings['rateControl'], string[]>;

const average = ({ bitrate }: EncoderSettings) => ['-b:v', `${bitrate}k`];
const limit = ({ bitrate }: EncoderSettings) => [
  ...['-maxrate', `${bitrate}k`],
  ...['-bufsize', `${bitrate}k`],
];
/** For encoders that can't aim at a quality below a limit. */
const belowLimit = (settings: EncoderSettings) => [
  ...['-b:v', `${Math.round(settings.bitrate * 0.75)}k`],
  ...limit(settings),
];
const option = (name: string, value: string | undefined) => (value ? [name, value] : []);

/** As `ffmpeg` takes them: each with a value, and no colon in one. */
const x264Options = (options: string) =>
  withoutFileOptions(options)
    .split(/\s+|:+(?=['\\a-z])/i)
    .filter(Boolean)
    .map(option => (option.includes('=') ? option.replaceAll(':', ',') : `${option}=1`))
    .join(':');

const x264: Codec = {
  name: 'libx264',
  arguments(settings) {
    // 0 is lossless, which x264 refuses in any profile that can be chosen
    const quality = ['-crf', `${settings.profile ? Math.max(1, settings.crf) : settings.crf}`];
    const filling = settings.fillsToRate ? ['-nal-hrd', 'cbr'] : [];
    const rates: RateControls = {
      CBR: [...average(settings), ...limit(settings), ...filling],
      VBR: [...quality, ...limit(settings)],
      ABR: average(settings),
      CRF: quality,
    };
    return [
      ...['-preset', settings.preset || 'veryfast'],
      ...option('-profile:v', settings.profile),
      ...option('-tune', settings.tune),
      ...rates[settings.rateControl],
      ...['-pix_fmt', 'yuv420p', '-forced-idr', '1', '-sc_threshold', '0'],
      ...option('-x264-params', x264Options(settings.options)),
    ];
  },
};

const nvenc: Codec = {
  name: 'h264_nvenc',
  arguments(settings) {
    const rates: RateControls = {
      CBR: ['-rc', 'cbr', ...average(settings), ...limit(settings)],
      VBR: ['-rc', 'vbr', '-cq', `${settings.crf}`, '-b:v', '0', ...limit(settings)],
      ABR: ['-rc', 'vbr', ...average(settings)],
      CRF: ['-rc', 'constqp', '-qp', `${settings.crf}`],
    };
    return [
      ...option('-preset', settings.preset),
      ...option('-profile:v', settings.profile),
      ...rates[settings.rateControl],
      ...['-pix_fmt', 'yuv420p', '-forced-idr', '1', '-no-scenecut', '1', '-bf', '2'],
    ];
  },
};

const qsvPresets: Record<string, string> = {
  speed: 'veryfast',
  balanced: 'medium',
  quality: 'veryslow',
};

const qsv: Codec = {
  name: 'h264_qsv',
  arguments(settings) {
    const rates: RateControls = {
      CBR: [...average(settings), ...limit(settings)],
      VBR: belowLimit(settings),
      ABR: average(settings),
      CRF: ['-global_quality', `${Math.max(1, settings.crf)}`],
    };
    return [
      ...option('-preset', qsvPresets[settings.preset]),
      ...option('-profile:v', settings.profile),
      ...rates[settings.rateControl],
      ...['-pix_fmt', 'nv12', '-forced_idr', '1', '-bf', '2'],
    ];
  },
};

/** The driver's own numbers for its presets. */
const amdPresets: Record<string, string> = { speed: '0', balanced: '2', quality: '4' };

const amd: Codec = {
  name: 'h264_vaapi',
  device: ['-init_hw_device', 'vaapi=card', '-filter_hw_device', 'card'],
  filters: ['format=nv12', 'hwupload'],
  arguments(settings) {
    const rates: RateControls = {
      CBR: ['-rc_mode', 'CBR', ...average(settings), ...limit(settings)],
      VBR: ['-rc_mode', 'VBR', ...belowLimit(settings)],
      ABR: ['-rc_mode', 'VBR', ...average(settings)],
      CRF: ['-rc_mode', 'CQP', '-qp', `${Math.max(1, settings.crf)}`],
    };
    return [
      ...option('-compression_level', amdPresets[settings.preset]),
      ...option('-profile:v', settings.profile.replace('baseline', 'constrained_baseline')),
      ...rates[settings.rateControl],
      ...['-bf', '0'],
    ];
  },
};

export const codecs: Record<EncoderFamily, Codec> = { x264, nvenc, qsv, amd };
