/*
 * Composes what one display shows into a surface: the padding colour, the fitted picture and, if
 * the display draws its UI, the marks of selected items. `draw` settles the surface's size first,
 * and everything after is scaled by the same `shrink`. `marks` works in canvas units and converts
 * to surface pixels last, using geometry from `marks.ts`. Apart from the cached colour bitmaps,
 * the drawer keeps no state between calls.
 */
import type { DisplayState, ItemState } from 'engine/protocol';
import { fitPicture } from 'util/fit-picture';
import { Bitmap, type Picture } from '../compositor/bitmap';
import type { Compositor, Surface } from '../compositor/compositor';
import type { Layer } from '../compositor/layers';
import type { Model } from '../model';
import { type Renderer, sizeOfCanvas, type View } from '../pictures/renderer';
import type { Surfaces } from '../pictures/surfaces';
import { coveredArea, guideLinesOf, handlesOf, outlineOf, type Rectangle } from './marks';

/** Pages stretch what is larger. */
const mostWidth = 1280;
const mostHeight = 720;
const black = 0xff000000;
const markColour = 0xff3c9bff;
const guideColour = 0xffa0a0a0;

/** Draws displays as they look in their window: margins, picture, marks. */
export class DisplayDrawer {
  private readonly colours = new Map<number, Bitmap>();

  constructor(
    private readonly model: Model,
    private readonly compositor: Compositor,
    private readonly surfaces: Surfaces,
    private readonly renderer: Renderer,
  ) {}

  /** Null while the display has no size. */
  draw(display: DisplayState, view: View, scaleFactor: number): Surface | null {
    const { paddingColor, paddingSize } = display;
    // Written as a negation so that NaN is turned away too.
    if (!(display.width >= 1 && display.height >= 1)) return null;
    // Never enlarges. A display of 1920 x 1080 without full detail gets min(1280 / 1920, 720 /
    // 1080) = 2/3, thus a surface of 1280 x 720.
    const shrink = Math.min(1, largestScale(display, view));
    const width = Math.max(1, Math.round(display.width * shrink));
    // A very flat display would round to nothing: 5000 x 1 shrinks by 0.256, which leaves a height
    // of 0 without the lower limit.
    const height = Math.max(1, Math.round(display.height * shrink));
    // Alpha is highest, then blue, green and red. With the top bit set, `|` yields a negative
    // number, which the shift by zero makes unsigned again.
    const background =
      (black | (paddingColor.b << 16) | (paddingColor.g << 8) | paddingColor.r) >>> 0;

    const picture =
      display.source === null
        ? this.renderer.canvas(view, false).bitmap
        : this.renderer.picture(display.source, view);
    const layers: Layer[] = [];
    if (picture) {
      // Fitted at the display's own size and scaled afterwards, so that margins shrink along with
      // the picture.
      const fitted = fitPicture(display, paddingSize, picture);
      const place = {
        x: fitted.x * shrink,
        y: fitted.y * shrink,
        width: fitted.width * shrink,
        height: fitted.height * shrink,
      };
      // Without this the padding colour would show through the picture's transparent parts.
      if (!picture.opaque) layers.push(this.fill(place, black));
      layers.push(stretch(picture, place));
      if (display.drawsUi) layers.push(...this.marks(display, view, place, scaleFactor * shrink));
    }
    const surface = this.surfaces.get(`display ${display.name}`, width, height);
    this.compositor.compose(surface, layers, { background });
    return surface;
  }

  /** `pixelSize` is that of a pixel of the page, where the picture has that place. */
  private marks(display: DisplayState, view: View, place: Rectangle, pixelSize: number): Layer[] {
    const canvas = sizeOfCanvas(view.context);
    const scale = place.width / canvas.width;
    // At least one pixel each way, or thin lines would vanish in small displays.
    const onDisplay = ({ x, y, width, height }: Rectangle) => ({
      x: Math.round(place.x + x * scale),
      y: Math.round(place.y + y * scale),
      width: Math.max(1, Math.round(width * scale)),
      height: Math.max(1, Math.round(height * scale)),
    });
    // Converts a page pixel to canvas units, so marks look equally thick at any zoom. A canvas
    // 1920 wide in a place 960 wide has scale 0.5; with a `pixelSize` of 1, a page pixel is 2
    // units and the outline 4, which `onDisplay` turns back into 2 surface pixels.
    const pagePixel = pixelSize / scale;
    const thickness = 2 * pagePixel;
    const layers: Layer[] = [];
    const add = (rectangles: Rectangle[], colour: number) => {
      for (const rectangle of rectangles) layers.push(this.fill(onDisplay(rectangle), colour));
    };
    for (const item of this.selectedItems(display, view)) {
      const source = this.renderer.size(item.source, view);
      if (!source?.width) continue;
      const area = coveredArea(item, source);
      if (display.drawsGuideLines) add(guideLinesOf(area, canvas, thickness / 2), guideColour);
      add(outlineOf(area, thickness), markColour);
      add(handlesOf(area, pagePixel), markColour);
    }
    return layers;
  }

  /** Of the scene that the display shows or is about to show. */
  private selectedItems(display: DisplayState, { context }: View): ItemState[] {
    const { sources, global } = this.model;
    let state = sources.get(display.source ?? global.channels[0] ?? 0);
    // Looks through a transition to the scene it is heading for, or else the one it shows. This
    // goes one step only: if that is no scene either, nothing is marked.
    if (state?.kind === 'transition')
      state = sources.get(state.towards?.source ?? state.shown ?? 0);
    if (state?.kind !== 'scene') return [];
    return state.items.filter(
      item => item.selected && item.visible && item.context === context.contextId,
    );
  }

  /**
   * Stretches a single pixel over the place. Callers pass just the three colours above, so the
   * cache stays tiny.
   */
  private fill(place: Rectangle, colour: number): Layer {
    let plain = this.colours.get(colour);
    if (!plain) {
      plain = Bitmap.plain(this.compositor.memory, 1, 1, colour);
      this.colours.set(colour, plain);
    }
    return { ...stretch(plain, place), nearest: true };
  }
}

/** With full detail, that at which the canvas fits into the display pixel for pixel. */
function largestScale({ width, height, hasFullDetail }: DisplayState, { context }: View): number {
  if (!hasFullDetail) return Math.min(mostWidth / width, mostHeight / height);
  const canvas = sizeOfCanvas(context);
  // The larger ratio keeps the whole canvas in: 1920 x 1080 in a display of 2560 x 1200 gives 0.9
  // and 2304 x 1080, where 0.75 would leave only 900 rows.
  return Math.max(canvas.width / width, canvas.height / height);
}

const stretch = (picture: Picture, { x, y, width, height }: Rectangle): Layer => ({
  picture,
  matrix: { a: width / picture.width, b: 0, c: 0, d: height / picture.height, e: x, f: y },
});
