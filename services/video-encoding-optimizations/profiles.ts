import { EEncoderFamily } from 'services/settings/output/encoders';
import type { StreamingEncoderSettings } from 'services/settings/output/records';

/** Encoder settings for a game, and the user's settings for which they are meant. */
export interface EncoderProfile {
  /** "DEFAULT" for any game. */
  game: string;
  encoder: EEncoderFamily;
  bitrateMin: number;
  bitrateMax: number;
  presetIn: string;
  presetOut: string;
  resolutionIn: string;
  resolutionOut: string;
  options: string;
}

function countPixels(resolution: string) {
  const [width, height] = String(resolution).split('x').map(Number);
  return width * height || 0;
}

/** Of those that fit, the first that was made for the nearest resolution. */
export function chooseProfile(
  profiles: EncoderProfile[],
  { encoder, bitrate, preset, outputResolution }: StreamingEncoderSettings,
): EncoderProfile | null {
  const family = encoder === EEncoderFamily.jim_nvenc ? EEncoderFamily.nvenc : encoder;
  const distanceOf = ({ resolutionIn }: EncoderProfile) =>
    Math.abs(countPixels(resolutionIn) - countPixels(outputResolution));
  const [best] = profiles
    .filter(profile => profile.encoder === family && (!preset || profile.presetIn === preset))
    .filter(({ bitrateMin, bitrateMax }) => bitrateMin <= bitrate && bitrate <= bitrateMax)
    .sort((one, other) => distanceOf(one) - distanceOf(other));
  return best && encoder ? { ...best, encoder } : null;
}
