import { Bitmap } from '../compositor/bitmap';
import { Blending, type Layer, unmoved } from '../compositor/layers';
import { toColour, toNumber, toText } from '../setting-values';
import { FileContent } from './file-content';
import type { CreateFilter, Size } from './filter';

const blends: Record<string, number> = {
  multiply: Blending.multiply,
  add: Blending.additive,
  subtract: Blending.subtract,
};

/** Lays a picture file over the source: as a mask, or mixed with its colours. */
export const mask: CreateFilter = (settings, tools) => {
  const { compositor } = tools;
  const kind = toText(settings.type);
  const opacity = toNumber(settings.opacity, 0, 1, 1);
  const stretches = settings.stretch === true;
  const isMask = !(kind in blends);
  const tint = Bitmap.plain(compositor.memory, 1, 1, (toColour(settings.color) | 0xff000000) >>> 0);
  const path = toText(settings.image_path);
  const file = new FileContent(path, tools, ({ width, height, pixels }) => {
    if (kind === 'color_mask') lightToAlpha(pixels);
    return Bitmap.from(compositor.memory, width, height, pixels);
  });

  return {
    get isOpening() {
      return file.isOpening;
    },
    apply(source, { surface }) {
      const { width, height } = source;
      const picture = file.current;
      if (!picture) {
        if (!isMask || !file.isOpening) return source;
        // What it is to hide must not be seen even for a moment.
        const nothing = surface(width, height);
        compositor.compose(nothing, [], { background: 0 });
        return nothing.bitmap;
      }
      const layers: Layer[] = [{ picture: source, matrix: unmoved }];
      if (isMask) {
        // What the picture doesn't reach is outside the mask.
        const whole = surface(width, height, 'mask');
        compositor.compose(whole, [place(picture, source, stretches, opacity)], { background: 0 });
        const tinted = { a: width, b: 0, c: 0, d: height, e: 0, f: 0 };
        layers.push({ picture: tint, matrix: tinted, blending: Blending.multiply, nearest: true });
        layers.push({ picture: whole.bitmap, matrix: unmoved, blending: Blending.mask });
      } else {
        layers.push({ ...place(picture, source, stretches, opacity), blending: blends[kind] });
      }
      const target = surface(width, height);
      compositor.compose(target, layers, { background: 0 });
      return target.bitmap;
    },
    close() {
      tint.release();
      file.close();
    },
  };
};

function place(
  picture: Bitmap,
  { width, height }: Size,
  stretches: boolean,
  opacity: number,
): Layer {
  const across = width / picture.width;
  const down = height / picture.height;
  const a = stretches ? across : Math.min(across, down);
  const d = stretches ? down : a;
  const e = (width - picture.width * a) / 2;
  const f = (height - picture.height * d) / 2;
  return { picture, matrix: { a, b: 0, c: 0, d, e, f }, opacity };
}

/** White stays, black goes. */
function lightToAlpha(pixels: Uint8Array) {
  for (let at = 0; at < pixels.length; at += 4) {
    const light = 0.2126 * pixels[at] + 0.7152 * pixels[at + 1] + 0.0722 * pixels[at + 2];
    pixels.fill(Math.round(light), at, at + 4);
  }
}
