import { tableSide } from '../compositor/compositor';
import type { PixelMemory } from '../compositor/pixel-memory';

/** Red, green and blue from 0 to 1. */
export type Colour = [number, number, number];

let lastVersion = 0;

/**
 * What becomes of each colour, at even distances; the compositor finds those in between, and waits while this is
 * made: `change` is called 32,768 times.
 */
export class ColourTable {
  readonly version = ++lastVersion;
  readonly address: number;

  constructor(
    private readonly memory: PixelMemory,
    change: (colour: Colour) => Colour,
  ) {
    const bytes = new Uint8ClampedArray(tableSide ** 3 * 4);
    const last = tableSide - 1;
    let at = 0;
    for (let blue = 0; blue <= last; blue++) {
      for (let green = 0; green <= last; green++) {
        for (let red = 0; red <= last; red++) {
          const changed = change([red / last, green / last, blue / last]);
          for (let index = 0; index < 3; index++) bytes[at++] = changed[index] * 255;
          bytes[at++] = 255;
        }
      }
    }
    // Neighbours of the last colour are read as well.
    this.address = memory.allocate(bytes.length + 64);
    memory.bytes(this.address, bytes.length).set(bytes);
  }

  release() {
    this.memory.release(this.address);
  }
}

const limit = (value: number) => Math.max(0, Math.min(1, value));

export interface Correction {
  /** −3 to 3, 0 for none. */
  gamma: number;
  /** −2 to 2. */
  contrast: number;
  /** −1 to 1. */
  brightness: number;
  /** −1 takes all colour away. */
  saturation: number;
  /** Degrees. */
  hueShift: number;
}

/** First gamma, then contrast about the middle, then brightness, then saturation and hue. */
export function corrector(correction: Correction): (colour: Colour) => Colour {
  const { gamma, contrast, brightness, saturation, hueShift } = correction;
  const exponent = gamma < 0 ? 1 - gamma : 1 / (1 + gamma);
  const factor = contrast < 0 ? 1 / (1 - contrast) : 1 + contrast;
  const curve = (value: number) =>
    limit((limit(value) ** exponent - 0.5) * factor + 0.5 + brightness);
  const angle = (hueShift * Math.PI) / 180;
  const cosine = Math.cos(angle);
  const sine = Math.sin(angle);
  return colour => {
    const [red, green, blue] = [curve(colour[0]), curve(colour[1]), curve(colour[2])];
    const light = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    // The tint as a point in a plane, which hue turns and saturation stretches.
    const towardsBlue = ((blue - light) / 1.8556) * (1 + saturation);
    const towardsRed = ((red - light) / 1.5748) * (1 + saturation);
    const b = towardsBlue * cosine - towardsRed * sine;
    const r = towardsBlue * sine + towardsRed * cosine;
    return [light + 1.5748 * r, light - 0.1873 * b - 0.4681 * r, light + 1.8556 * b];
  };
}
