import type { Color } from 'services/customization/themes';

/** In dB. The scale is linear in them and ends at 0. */
const lowest = -60;

/** Each colour of the scale with the level at which it ends. */
const zones: { color: Color; upTo: number }[] = [
  { color: { r: 49, g: 195, b: 162 }, upTo: -20 },
  { color: { r: 255, g: 205, b: 71 }, upTo: -9 },
  { color: { r: 252, g: 62, b: 63 }, upTo: 0 },
];

const barHeight = 3;
const barDistance = 5;
const markWidth = 4;

/** How long the mark stays at a peak, in ms. */
const holdTime = 2500;

export interface ChannelLevel {
  /** In dB, as `hold`. */
  peak: number;
  /** The highest of the recent peaks. */
  hold: number;
  heldSince: number;
}

export function followPeaks(before: ChannelLevel[], peaks: number[], now: number): ChannelLevel[] {
  return peaks.map((peak, channel) => {
    const last = before[channel];
    const isHeld = last && peak < last.hold && now - last.heldSince < holdTime;
    return isHeld ? { ...last, peak } : { peak, hold: peak, heldSince: now };
  });
}

export const meterHeight = (channels: number) =>
  Math.max(barDistance * (channels - 1) + barHeight, 0);

interface MeterLook {
  width: number;
  background: Color;
  isDark: boolean;
}

export type Patch = [color: string, x: number, y: number, width: number, height: number];

const toCss = ({ r, g, b }: Color) => `rgb(${[r, g, b].map(value => Math.round(value)).join(',')})`;

/** How much of its colour a meter's unlit part keeps. The rest is background, so that it never looks lit. */
export const getUnlitShare = (isDark: boolean) => (isDark ? 0.2 : 0.3);

/** The rectangles to fill, in their order. Levels that look alike give equal lists. */
export function layOutMeter(levels: ChannelLevel[], look: MeterLook): Patch[] {
  const { width, background, isDark } = look;
  const unlitShare = getUnlitShare(isDark);
  const mix = (color: Color, share: number): Color => ({
    r: color.r * share + background.r * (1 - share),
    g: color.g * share + background.g * (1 - share),
    b: color.b * share + background.b * (1 - share),
  });
  const xOf = (level: number) => Math.round(((level - lowest) * width) / -lowest);

  const bars = levels.flatMap(({ peak, hold }, channel): Patch[] => {
    const y = channel * barDistance;
    const scale = (level: number, share: number) =>
      zones.map(({ color, upTo }, index): Patch => {
        const left = xOf(zones[index - 1]?.upTo ?? lowest);
        return [toCss(mix(color, share)), left, y, xOf(Math.min(level, upTo)) - left, barHeight];
      });
    const { color } = zones.find(({ upTo }) => hold <= upTo) ?? zones.at(-1)!;
    const mark: Patch = [toCss(color), xOf(hold), y, markWidth, barHeight];
    return [...scale(0, unlitShare), ...scale(peak, 1), mark];
  });
  return [
    [toCss(background), 0, 0, width, meterHeight(levels.length)],
    ...bars.filter(([, x, , length]) => length > 0 && x + length > 0),
  ];
}
