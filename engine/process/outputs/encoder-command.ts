import type { AudioTrackSettings, EncoderSettings } from 'engine/protocol';
import { codecs } from './codecs';
import { scaleFilters } from './scale-filters';

export interface EncoderPicture {
  settings: EncoderSettings;
  /** Of the canvas; the settings say what it is scaled to. */
  width: number;
  height: number;
  frameRate: { numerator: number; denominator: number };
}

/** Added to all times, since sound begins a packet before the picture and no time may be negative. */
export const outputOffsetMs = 1000;

/** Between key frames. x264's own choice would be much longer. */
export const keyframeSeconds = (settings: EncoderSettings) =>
  settings.keyframeSeconds > 0 ? settings.keyframeSeconds : 2;

/** H.264 needs even sizes in 4:2:0. */
const even = (length: number) => Math.max(2, length - (length % 2));

export const encodedSize = ({ width, height }: EncoderSettings) => ({
  width: even(width),
  height: even(height),
});

/** By `scaleType`. A picture of another size must be scaled somehow: "Disable" takes the quickest way. */
const scalers = ['fast_bilinear', 'neighbor', 'bicubic', 'bilinear', 'lanczos', 'area'];
const scalerOf = ({ scaleType = -1 }: EncoderSettings) => scalers[scaleType] ?? 'bilinear';

const colours = 'in_color_matrix=bt709:out_color_matrix=bt709:in_range=tv:out_range=tv';

/**
 * Key frames at even distances in time: files and new viewers begin at them. Each is the first picture of its
 * stretch, so those that a gap would have had are not made up for.
 */
const beginsStretch = (seconds: number) =>
  `not(eq(floor(t/${seconds}),floor(prev_forced_t/${seconds})))`;

function pictureArguments(picture: EncoderPicture): string[] {
  const { settings, frameRate } = picture;
  const { width, height } = encodedSize(settings);
  const seconds = keyframeSeconds(settings);
  // the filter would copy every picture
  const isScaled = width !== picture.width || height !== picture.height;
  const codec = codecs[settings.encoder];
  const filters = [
    ...(isScaled
      ? scaleFilters(picture, { width, height }, `flags=${scalerOf(settings)}:${colours}`)
      : []),
    ...(codec.filters ?? []),
  ];
  return [
    ...['-map', '0:v:0', '-c:v', codec.name],
    // A frame that was left out is missing. Repeating the one before costs as much as encoding it: an
    // encoder that is late would never catch up.
    ...['-fps_mode', 'vfr'],
    // Left to itself, it reckons with a rate that is a little off: after some forty hours at 59.94 a second
    // two pictures would share a place.
    ...['-enc_time_base:v', `${frameRate.denominator}:${frameRate.numerator}`],
    ...(filters.length > 0 ? ['-vf', filters.join(',')] : []),
    ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'],
    ...['-color_range', 'tv', ...codec.arguments(settings)],
    ...['-force_key_frames', `expr:${beginsStretch(seconds)}`],
    ...['-g', `${Math.ceil((seconds * frameRate.numerator) / frameRate.denominator)}`],
  ];
}

/** One command reads the picture and all sound tracks from its standard input, with their times. */
export function encoderArguments(
  picture: EncoderPicture | null,
  sound: AudioTrackSettings[],
): string[] {
  return [
    ...['-hide_banner', '-loglevel', 'error', '-nostdin'],
    ...((picture && codecs[picture.settings.encoder].device) ?? []),
    ...['-probesize', '32', '-analyzeduration', '0', '-f', 'matroska', '-i', 'pipe:0'],
    ...(picture ? pictureArguments(picture) : []),
    ...sound.flatMap((track, index) => [
      ...['-map', `0:a:${index}`, `-c:a:${index}`, 'aac'],
      ...[`-b:a:${index}`, `${track.bitrate}k`],
    ]),
    ...['-output_ts_offset', `${outputOffsetMs / 1000}`],
    ...['-f', 'matroska', '-live', '1', '-cluster_time_limit', '1', '-flush_packets', '1'],
    ...['-write_crc32', '0', 'pipe:1'],
  ];
}
