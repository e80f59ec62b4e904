import type { MediaFigures } from 'services/theme-audit';

export interface Stat {
  label: string;
  value: string;
  level: 'OK' | 'WARN' | 'CRITICAL';
}

/** Above the first it warns, above the second it is critical. */
const limits = {
  'Source Count': [49, 99],
  'Media Source Count': [2, 4],
  Resolution: [1280 * 720 - 1, 1920 * 1080 - 1],
  FPS: [30, 59],
  Duration: [10, 18],
};

export function rate(label: keyof typeof limits, measured: number, value = `${measured}`): Stat {
  const [warn, critical] = limits[label];
  if (measured > critical) return { label, value, level: 'CRITICAL' };
  return { label, value, level: measured > warn ? 'WARN' : 'OK' };
}

/** From the type of each source of the collection. */
export function rateSources(types: string[]): Stat[] {
  const presence = (label: string, type: string): Stat =>
    types.includes(type)
      ? { label, value: 'Present', level: 'OK' }
      : { label, value: 'Missing', level: 'CRITICAL' };
  return [
    rate('Source Count', types.length),
    presence('Webcam', 'dshow_input'),
    presence('Game Capture', 'game_capture'),
  ];
}

export const rateFile = ({ width, height, fps, duration }: MediaFigures): Stat[] => [
  rate('Resolution', width * height, `${width} x ${height}`),
  rate('FPS', fps, fps.toFixed(2)),
  rate('Duration', duration, duration.toFixed(2)),
];
