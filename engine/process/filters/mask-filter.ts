/*
 * Fits a picture file over the source and either blends the two or lets the file decide what stays
 * visible. What is needed for every picture is prepared once: a colour table for the tint, and the
 * file's bitmap, made anew when the file changes. `apply` then only composes. For masks it works
 * on the source's content, tints that first and cuts it with the mask last.
 */
import { Bitmap, changeContent } from '../compositor/bitmap';
import { Blending, type Layer, unmoved } from '../compositor/layers';
import { toColour, toNumber, toText } from '../setting-values';
import { type Colour, ColourTable } from './colour-table';
import { FileContent } from './file-content';
import type { CreateFilter, Size } from './filter';

const blends: Record<string, number> = {
  multiply: Blending.multiply,
  add: Blending.additive,
  subtract: Blending.subtract,
};

const white = 0xffffff;

/**
 * The lowest byte is red: 0x0080ff keeps red, multiplies green by 128 / 255 and removes blue. The
 * tint may have no more than 24 bits, as blue takes all that is above the lower 16.
 */
const tintedWith =
  (tint: number) =>
  ([red, green, blue]: Colour): Colour => [
    (red * (tint & 255)) / 255,
    (green * ((tint >> 8) & 255)) / 255,
    (blue * (tint >> 16)) / 255,
  ];

/** Lays a picture file over the source: as a mask, or mixed with its colours. */
export const mask: CreateFilter = (settings, tools) => {
  const { compositor } = tools;
  const kind = toText(settings.type);
  const opacity = toNumber(settings.opacity, 0, 1, 1);
  const stretches = settings.stretch === true;
  const isMask = !(kind in blends);
  const colour = toColour(settings.color) & white;
  // White would change nothing, so neither the table nor the extra drawing step is needed for it.
  const tint =
    isMask && colour !== white ? new ColourTable(compositor.memory, tintedWith(colour)) : null;
  const path = toText(settings.image_path);
  const file = new FileContent(path, tools, ({ width, height, pixels }) => {
    // Has to happen before the bitmap is made, as it changes the pixels in place.
    if (kind === 'color_mask') lightToAlpha(pixels);
    return Bitmap.from(compositor.memory, width, height, pixels);
  });

  return {
    get isOpening() {
      return file.isOpening;
    },
    apply(source, { surface }) {
      const picture = file.current;
      if (!isMask) {
        // Unlike a mask, a blend hides nothing, so the source can be shown while the file is being
        // read.
        if (!picture) return source;
        const target = surface(source.width, source.height);
        const above = { ...place(picture, source, stretches, opacity), blending: blends[kind] };
        compositor.compose(target, [{ picture: source, matrix: unmoved }, above], {
          background: 0,
        });
        return target.bitmap;
      }
      // Without a file, or with one that couldn't be read, the source is shown unmasked. While it
      // is opening, the code goes on with no layers and gives an empty picture.
      if (!picture && !file.isOpening) return source;
      return changeContent(source, content => {
        const { width, height } = content;
        const target = surface(width, height);
        const layers: Layer[] = [];
        // What it is to hide must not be seen even for a moment.
        if (picture) {
          // What the picture doesn't reach is outside the mask.
          const whole = surface(width, height, 'mask');
          const placed = place(picture, source, stretches, opacity);
          // `place` reckons from the corner of the whole source, but this target begins at the
          // content's corner. With the content 50 to the right, a mask at 0 has to be drawn at
          // -50.
          placed.matrix.e -= source.left;
          placed.matrix.f -= source.top;
          compositor.compose(whole, [placed], { background: 0 });
          const tinted = tint && surface(width, height, 'tint');
          if (tinted) compositor.recolour(tinted, content, tint.address, tint.version, 1);
          layers.push({ picture: tinted?.bitmap ?? content, matrix: unmoved });
          // Must be the last layer, since it acts on what is drawn below it.
          layers.push({ picture: whole.bitmap, matrix: unmoved, blending: Blending.mask });
        }
        compositor.compose(target, layers, { background: 0 });
        return target.bitmap;
      });
    },
    close() {
      tint?.release();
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
  // The smaller scale lets the whole picture fit, centred: 100 x 100 over 160 x 80 is scaled by
  // 0.8 and moved right by (160 - 80) / 2 = 40. Stretched, it gets 1.6 across and 0.8 down, and
  // both offsets are 0.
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
    // All four bytes get the same value: pure red becomes 54 in each, and white stays 255. The old
    // alpha isn't taken into account.
    pixels.fill(Math.round(light), at, at + 4);
  }
}
