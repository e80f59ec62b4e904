/** Computes the pictures of the visual presets, in the form that the engine's "Apply LUT" filter reads. */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { encode } from 'fast-png';
import writeFileAtomic from 'write-file-atomic';

/** Steps for each of red, green and blue. */
const side = 32;

// A colour is red, green and blue from 0 to 1.
const limit = value => Math.min(1, Math.max(0, value));
const light = ([red, green, blue]) => 0.2126 * red + 0.7152 * green + 0.0722 * blue;
const grey = level => [level, level, level];
const mix = (from, to, share) => from.map((value, at) => value + (to[at] - value) * share);
const saturate = (colour, factor) => mix(grey(light(colour)), colour, factor).map(limit);

/** Steeper in the middle, and still reaching black and white. */
function contrast(colour, strength) {
  const curved = colour.map(value => value * value * (3 - 2 * value));
  return mix(colour, curved, strength);
}

/** Shifts the middle tones most, black and white not at all. */
const tint = (colour, shift) =>
  colour.map((value, at) => value + shift[at] * 4 * value * (1 - value));

/** The colour at a level of a ramp whose stops are evenly spaced. */
function ramp(level, stops) {
  const place = limit(level) * (stops.length - 1);
  const below = Math.min(Math.floor(place), stops.length - 2);
  return mix(stops[below], stops[below + 1], place - below);
}

const sepia = [
  [0.08, 0.04, 0.02],
  [0.6, 0.46, 0.31],
  [1, 0.96, 0.86],
];
const heat = [
  [0, 0, 0.25],
  [0, 0.3, 1],
  [0, 0.9, 0.5],
  [1, 0.9, 0],
  [1, 0.15, 0],
  [1, 1, 1],
];
const teal = [-0.14, 0.02, 0.12];
const orange = [0.14, 0.02, -0.12];

/** By the name of the file. */
const looks = {
  grayscale: colour => grey(light(colour)),
  sepia: colour => ramp(light(colour), sepia),
  gazing: colour => contrast(saturate(colour, 0.65), 1).map(value => value ** 1.15),
  muted: colour => mix(saturate(colour, 0.5), [0.78, 0.7, 0.6], 0.22),
  inverted: colour => colour.map(value => 1 - value),
  cool_tone: colour => tint(contrast(colour, 0.5), mix(teal, orange, light(colour) ** 1.5)),
  warm_tone: colour => tint(saturate(colour, 1.1), [0.12, 0.02, -0.11]),
  green_tone: colour => tint(saturate(colour, 0.8), [-0.09, 0.07, 0.02]),
  heat_map: colour => ramp(light(colour), heat),
  // A few flat steps of brightness, each with the colour's own tint.
  cel_shade: colour => {
    const step = Math.round(light(colour) * 4) / 4 - light(colour);
    return saturate(colour, 1.3).map(value => value + step);
  },
};

/** Square tiles side by side: red grows to the right, green downwards, blue from tile to tile. */
function drawTable(look) {
  const width = side * side;
  const data = new Uint8Array(width * side * 3);
  for (let y = 0; y < side; y++) {
    for (let x = 0; x < width; x++) {
      const colour = [x % side, y, Math.floor(x / side)].map(step => step / (side - 1));
      const bytes = look(colour).map(value => Math.round(limit(value) * 255));
      data.set(bytes, (y * width + x) * 3);
    }
  }
  return encode({ width, height: side, channels: 3, data });
}

export async function buildPresets(folder) {
  await mkdir(folder, { recursive: true });
  for (const [name, look] of Object.entries(looks)) {
    // A studio that is running may be reading it.
    await writeFileAtomic(join(folder, `${name}.png`), drawTable(look), { fsync: false });
  }
}
