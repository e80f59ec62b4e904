import type { Settings } from 'engine/protocol';
import type { Picture } from '../compositor/bitmap';
import { Blending, type Layer, unmoved } from '../compositor/layers';
import { toColour, toNumber } from '../setting-values';

interface TransitionMoment {
  from: Picture | null;
  to: Picture | null;
  /** 0 to 1. */
  progress: number;
  settings: Settings;
  width: number;
  height: number;
  /** A picture of one colour, as large as the canvas. */
  plain(colour: number): Picture;
  film: Film | null;
}

/** What a stinger shows above the scenes. */
export interface Film {
  picture: Picture | null;
  /** The scenes have changed places below it. */
  isPastChange: boolean;
}

type Draw = (moment: TransitionMoment) => Layer[];

function whole(picture: Picture | null, more: Partial<Layer> = {}, x = 0, y = 0): Layer[] {
  if (!picture) return [];
  return [{ picture, matrix: { ...unmoved, e: x, f: y }, ...more }];
}

/** Two shares of light that add up, so that what both show keeps its brightness. */
const mixture = (from: Picture | null, to: Picture | null, share: number): Layer[] => [
  ...whole(from, { opacity: 1 - share }),
  ...whole(to, { opacity: share, blending: Blending.additive }),
];

const directions: Record<string, [x: number, y: number]> = {
  left: [-1, 0],
  right: [1, 0],
  up: [0, -1],
  down: [0, 1],
};

const directionOf = ({ direction }: Settings) => directions[String(direction)] ?? directions.left;

const fade: Draw = ({ from, to, progress }) => mixture(from, to, progress);

const fadeToColour: Draw = ({ from, to, progress, settings, plain }) => {
  const peak = toNumber(settings.switch_point, 0, 100, 50) / 100;
  const colour = plain(toColour(settings.color, 0xff000000) | 0xff000000);
  if (progress < peak) return mixture(from, colour, progress / peak);
  return mixture(colour, to, peak < 1 ? (progress - peak) / (1 - peak) : 1);
};

/** The old picture moves away from above the new one. */
const swipe: Draw = ({ from, to, progress, settings, width, height }) => {
  const [x, y] = directionOf(settings);
  const moved = [Math.round(x * progress * width), Math.round(y * progress * height)] as const;
  return [...whole(to), ...whole(from, {}, ...moved)];
};

/** The new picture pushes the old one out. */
const slide: Draw = ({ from, to, progress, settings, width, height }) => {
  const [x, y] = directionOf(settings);
  const moved = [Math.round(x * progress * width), Math.round(y * progress * height)] as const;
  return [
    ...whole(from, {}, ...moved),
    ...whole(to, {}, moved[0] - x * width, moved[1] - y * height),
  ];
};

const softStrips = 12;

/** An edge, soft over a twelfth of the canvas, uncovers the new picture. */
const wipe: Draw = ({ from, to, progress, settings, width, height }) => {
  const [x, y] = directionOf(settings);
  const length = x ? width : height;
  const strip = length / softStrips / softStrips;
  const edge = progress * (length + strip * softStrips);
  /** The part of the new picture between two distances from where the edge came in. */
  const part = (start: number, end: number): Layer['crop'] => {
    const near = Math.round(Math.max(0, Math.min(length, start)));
    const far = Math.round(length - Math.max(0, Math.min(length, end)));
    const crop = { left: 0, top: 0, right: 0, bottom: 0 };
    if (x > 0) return { ...crop, left: near, right: far };
    if (x < 0) return { ...crop, left: far, right: near };
    return y > 0 ? { ...crop, top: near, bottom: far } : { ...crop, top: far, bottom: near };
  };
  const layers = [...whole(from), ...whole(to, { crop: part(0, edge - strip * softStrips) })];
  for (let index = 0; index < softStrips; index++) {
    const start = edge - strip * (index + 1);
    const opacity = (index + 0.5) / softStrips;
    layers.push(...whole(to, { crop: part(start, start + strip), opacity }));
  }
  return layers;
};

/** The film covers the canvas, whatever its size: at two sides it may reach over the edge. */
const stinger: Draw = ({ from, to, film, width, height }) => {
  const scenes = whole(film?.isPastChange ? to : from);
  const picture = film?.picture;
  if (!picture) return scenes;
  const scale = Math.max(width / picture.width, height / picture.height);
  const e = (width - picture.width * scale) / 2;
  const f = (height - picture.height * scale) / 2;
  return [...scenes, { picture, matrix: { ...unmoved, a: scale, d: scale, e, f } }];
};

const kinds: Record<string, Draw> = {
  fade_to_color_transition: fadeToColour,
  swipe_transition: swipe,
  slide_transition: slide,
  wipe_transition: wipe,
  obs_stinger_transition: stinger,
};

/** What a canvas shows at one moment of a transition. Types without a form of their own fade. */
export const transitionLayers = (type: string, moment: TransitionMoment): Layer[] =>
  (kinds[type] ?? fade)(moment);
