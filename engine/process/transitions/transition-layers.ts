import type { Settings } from 'engine/protocol';
import type { Bitmap } from '../compositor/bitmap';
import { Blending, type Layer } from '../compositor/compositor';

export interface TransitionMoment {
  from: Bitmap | null;
  to: Bitmap | null;
  /** 0 to 1. */
  progress: number;
  settings: Settings;
  width: number;
  height: number;
}

type Draw = (moment: TransitionMoment) => Layer[];

const unmoved = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };

function whole(picture: Bitmap | null, more: Partial<Layer> = {}): Layer[] {
  return picture ? [{ picture, matrix: unmoved, ...more }] : [];
}

/** Two shares of light that add up, so that what both show keeps its brightness. */
const fade: Draw = ({ from, to, progress }) => [
  ...whole(from, { opacity: 1 - progress }),
  ...whole(to, { opacity: progress, blending: Blending.additive }),
];

const cut: Draw = ({ to }) => whole(to);

const kinds: Record<string, Draw> = {
  cut_transition: cut,
  fade_transition: fade,
};

/** What a canvas shows at one moment of a transition. Types without a form of their own fade. */
export const transitionLayers = (type: string, moment: TransitionMoment): Layer[] =>
  (kinds[type] ?? fade)(moment);

/** A cut takes no time, whatever the studio gives it. */
export const durationOfTransition = (type: string, durationMs: number) =>
  type === 'cut_transition' ? 0 : durationMs;
